#pragma once

#include "auxiliaries/UnitParameterTemplate.h"
#include "dynamics/Dynamics.h"

namespace lirka::dyn
{
/// Reads from the activation over an interval where in it the activation lies. The output relaxes towards the centre
/// of mass, the faster the more activation there is.
class SpaceToRateCode : public Dynamics
{
public:
  SpaceToRateCode();

  /// The positions of the first and the last entry of the input.
  double getLowerLimit() const { return mLowerLimit->getValue(); }
  void setLowerLimit(double limit) { mLowerLimit->setValue(limit); }
  double getUpperLimit() const { return mUpperLimit->getValue(); }
  void setUpperLimit(double limit) { mUpperLimit->setValue(limit); }
  unit::Time getTau() const { return mTau->getValue(); }
  void setTau(const unit::Time& tau) { mTau->setValue(tau); }

private:
  /// Where a turn begins, and how far it is from there back to the same direction; negative with limits that fall.
  struct Circle
  {
    double start;
    double length;
  };

  void eulerStep(const unit::Time& time) override;
  double findCenterOfMass(const cv::Mat& activation, double mass) const;
  double approach(double rate, double center, double share) const;
  bool isCyclic() const;
  Circle getCircle() const;
  void reset() override;

  const aux::MatDataPtr mOutput;
  const aux::MatDataPtr mFixPoint;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::TimeParameter> mTau;
  const boost::intrusive_ptr<aux::DoubleParameter> mLowerLimit;
  const boost::intrusive_ptr<aux::DoubleParameter> mUpperLimit;
  const boost::intrusive_ptr<aux::BoolParameter> mJumpToFixedPoint;
  const boost::intrusive_ptr<aux::BoolParameter> mUseCyclicMean;
  const boost::intrusive_ptr<aux::BoolParameter> mNaNIfNoPeak;
};
}
