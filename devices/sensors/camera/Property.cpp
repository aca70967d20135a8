/*
 * Fills the table of adjustable properties with id, name and a text for people. The entries decide
 * what exists elsewhere: Properties makes its objects from this list, and Backend goes through it
 * when a camera opens. A constant without an entry here would have no object, and looking it up in
 * Properties would throw.
 */
#include "devices/sensors/camera/Property.h"

namespace lirka::dev::sensors::camera
{
void Property::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(PROP_BRIGHTNESS, "PROP_BRIGHTNESS", "brightness"));
  table.def(aux::Enum(PROP_SATURATION, "PROP_SATURATION", "saturation"));
  table.def(aux::Enum(PROP_HUE, "PROP_HUE", "hue"));
  table.def(aux::Enum(PROP_GAIN, "PROP_GAIN", "gain"));
  table.def(aux::Enum(PROP_EXPOSURE, "PROP_EXPOSURE", "exposure shutter"));
  table.def(aux::Enum(PROP_WHITE_BALANCE_BLUE_U, "PROP_WHITE_BALANCE_BLUE_U", "white balance blue"));
  table.def(aux::Enum(PROP_SHARPNESS, "PROP_SHARPNESS", "sharpness"));
  table.def(aux::Enum(PROP_AUTO_EXPOSURE, "PROP_AUTO_EXPOSURE", "exposure reference level"));
  table.def(aux::Enum(PROP_GAMMA, "PROP_GAMMA", "gamma"));
  table.def(aux::Enum(PROP_TEMPERATURE, "PROP_TEMPERATURE", "temperature"));
  table.def(aux::Enum(PROP_WHITE_BALANCE_RED_V, "PROP_WHITE_BALANCE_RED_V", "white balance red"));
  table.def(aux::Enum(PROP_ZOOM, "PROP_ZOOM", "zoom"));
  table.def(aux::Enum(PROP_FOCUS, "PROP_FOCUS", "focus"));
}
}
