/*
 * Names light sensitivities by numbers equal to their ISO values, with a marker for none.
 */
#pragma once

namespace lirka::dev::sensors::camera
{
/// How sensitive a camera is to light.
class IsoSpeed
{
public:
  // Wraps round to 4294967293 with 32 bits, far above the real speeds.
  static constexpr unsigned int ISO_NOT_SET = -3;
  static constexpr unsigned int ISO_100 = 100;
  static constexpr unsigned int ISO_200 = 200;
  static constexpr unsigned int ISO_400 = 400;
  static constexpr unsigned int ISO_800 = 800;
  static constexpr unsigned int ISO_1600 = 1600;
  static constexpr unsigned int ISO_3200 = 3200;
};
}
