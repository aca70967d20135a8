#pragma once

#include "auxiliaries/annotation/Annotation.h"
#include "auxiliaries/math/Limits.h"

#include <vector>

namespace lirka::aux::annotation
{
/// The coordinates that the first and the last entry along each dimension stand for.
class SizesRangeHint : public Annotation, public Cloneable<SizesRangeHint, Annotation>
{
public:
  explicit SizesRangeHint(const std::vector<math::Limits<double>>& ranges) : mRanges(ranges) {}

  const std::vector<math::Limits<double>>& getRange() const { return mRanges; }
  std::string getDescription() const override;
  bool excludeFromCopying() const override { return true; }

private:
  std::vector<math::Limits<double>> mRanges;
};
}
