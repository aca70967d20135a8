/*
 * Enters the Bayer conversions into the enum's table. Their names differ from the constants:
 * FROM_BG is called "BG_TO_BGR".
 */
#include "devices/sensors/camera/Decoding.h"

namespace lirka::dev::sensors::camera
{
void Decoding::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(NONE, "NONE", "NONE"));
  table.def(aux::Enum(FROM_BG, "BG_TO_BGR", "from blue/green"));
  table.def(aux::Enum(FROM_GB, "GB_TO_BGR", "from green/blue"));
  table.def(aux::Enum(FROM_RG, "RG_TO_BGR", "from red/green"));
  table.def(aux::Enum(FROM_GR, "GR_TO_BGR", "from green/red"));
}
}
