#pragma once

#include "auxiliaries/math/LimitsParameter.h"
#include "devices/Component.h"

namespace lirka::dev::kteam::khepera
{
/// The arm of a Khepera robot. Architectures use radians, the robot whole degrees.
class Arm : public Component
{
public:
  static constexpr Type POSITION = 0;

  Arm();
  ~Arm() override { prepareComponentDestructAbsolutelyRequired(); }

  /// Forces the position into "arm position limits".
  virtual void setArmPosition(unsigned int position) = 0;
  virtual unsigned int getArmPosition() = 0;

protected:
  unsigned int clamp(unsigned int position) const;

private:
  void applyArmPosition(const cv::Mat& command);
  cv::Mat measureArmPosition();
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override { return false; }

  const boost::intrusive_ptr<aux::math::LimitsParameter<unsigned int>> mLimits;
};
}
