/*
 * Enters the modes into the enum's table with two spellings each.
 */
#include "auxiliaries/convolution/Mode.h"

namespace lirka::aux::conv
{
void Mode::construct(EnumBase& table)
{
  table.def(Enum(Same, "Same", "same"));
  table.def(Enum(Full, "Full", "full"));
  table.def(Enum(Valid, "Valid", "valid"));
}
}
