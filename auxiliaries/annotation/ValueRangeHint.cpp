/*
 * Puts the expected range of values into one sentence, lower end first.
 */
#include "auxiliaries/annotation/ValueRangeHint.h"

#include "auxiliaries/stringFunctions.h"

namespace lirka::aux::annotation
{
std::string ValueRangeHint::getDescription() const
{
  return "values should be in the range [" + toString(mRange.lower) + ", " + toString(mRange.upper) + "]";
}
}
