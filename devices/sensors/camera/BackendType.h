/*
 * Gives the ways of reading a camera numeric ids, which construct() links to names for the
 * configuration and for display.
 */
#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// What reads a camera.
class BackendType : public aux::EnumType<BackendType>
{
public:
  static constexpr unsigned int AUTO = 0;
  static constexpr unsigned int CVCAPTURE = 1;

  static std::string prefix() { return "lirka::dev::sensors::camera::BackendType::"; }
  static void construct(aux::EnumBase& table);
};
}
