/*
 * Ties a gripper's virtual methods to the generic commands and measurements of a component. Each
 * of them has one dimension, so the hooks convert between a 1x1 float matrix and a plain value.
 */
#include "devices/kteam/khepera/Gripper.h"

namespace lirka::dev::kteam::khepera
{
Gripper::Gripper(ChannelPtr channel) : Component(channel)
{
  installCommandType(GRIPPER_POSITION, "gripper position");
  setCommandDimensionality(GRIPPER_POSITION, 1);
  installMeasurementType(OPTICAL_SENSOR, "optical sensor");
  setMeasurementDimensionality(OPTICAL_SENSOR, 1);
  installMeasurementType(RESISTIVITY, "resistivity");
  setMeasurementDimensionality(RESISTIVITY, 1);

  const auto asMatrix = [](float value) { return cv::Mat(1, 1, CV_32F, value); };
  // at<float>() does not convert, so the command has to be a CV_32F matrix. 0.99 still closes the
  // gripper.
  registerCommandHook(GRIPPER_POSITION,
                      [this](const cv::Mat& command) { setGripperPosition(command.at<float>(0) >= 1); });
  registerMeasurementHook(RESISTIVITY, [=] { return asMatrix(getGripperResistivity()); });
  registerMeasurementHook(OPTICAL_SENSOR, [=] { return asMatrix(getGripperOpticalSensor()); });
}
}
