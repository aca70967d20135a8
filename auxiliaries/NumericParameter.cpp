#include "auxiliaries/NumericParameter.h"

#include "auxiliaries/ParameterDeclaration.h"

namespace lirka::aux
{
template class NumericParameter<double>;
template class NumericParameter<unsigned int>;
template class NumericParameter<int>;

namespace
{
[[maybe_unused]] const bool doubleDeclared = declareParameter<DoubleParameter>("lirka.aux.DoubleParameter", "numeric");
[[maybe_unused]] const bool uintDeclared =
  declareParameter<UIntParameter>("lirka.aux.UIntParameter", "numeric", {"lirka.aux.UIntParameterPtr"});
}
}
