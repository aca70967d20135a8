#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::proc
{
/// The kinds of weight patterns that a synaptic connection is made of.
class SynapticWeightPatternParameter : public aux::EnumType<SynapticWeightPatternParameter>
{
public:
  static constexpr unsigned int StaticGain = 0;
  static constexpr unsigned int Convolution = 1;

  static std::string prefix() { return "lirka::proc::SynapticWeightPatternParameter::"; }
  static void construct(aux::EnumBase& table)
  {
    table.def(aux::Enum(StaticGain, "StaticGain", "Static Gain"));
    table.def(aux::Enum(Convolution, "Convolution", "Convolution"));
  }
};
}
