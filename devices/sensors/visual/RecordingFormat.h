#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::dev::sensors::visual
{
/// The formats in which grabbers record. The ids are the codes that OpenCV takes.
class RecordingFormat : public aux::EnumType<RecordingFormat>
{
public:
  static constexpr unsigned int RECORD_RAW = 0;
  static constexpr unsigned int RECORD_MP42 = 0x3234504D;
  static constexpr unsigned int RECORD_MJPG = 0x47504A4D;
  static constexpr unsigned int RECORD_MPEG2 = 0x3267706D;
  static constexpr unsigned int RECORD_H264 = 0x34363248;
  static constexpr unsigned int RECORD_H263 = 0x33363248;
  static constexpr unsigned int RECORD_VP3 = 0x31335056;

  static std::string prefix() { return "lirka::dev::sensors::visual::RecordingFormat::"; }
  static void construct(aux::EnumBase& table);
};
}
