/*
 * Enters both formats with their names into the enumeration's table.
 */
#include "auxiliaries/SerializationFormat.h"

namespace lirka::aux
{
void SerializationFormat::construct(EnumBase& table)
{
  table.def(Enum(CSV, "CSV", "CSV"));
  table.def(Enum(Compact, "Compact", "Compact"));
}
}
