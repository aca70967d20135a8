#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// How a camera delivers its images. The ids are those of OpenCV's capture properties.
class Setting : public aux::EnumType<Setting>
{
public:
  static constexpr unsigned int FRAME_WIDTH = 3;
  static constexpr unsigned int FRAME_HEIGHT = 4;
  static constexpr unsigned int FPS = 5;
  static constexpr unsigned int MODE = 9;

  static std::string prefix() { return "lirka::dev::sensors::camera::Setting::"; }
  static void construct(aux::EnumBase& table);
};
}
