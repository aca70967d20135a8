/*
 * Numbers the three modes a property can be in.
 */
#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// Who decides about a camera's property.
class PropertyMode : public aux::EnumType<PropertyMode>
{
public:
  // Not to be confused with Properties::BACKEND_DEFAULT, which is -3 and stands in for a value.
  static constexpr unsigned int BACKEND_DEFAULT = 0;
  static constexpr unsigned int AUTO = 1;
  static constexpr unsigned int MANUAL = 2;

  static std::string prefix() { return "lirka::dev::sensors::camera::PropertyMode::"; }
  static void construct(aux::EnumBase& table);
};
}
