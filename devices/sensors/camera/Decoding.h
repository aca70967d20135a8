#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// How raw Bayer images become coloured ones. The ids are OpenCV's codes for the conversion.
class Decoding : public aux::EnumType<Decoding>
{
public:
  static constexpr unsigned int NONE = 0;
  static constexpr unsigned int FROM_BG = 46;
  static constexpr unsigned int FROM_GB = 47;
  static constexpr unsigned int FROM_RG = 48;
  static constexpr unsigned int FROM_GR = 49;

  static std::string prefix() { return "lirka::dev::sensors::camera::Decoding::"; }
  static void construct(aux::EnumBase& table);
};
}
