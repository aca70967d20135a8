// Prints what Lirka is and was built with.
#include "auxiliaries/systemFunctions.h"

#include <iostream>

int main()
{
  const std::string rule(34, '=');
  std::cout << rule << std::endl
            << lirka::aux::getLirkaConfigurationInfo("\n" + std::string(34, '-') + "\n", "\n") << std::endl
            << rule << std::endl;
}
