#include "devices/kteam/khepera/Arm.h"

#include "auxiliaries/lockedValue.h"

namespace lirka::dev::kteam::khepera
{
Arm::Arm()
  : mLimits(new aux::math::LimitsParameter<unsigned int>(this, "arm position limits", 190, {0, 255}, 249, {0, 255}))
{
  installCommandAndMeasurementType(POSITION, "arm position");
  setCommandAndMeasurementDimensionality(POSITION, 1);
  registerCommandHook(POSITION, [this](const cv::Mat& command) { applyArmPosition(command); });
  registerMeasurementHook(POSITION, [this] { return measureArmPosition(); });
  // Zero, which stands for other values that are no numbers, would swing the arm to its lower limit.
  registerCheckCommandHook([](Type, cv::Mat& command) { return !std::isnan(command.at<float>(0)); });
}

unsigned int Arm::clamp(unsigned int position) const
{
  const auto limits = aux::lockedValue(mLimits);
  return position < limits.lower ? limits.lower : std::min(position, limits.upper);
}

void Arm::applyArmPosition(const cv::Mat& command)
{
  constexpr double ROUNDING = 1e-4; // of floats, by which an arm that is to stay where it is would sink
  const double degrees = command.at<float>(0) * 180. / CV_PI + ROUNDING;
  // Whatever lies beyond the numbers that the robot takes is forced into the limits all the same.
  setArmPosition(static_cast<unsigned int>(std::clamp(degrees, 0., 360.)));
}

cv::Mat Arm::measureArmPosition() { return cv::Mat(1, 1, CV_32F, static_cast<float>(getArmPosition()) / 180. * CV_PI); }
}
