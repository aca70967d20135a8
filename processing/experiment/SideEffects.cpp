/*
 * Records what a parameter change alters besides the parameter itself, so that it can be undone
 * when the trial is over. noteThoseOf compares the affected elements before and after the change
 * and adds the differences to the members, where those of several changes pile up. takeBack
 * empties the members in a fixed order, from the values for files through adaptations, lines,
 * wiring and receivers to the memory. That comes last because matrices fit only once the steps
 * have their former sizes.
 */
#include "processing/experiment/SideEffects.h"

#include "auxiliaries/MatData.h"
#include "processing/DataRole.h"
#include "processing/DataSlot.h"
#include "processing/Group.h"
#include "processing/keepParameterLinks.h"

#include <QWriteLocker>
#include <algorithm>
#include <set>

namespace lirka::proc::experiment
{
namespace
{
/// The parameter's own, and those whose parameters follow it by links
std::set<ElementPtr> listElementsWith(const aux::ParameterPtr& parameter, const GroupPtr& root)
{
  std::set<aux::ParameterPtr> parameters = {parameter};
  if (parameter->isLinked())
    for (const aux::ParameterLinkPtr& link : findLinksOf(parameter, root))
      parameters.insert({link->getSource(), link->getTarget()});
  std::set<ElementPtr> elements;
  // Parameters whose named owner is no Element are passed over, so the result can be empty.
  for (const aux::ParameterPtr& each : parameters)
    if (auto* const element = dynamic_cast<Element*>(each->getNamedConfigurableOwner()))
      elements.insert(boost::dynamic_pointer_cast<Element>(element->shared_from_this()));
  return elements;
}

/// Without groups, whose own parameters change no slots.
std::vector<std::string> listSteps(const std::set<ElementPtr>& elements)
{
  std::vector<std::string> paths;
  for (const ElementPtr& element : elements)
    if (!boost::dynamic_pointer_cast<Group>(element))
      paths.push_back(element->getFullPath());
  return paths;
}

std::set<DataSlotPtr> listSlots(const std::set<ElementPtr>& elements)
{
  std::set<DataSlotPtr> slots;
  for (const ElementPtr& element : elements)
    if (const auto connectable = boost::dynamic_pointer_cast<Connectable>(element))
      for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT, DataRole::BUFFER})
        if (connectable->hasSlotForRole(role))
          for (const auto& [name, slot] : connectable->getDataSlots(role))
            slots.insert(slot);
  return slots;
}
}

void SideEffects::noteThoseOf(const std::function<void()>& change, const aux::ParameterPtr& parameter,
                              const GroupPtr& root)
{
  const aux::Configurable::CopyingScope copying; // Users have nothing to save.
  // What follows is gathered before the change runs, since a slot that the change removes could
  // not be listed afterwards.
  const std::set<ElementPtr> elements = listElementsWith(parameter, root);
  const std::vector<std::string> steps = listSteps(elements);
  std::vector<Adaptation> adaptations;
  for (const ElementPtr& element : elements)
    adaptations.push_back({element, undoRedo::ParameterSnapshot(*element), {}});
  const undoRedo::Wiring wiring(root, steps);
  const std::set<DataSlotPtr> slots = listSlots(elements);
  const undoRedo::AbsentLines::Lines lines = undoRedo::AbsentLines::listLinesOf(elements);

  Memory forgotten;
  // The change runs innermost, within AbsentLines::cut and memoryReplacedBy, so that both the
  // lines it cuts and the memory it replaces are noticed.
  undoRedo::Receivers receivers(root, {}, {},
                                [&] { forgotten = memoryReplacedBy([&] { undoRedo::AbsentLines::cut(change); }); });

  receivers.forget(steps);
  mReceivers.complete(receivers);
  mForgotten.merge(forgotten);
  const std::set<DataSlotPtr> left = listSlots(elements);
  // Wiring is kept only if a former slot is gone: with a and b before, a and c after would keep
  // it, while a, b and c would not. Both sets have the same order, as std::includes requires.
  if (!std::includes(left.begin(), left.end(), slots.begin(), slots.end()))
  {
    mCutWiring.push_back(wiring);
    mCutLines.addMissing(lines);
  }
  for (auto& [element, before, after] : adaptations)
  {
    before.forgetUnchanged(*element);
    if (before.isEmpty())
      continue;
    // The second snapshot shows later whether something else has changed the element since.
    mAdaptations.push_back({element, before, undoRedo::ParameterSnapshot(*element)});
    keep(before.keepInFiles(*element));
  }
  keep(receivers.keepInFiles(root));
}

void SideEffects::keep(std::vector<std::unique_ptr<aux::LastingValue>> values)
{
  std::move(values.begin(), values.end(), std::back_inserter(mLastingValues));
}

void SideEffects::takeBack(const GroupPtr& root)
{
  const aux::Configurable::CopyingScope copying; // Users have nothing to save.
  mLastingValues.clear();
  if (!mAdaptations.empty()) // Kernels may come back as new ones.
    keepParameterLinks(root, [this] { takeBackAdaptations(); });
  mCutLines.restore();
  const std::vector<undoRedo::Wiring> cut = std::exchange(mCutWiring, {});
  for (auto wiring = cut.rbegin(); wiring != cut.rend(); ++wiring)
    wiring->restoreRecordingsAndOrder(root);
  std::exchange(mReceivers, {}).restore(root);
  takeBackMemory();
}

/// Steps have their former sizes again.
void SideEffects::takeBackMemory()
{
  for (const auto& [slot, matrix] : std::exchange(mForgotten, {}))
    if (const auto data = boost::dynamic_pointer_cast<aux::MatData>(slot->getData()))
    {
      const QWriteLocker locker(&data->getLock());
      // A slot that held 50 x 50 values and now has another size keeps its present data. The lock
      // covers both the check and the write, so the size cannot change between them.
      if (data->getData().size == matrix.size)
        data->setData(matrix);
    }
}

void SideEffects::takeBackAdaptations()
{
  std::vector<Adaptation> adaptations = std::exchange(mAdaptations, {});
  // Backwards, a value that went from 2 to 3 and then to 4 returns to 3 and then to 2. Forwards,
  // the first entry would find 4 instead of its 3, take that for a change by others and be
  // dropped, and the value would end at 3.
  for (auto adaptation = adaptations.rbegin(); adaptation != adaptations.rend(); ++adaptation)
  {
    auto& [element, before, after] = *adaptation;
    before.forgetChangedSince(after, *element); // as by users, or by an increment that lasts
    before.restore(*element);
  }
}
}
