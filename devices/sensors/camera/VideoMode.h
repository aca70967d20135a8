/*
 * Numbers the video modes from 0 to 9 and adds a marker for leaving the choice to the camera.
 */
#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// The modes of a camera, by their numbers.
class VideoMode : public aux::EnumType<VideoMode>
{
public:
  // Wraps round to 4294967293 with 32 bits, so it cannot collide with a mode. The backend does not
  // send it.
  static constexpr unsigned int MODE_NOT_SET = -3;
  static constexpr unsigned int NUM_0 = 0;
  static constexpr unsigned int NUM_1 = 1;
  static constexpr unsigned int NUM_2 = 2;
  static constexpr unsigned int NUM_3 = 3;
  static constexpr unsigned int NUM_4 = 4;
  static constexpr unsigned int NUM_5 = 5;
  static constexpr unsigned int NUM_6 = 6;
  static constexpr unsigned int NUM_7 = 7;
  static constexpr unsigned int NUM_8 = 8;
  static constexpr unsigned int NUM_9 = 9;

  static std::string prefix() { return "lirka::dev::sensors::camera::VideoMode::"; }
  static void construct(aux::EnumBase& table);
};
}
