/*
 * Numbers the properties that can be adjusted at a camera and declares the table that lists them.
 */
#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// What can be adjusted at a camera. The ids are those of OpenCV's capture properties.
class Property : public aux::EnumType<Property>
{
public:
  // These numbers go to the capture unchanged, so they cannot be renumbered: 10 is
  // cv::CAP_PROP_BRIGHTNESS. The gaps belong to other capture properties. A new constant also
  // needs an entry in construct().
  static constexpr unsigned int PROP_BRIGHTNESS = 10;
  static constexpr unsigned int PROP_SATURATION = 12;
  static constexpr unsigned int PROP_HUE = 13;
  static constexpr unsigned int PROP_GAIN = 14;
  static constexpr unsigned int PROP_EXPOSURE = 15;
  static constexpr unsigned int PROP_WHITE_BALANCE_BLUE_U = 17;
  static constexpr unsigned int PROP_SHARPNESS = 20;
  static constexpr unsigned int PROP_AUTO_EXPOSURE = 21;
  static constexpr unsigned int PROP_GAMMA = 22;
  static constexpr unsigned int PROP_TEMPERATURE = 23;
  static constexpr unsigned int PROP_WHITE_BALANCE_RED_V = 26;
  static constexpr unsigned int PROP_ZOOM = 27;
  static constexpr unsigned int PROP_FOCUS = 28;

  static std::string prefix() { return "lirka::dev::sensors::camera::Property::"; }
  static void construct(aux::EnumBase& table);
};
}
