#pragma once

#include "auxiliaries/VectorParameter.h"
#include "dynamics/Dynamics.h"

namespace lirka::dyn::steps
{
/// A Gauss curve that jumps, or moves, from its centers to its second centers: the stimulus of a two-step experiment.
/// It leaves when "start_countdown" has been on for the time "ISI", or, if so set, whenever "external_switch" goes on.
class TwoStepInput : public Dynamics
{
public:
  TwoStepInput();

  double getAmplitude() const { return mAmplitude->getValue(); }
  void setAmplitude(double amplitude) { mAmplitude->setValue(amplitude); }
  void setDimensionality(unsigned int dimensionality) { mDimensionality->setValue(dimensionality); }
  void setSize(unsigned int dimension, unsigned int size) { mSizes->setValue(dimension, size); }
  double getCenter(unsigned int dimension) const;
  void setCenter(unsigned int dimension, double value);
  double getSecondCenter(unsigned int dimension) const;
  void setSecondCenter(unsigned int dimension, double value);
  /// Both times are in milliseconds.
  void setISI(double time) { mISI->setValue(time); }
  void setMovementTime(double time) { mMovementTime->setValue(time); }
  void setContinuous(bool isContinuous) { mContinuousMove->setValue(isContinuous); }
  void setStopMoving(bool stops) { mStopMoving->setValue(stops); }
  /// Where the curve is, as a column of floats.
  cv::Mat getCurrentTarget() const { return cv::Mat_<float>(cv::Mat(findTarget())); }

private:
  void eulerStep(const unit::Time& time) override;
  void followSwitch(double value);
  float move(float milliseconds);
  std::vector<double> findTarget() const;
  void showTarget();
  void reset() override;
  void returnToStart();
  void updateMatrixSize();
  void updateDimensionality();

  const aux::MatDataPtr mOutput;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude;
  const boost::intrusive_ptr<aux::DoubleParameter> mISI;
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mSigma;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> _mCenters;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> _mSecondCenters;
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes;
  const boost::intrusive_ptr<aux::BoolParameter> mCyclic;
  const boost::intrusive_ptr<aux::BoolParameter> mContinuousMove;
  const boost::intrusive_ptr<aux::BoolParameter> mStopMoving;
  const boost::intrusive_ptr<aux::DoubleParameter> mMovementTime;
  const boost::intrusive_ptr<aux::BoolParameter> mBackAndForth;
  const boost::intrusive_ptr<aux::BoolParameter> mExternalSwitch;

  float mCounted = 0; // in milliseconds
  float mMoved = 0;   // in milliseconds
  bool mIsForward = true;
  bool mIsSwitchOn = false;
  float mPlace = 0; // of the curve: 0 at the centers, 1 at the second ones, more beyond these
};
}
