/*
 * Enters the frame rates into the enum's table, each with a name and a text for display.
 */
#include "devices/sensors/camera/FrameRate.h"

namespace lirka::dev::sensors::camera
{
void FrameRate::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(FPS_NOT_SET, "FRAMERATE_NOT_SET", "auto"));
  // Name and text carry the exact rate, while the constant is rounded: 1.875 is FPS_2.
  table.def(aux::Enum(FPS_2, "FRAMERATE_1_875", "1.875 fps"));
  table.def(aux::Enum(FPS_4, "FRAMERATE_3_75", "3.75 fps"));
  table.def(aux::Enum(FPS_8, "FRAMERATE_7_5", "7.5 fps"));
  table.def(aux::Enum(FPS_15, "FRAMERATE_15", "15 fps"));
  table.def(aux::Enum(FPS_30, "FRAMERATE_30", "30 fps"));
  table.def(aux::Enum(FPS_60, "FRAMERATE_60", "60 fps"));
  table.def(aux::Enum(FPS_120, "FRAMERATE_120", "120 fps"));
  table.def(aux::Enum(FPS_240, "FRAMERATE_240", "240 fps"));
}
}
