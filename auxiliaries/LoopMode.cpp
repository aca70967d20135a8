/*
 * Fills the table of loop modes, pairing the number of each constant in the header with its texts.
 */
#include "auxiliaries/LoopMode.h"

namespace lirka::aux
{
void LoopMode::construct(EnumBase& table)
{
  table.def(Enum(RealTime, "RealTime", "real-time"));
  table.def(Enum(Fixed, "Fixed", "fixed time steps"));
  table.def(Enum(FixedAdaptive, "FixedAdaptive", "fixed adaptive time steps"));
  table.def(Enum(Simulated, "Simulated", "simulated time"));
  table.def(Enum(RealDT, "real deltaT", "real deltaT"));
  table.def(Enum(FakeDT, "fake deltaT", "fake deltaT"));
}
}
