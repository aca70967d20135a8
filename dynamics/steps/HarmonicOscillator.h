#pragma once

#include "auxiliaries/VectorParameter.h"
#include "dynamics/Dynamics.h"

namespace lirka::dyn::steps
{
/// Moves a position towards the target "lambda" as a damped spring would, each dimension on its own. By default it
/// gets there as fast as it can without overshooting. A peak detector may put it to another place at once.
class HarmonicOscillator : public Dynamics
{
public:
  HarmonicOscillator();

private:
  void eulerStep(const unit::Time& time) override;
  bool isOverwritten() const;
  double findDistance(int dimension, double position, double target) const;
  double wrap(int dimension, double position) const;
  void reset() override;
  proc::DataSlot::VALIDITY determineInputValidity(proc::ConstDataSlotPtr slot, aux::ConstDataPtr data) const override;

  // Following the parameters
  void updateMatrixSize();
  void updateDimensionality();
  void completeRestrictions();
  void updateDampingK();
  void updateDampingB();
  void follow(aux::DoubleVectorParameter& edited, aux::DoubleVectorParameter& follower,
              double (*convert)(double, double), double (*convertBack)(double, double));

  const aux::MatDataPtr mPositionOutput;
  const aux::MatDataPtr mVelocityOutput;
  const aux::MatDataPtr mAccelerationOutput;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mInitialPosition;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mK;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mB;
  const boost::intrusive_ptr<aux::DoubleParameter> mD;
  const boost::intrusive_ptr<aux::BoolParameter> mCyclicRestrictions;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mLowerRestrictions;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mUpperRestrictions;

  cv::Mat_<float> mPosition;
  cv::Mat_<float> mVelocity;
  bool mIsFollowing = false;
};
}
