#pragma once

#include "auxiliaries/VectorParameter.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Base of steps that draw a pattern at the position that their input holds: in its first column, an index for each
/// dimension.
class VariablePattern : public MatrixFunction
{
protected:
  explicit VariablePattern(const char* input);

  /// Throws IndexOutOfRangeException when there are fewer than dimensions.
  std::vector<double> getPositions(const cv::Mat& input) const;

  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality =
    new aux::UIntParameter(this, "dimensionality", 2, 1, 4);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude = new aux::DoubleParameter(
    this, "amplitude", 1, aux::NumericLimits<double>::lowest(), aux::NumericLimits<double>::highest(), 0.5);
};

/// Whether any position is not a number.
bool hasNaN(const std::vector<double>& positions);
}
