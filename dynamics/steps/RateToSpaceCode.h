#pragma once

#include "auxiliaries/VectorParameter.h"
#include "processing/Step.h"

namespace lirka::dyn
{
/// Turns one to three numbers into a Gauss curve with a dimension for each number. Along it the curve lies where the
/// number lies between its limits: the lower one is index 0, the upper one the index after the last.
class RateToSpaceCode : public proc::Step
{
public:
  RateToSpaceCode();

private:
  void compute(const proc::Arguments&) override;
  double findCenter(double rate, size_t dimension) const;
  void inputConnectionChanged(const std::string&) override { updateSizes(); }
  proc::DataSlot::VALIDITY determineInputValidity(proc::ConstDataSlotPtr, aux::ConstDataPtr data) const override;
  /// Gives the parameters an entry for each number, and the output its shape. A single number leaves those of others.
  void updateSizes();

  const aux::MatDataPtr mOutput;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::UIntVectorParameter> mOutputSizes;
  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mLowerLimits;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mUpperLimits;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mSigma;
  const boost::intrusive_ptr<aux::BoolParameter> mCyclic;
};
}
