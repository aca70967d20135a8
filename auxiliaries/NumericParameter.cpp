/*
 * Logs the warning for negative numbers given to an unsigned parameter and instantiates the plain
 * number parameters.
 */
#include "auxiliaries/NumericParameter.h"

#include "auxiliaries/Log.h"

namespace lirka::aux
{
void NumericParameterDetails::warnOfNegative(const Parameter& parameter)
{
  Singleton<Log>::getInstance()->warning("Setting a value less than zero at unsigned int parameter \""
                                           + parameter.getName() + "\". Value restricted to zero.",
                                         "void setValue(lirka::aux::ConstParameterPtr target, double value)");
}

// The header declares these three extern, so users of it link to the code made here.
template class NumericParameter<double>;
template class NumericParameter<unsigned int>;
template class NumericParameter<int>;
}
