#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::proc
{
/// What a data slot is for.
class DataRole : public aux::EnumType<DataRole>
{
public:
  static constexpr unsigned int INPUT = 0;
  static constexpr unsigned int OUTPUT = 1;
  static constexpr unsigned int BUFFER = 2;

  static std::string prefix() { return "lirka::proc::DataRole::"; }
  static void construct(aux::EnumBase& table);
};
}
