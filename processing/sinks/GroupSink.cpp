#include "processing/sinks/GroupSink.h"

#include "auxiliaries/Data.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"

namespace lirka::proc::sinks
{
GroupSink::GroupSink() : mEmptyData(new aux::Data())
{
  setAutoLockInputsAndOutputs(false);
  declareInput("input", false);
}

void GroupSink::inputConnectionChanged(const std::string& name)
{
  const GroupPtr group = getGroup();
  if (!group || !group->hasSlot(DataRole::OUTPUT, getName()))
    return;
  const aux::DataPtr input = getInputSlot(name)->getData();
  const aux::DataPtr data = input ? input : mEmptyData;
  if (group->getOutput(getName()) != data) // else only its type or size has changed
    group->setOutput(getName(), data);
  group->emitOutputPropertiesChangedSignal(getName());
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<GroupSink>(
  {"lirka.processing.sinks.GroupSink", "Sinks", ":/steps/group_sink.svg", "Do not use this."});
}
}
