/*
 * Enters the back ends into the enum's table with their names and display texts.
 */
#include "devices/sensors/camera/BackendType.h"

namespace lirka::dev::sensors::camera
{
void BackendType::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(AUTO, "AUTO", "auto"));
  table.def(aux::Enum(CVCAPTURE, "CVCAPTURE", "OpenCV (cv::VideoCapture)"));
}
}
