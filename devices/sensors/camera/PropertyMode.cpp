/*
 * Fills the table of modes, against which Properties::setPropertyMode() checks the numbers it is
 * given.
 */
#include "devices/sensors/camera/PropertyMode.h"

namespace lirka::dev::sensors::camera
{
void PropertyMode::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(BACKEND_DEFAULT, "BACKEND_DEFAULT", "default"));
  table.def(aux::Enum(AUTO, "AUTO", "automatic"));
  table.def(aux::Enum(MANUAL, "MANUAL", "manual"));
}
}
