#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::aux
{
/// How a looped thread paces its steps, and which time it hands to them.
class LoopMode : public EnumType<LoopMode>
{
public:
  static constexpr unsigned int RealTime = 0;
  static constexpr unsigned int Fixed = 1;
  static constexpr unsigned int FixedAdaptive = 2;
  static constexpr unsigned int Simulated = 3;
  static constexpr unsigned int RealDT = 4;
  static constexpr unsigned int FakeDT = 6;

  static std::string prefix() { return "lirka::aux::LoopMode::"; }
  static void construct(EnumBase& table);
};
}
