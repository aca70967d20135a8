/*
 * Fills the table of delivery settings, which Backend searches first when it names a refused id in
 * the log.
 */
#include "devices/sensors/camera/Setting.h"

namespace lirka::dev::sensors::camera
{
void Setting::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(FRAME_WIDTH, "SETTING_FRAME_WIDTH", "framewidth"));
  table.def(aux::Enum(FRAME_HEIGHT, "SETTING_FRAME_HEIGHT", "frameheight"));
  table.def(aux::Enum(FPS, "SETTING_FPS", "fps"));
  table.def(aux::Enum(MODE, "SETTING_MODE", "mode"));
}
}
