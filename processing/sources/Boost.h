/*
 * Declares a source with one output number, which callers control through setters that act on its
 * parameters. The accessors read with lockedValue(), for callers that have not locked the step,
 * whereas compute() reads the values directly.
 */
#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/Step.h"

namespace lirka::proc::sources
{
/// A number that users switch on and off, such as an input that raises a whole field.
class Boost : public Step
{
public:
  Boost();

  double getStrength() const { return aux::lockedValue(mStrength); }
  void setStrength(double strength) { mStrength->setValue(strength, true); }
  bool isActive() const { return aux::lockedValue(mIsActive); }
  void setActive(bool isActive) { mIsActive->setValue(isActive, true); }
  void callReset() override;

private:
  void compute(const Arguments&) override;

  // Must remain a matrix of floats with at least one element, since compute() writes its first
  // element as a float.
  const aux::MatDataPtr mOutput = declareMatrixOutput("boost", cv::Mat::zeros(1, 1, CV_32F));
  const boost::intrusive_ptr<aux::DoubleParameter> mStrength = new aux::DoubleParameter(this, "strength", 1);
  const boost::intrusive_ptr<aux::BoolParameter> mIsActive = new aux::BoolParameter(this, "active", false);
  const boost::intrusive_ptr<aux::BoolParameter> mEndsWithReset =
    new aux::BoolParameter(this, "deactivate on reset", false);
};
}
