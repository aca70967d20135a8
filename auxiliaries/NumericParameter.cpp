#include "auxiliaries/NumericParameter.h"

namespace lirka::aux
{
template class NumericParameter<double>;
template class NumericParameter<unsigned int>;
template class NumericParameter<int>;
}
