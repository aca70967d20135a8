#include "processing/DataRole.h"

namespace lirka::proc
{
void DataRole::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(INPUT, "INPUT", "Input"));
  table.def(aux::Enum(OUTPUT, "OUTPUT", "Output"));
  table.def(aux::Enum(BUFFER, "BUFFER", "Buffer"));
}
}
