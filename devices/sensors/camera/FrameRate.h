/*
 * Offers a fixed choice of frame rates as numeric ids, with one more for leaving the rate open.
 */
#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::camera
{
/// The pace of a camera. The ids of the slowest rates are rounded.
class FrameRate : public aux::EnumType<FrameRate>
{
public:
  // Wraps around to a huge unsigned number, 4294967293 with 32 bits, far from all the rates.
  static constexpr unsigned int FPS_NOT_SET = -3;
  static constexpr unsigned int FPS_2 = 2;
  static constexpr unsigned int FPS_4 = 4;
  // Stands for 7.5 fps, so do not calculate with an id.
  static constexpr unsigned int FPS_8 = 8;
  static constexpr unsigned int FPS_15 = 15;
  static constexpr unsigned int FPS_30 = 30;
  static constexpr unsigned int FPS_60 = 60;
  static constexpr unsigned int FPS_120 = 120;
  static constexpr unsigned int FPS_240 = 240;

  static std::string prefix() { return "lirka::dev::sensors::camera::Framerate::"; }
  static void construct(aux::EnumBase& table);
};
}
