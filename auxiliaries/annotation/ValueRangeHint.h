#pragma once

#include "auxiliaries/annotation/Annotation.h"
#include "auxiliaries/math/Limits.h"

namespace lirka::aux::annotation
{
/// The range in which the values are expected; plots scale by it.
class ValueRangeHint : public Annotation, public Cloneable<ValueRangeHint, Annotation>
{
public:
  explicit ValueRangeHint(const math::Limits<double>& range) : mRange(range) {}
  ValueRangeHint(double lower, double upper) : mRange(lower, upper) {}

  const math::Limits<double>& getRange() const { return mRange; }
  std::string getDescription() const override;
  bool excludeFromCopying() const override { return true; }

private:
  math::Limits<double> mRange;
};
}
