// What the recorder does with a connectable's data.
#include "auxiliaries/Recorder.h"
#include "processing/Connectable.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/OwnedData.h"

#include <algorithm>

namespace lirka::proc
{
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
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  std::map<std::string, unit::Time> intervals;
  for (const DataSlotPtr& slot : slots)
  {
    const std::string path = DataPath(GroupPath(formerPath), slot->getRole(), slot->getName()).toString();
    if (const auto interval = recorder->endRecording(path, slot->getData()))
      intervals[path] = *interval;
  }
  return intervals;
}
}
