#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::aux
{
/// How data is written: as text that people and other programs read, or as raw bytes.
class SerializationFormat : public EnumType<SerializationFormat>
{
public:
  static constexpr unsigned int CSV = 0;
  static constexpr unsigned int Compact = 1;

  static std::string prefix() { return "lirka::aux::SerializationFormat::"; }
  static void construct(EnumBase& table);
};
}
