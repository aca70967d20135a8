/*
 * Fills the table of video modes: the marker, then ten numbered ones, such as 3 as "mode #3".
 */
#include "devices/sensors/camera/VideoMode.h"

namespace lirka::dev::sensors::camera
{
void VideoMode::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(MODE_NOT_SET, "MODE_NOT_SET", "auto"));
  for (unsigned int mode = NUM_0; mode <= NUM_9; ++mode)
    table.def(aux::Enum(mode, "MODE_BY_NUM_" + std::to_string(mode), "mode #" + std::to_string(mode)));
}
}
