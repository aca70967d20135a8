// What the recorder does with a connectable's data.
#include "auxiliaries/Recorder.h"
#include "processing/Connectable.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/OwnedData.h"

#include <algorithm>

namespace lirka::proc
{
namespace
{
/// Returns the interval at which the slot's data was recorded.
std::optional<unit::Time> endRecording(const DataSlot& slot, const std::string& path)
{
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  const aux::ConstDataPtr data = slot.getData();
  const auto* output = dynamic_cast<const OwnedData*>(&slot);
  const bool isRecorded = data && recorder->isRegistered(data); // perhaps under a former path
  // Inputs and connectors show data of others, who may record it as their own. The next architecture may already record
  // other data under the same path.
  if (!output || output->isShared())
    return !data || isRecorded ? recorder->endRecording(path) : std::nullopt;
  if (!isRecorded)
    return std::nullopt;
  const unit::Time interval = recorder->getRecordIntervalTime(data);
  recorder->unregisterData(data);
  return interval;
}
}

Connectable::OrderedSlots Connectable::getRecordableSlots() const
{
  OrderedSlots slots = copyOfSlots(DataRole::BUFFER);
  const OrderedSlots outputs = copyOfSlots(DataRole::OUTPUT);
  slots.insert(slots.end(), outputs.begin(), outputs.end());
  return slots;
}

bool Connectable::isRecorded() const
{
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  const OrderedSlots slots = getRecordableSlots();
  return std::any_of(slots.begin(), slots.end(),
                     [&](const DataSlotPtr& slot) { return recorder->isRegistered(slot->getDataPath().toString()); });
}

std::map<std::string, unit::Time> Connectable::unregisterRecordedData(const std::string& formerPath) const
{
  OrderedSlots slots = getRecordableSlots();
  const OrderedSlots inputs = copyOfSlots(DataRole::INPUT); // Files may name them as well.
  slots.insert(slots.end(), inputs.begin(), inputs.end());
  std::map<std::string, unit::Time> intervals;
  for (const DataSlotPtr& slot : slots)
  {
    const std::string path = DataPath(GroupPath(formerPath), slot->getRole(), slot->getName()).toString();
    if (const auto interval = endRecording(*slot, path))
      intervals[path] = *interval;
  }
  return intervals;
}
}
