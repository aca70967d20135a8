/*
 * Describes the expected coordinates in a single line, one bracketed range after another in the
 * order of the dimensions.
 */
#include "auxiliaries/annotation/SizesRangeHint.h"

#include "auxiliaries/stringFunctions.h"

namespace lirka::aux::annotation
{
std::string SizesRangeHint::getDescription() const
{
  std::string description = "dimensions should be in the range ";
  for (const math::Limits<double>& range : mRanges)
    description += "[" + toString(range.lower) + ", " + toString(range.upper) + "] ";
  return description;
}
}
