/*
 * Collects the matrices that an edit replaces. memoryReplacedBy() points a thread-local variable
 * at its own map while the edit runs, and changeMemory() and noteReplaced() add to that map.
 * Outside an edit they record nothing.
 */
#include "processing/replacedMemory.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/MatData.h"
#include "processing/Connectable.h"
#include "processing/DataRole.h"
#include "processing/DataSlot.h"

#include <QReadLocker>

namespace lirka::proc
{
namespace
{
thread_local Memory* replaced = nullptr; // by the innermost edit

// Copies only matrix headers, so that the result shares its pixels with the slots.
Memory memoryOf(const Connectable& step)
{
  Memory memory;
  for (const unsigned int role : {DataRole::OUTPUT, DataRole::BUFFER})
    if (step.hasSlotForRole(role))
      for (const auto& [name, slot] : step.getDataSlots(role))
        if (const auto data = boost::dynamic_pointer_cast<aux::MatData>(slot->getData()); data && slot->isSerializable())
          memory[slot] = data->getData();
  return memory;
}
}

Memory memoryReplacedBy(const std::function<void()>& edit)
{
  Memory memory;
  // Restores the outer edit's map even when the edit throws. Until then, changes go to the inner
  // map alone.
  const aux::CallOnScopeExit end([outer = std::exchange(replaced, &memory)] { replaced = outer; });
  edit();
  return memory;
}

void changeMemory(const Connectable& step, const std::function<void()>& change)
{
  if (!replaced)
    return change();
  const Memory before = memoryOf(step); // Steps write into no matrix that others hold.
  change();
  const Memory after = memoryOf(step);
  // The copies in the first map keep the old buffers alive, so an equal address does mean the same
  // buffer.
  for (const auto& [slot, matrix] : before)
    if (const auto left = after.find(slot); left == after.end() || left->second.data != matrix.data)
      replaced->emplace(slot, matrix);
}

void noteReplaced(const DataSlotPtr& slot)
{
  const auto data = replaced ? boost::dynamic_pointer_cast<aux::MatData>(slot->getData()) : nullptr;
  if (!data)
    return;
  const QReadLocker locker(&data->getLock());
  // emplace() keeps an existing entry: of several replacements in one edit, the oldest matrix
  // stays.
  replaced->emplace(slot, data->getData());
}
}
