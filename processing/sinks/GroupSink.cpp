/*
 * Sets up a step with a single input whose computation does nothing, and therefore turns off the
 * automatic locking of its data.
 */
#include "processing/sinks/GroupSink.h"

#include "auxiliaries/Data.h"
#include "processing/ElementDeclarationTemplate.h"

namespace lirka::proc::sinks
{
GroupSink::GroupSink() : mEmptyData(new aux::Data())
{
  setAutoLockInputsAndOutputs(false);
  declareInput("input", false);
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<GroupSink>(
  {"lirka.processing.sinks.GroupSink", "Sinks", ":/steps/group_sink.svg", "Do not use this."});
}
}
