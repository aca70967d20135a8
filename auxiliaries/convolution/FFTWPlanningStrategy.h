#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::aux::conv
{
/// How long FFTW may search for a fast plan. The ids are its planner flags.
class FFTWPlanningStrategy : public EnumType<FFTWPlanningStrategy>
{
public:
  static constexpr unsigned int Measure = 0;
  static constexpr unsigned int Exhaustive = 8;
  static constexpr unsigned int Patient = 32;
  static constexpr unsigned int Estimate = 64;

  static std::string prefix() { return "lirka::aux::conv::FFTWPlanningStrategy::"; }
  static void construct(EnumBase& table);
};
}
