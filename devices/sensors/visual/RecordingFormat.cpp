/*
 * Fills the table of recording formats, in which each id stands with the name of its constant and
 * a short text, such as "mjpg" for RECORD_MJPG.
 */
#include "devices/sensors/visual/RecordingFormat.h"

namespace lirka::dev::sensors::visual
{
void RecordingFormat::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(RECORD_RAW, "RECORD_RAW", "raw"));
  table.def(aux::Enum(RECORD_MP42, "RECORD_MP42", "mp42"));
  table.def(aux::Enum(RECORD_MJPG, "RECORD_MJPG", "mjpg"));
  table.def(aux::Enum(RECORD_MPEG2, "RECORD_MPEG2", "mpeg2"));
  table.def(aux::Enum(RECORD_H264, "RECORD_H264", "h264"));
  table.def(aux::Enum(RECORD_H263, "RECORD_H263", "h263"));
  table.def(aux::Enum(RECORD_VP3, "RECORD_VP3", "VP3"));
}
}
