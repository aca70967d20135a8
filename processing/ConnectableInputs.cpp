// How a connectable judges its inputs.
#include "auxiliaries/Data.h"
#include "auxiliaries/Log.h"
#include "processing/Connectable.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/sources/GroupSource.h"

#include <QReadLocker>
#include <QWriteLocker>

namespace lirka::proc
{
namespace
{
/// It never ends, since elements may live on while the process ends.
aux::LazySignal<void(const Connectable&)>& adaptingSignal()
{
  static auto& signal = *new aux::LazySignal<void(const Connectable&)>;
  return signal;
}
}

aux::Connection Connectable::connectToAdaptingSignal(const aux::Callback<const Connectable&>& slot)
{
  return adaptingSignal().connect(slot);
}

void Connectable::reportChangedInput(const DataSlotPtr& slot)
{
  const std::string name = slot->getName();
  // The order matters: steps adapt their parameters first, then the connectable follows and the
  // listeners hear of it, and only then is the input judged, so that the verdict rests on the
  // adapted state.
  adaptingSignal()(*this);
  inputConnectionChanged(name);
  mInputConnectionChangedSignal(name);
  updateInputValidity(slot);
  const OwnedDataPtr behind = static_cast<const ExternalData&>(*slot).getSlotBehind();
  // The pointer keeps the connector alive during the call; if it is already gone, the change ends
  // here.
  if (const ConnectablePtr connector = behind ? behind->lockParent() : ConnectablePtr())
    connector->announceProperties(behind);
}

void Connectable::revalidateInputSlot(const std::string& name)
{
  const ExternalDataPtr slot = getInputSlot(name);
  // updateInputValidity() judges only slots of unknown validity, so a former verdict would
  // otherwise stand.
  slot->setValidity(DataSlot::VALIDITY_UNKNOWN);
  reportChangedInput(slot);
}

// Judges the input again without calling inputConnectionChanged() or any signal, for when the
// demands on the data have changed but not the data.
void Connectable::redetermineInputValidity(const std::string& name)
{
  const ExternalDataPtr slot = getInputSlot(name);
  slot->setValidity(DataSlot::VALIDITY_UNKNOWN);
  updateInputValidity(slot);
}

DataSlot::VALIDITY Connectable::getInputValidity(const std::string& name)
{
  return updateInputValidity(getInputSlot(name));
}

DataSlot::VALIDITY Connectable::updateInputValidity(DataSlotWeakPtr weakSlot)
{
  const DataSlotPtr slot = weakSlot.lock();
  if (!slot)
    return DataSlot::VALIDITY_UNKNOWN;
  // Noted before judging and handed back with the answer, which ties the verdict to the state in
  // which judging began. Read afterwards, it might already belong to a later change.
  const unsigned int question = slot->mQuestion;
  if (slot->getValidity() == DataSlot::VALIDITY_UNKNOWN)
    slot->answer(question, judgeInput(slot));
  // Read again, so that the caller gets what the slot holds now and not necessarily the verdict
  // just found.
  return slot->getValidity();
}

namespace
{
/// Through an input of its group that nobody uses.
bool isNothing(const aux::DataPtr& data) { return data && dynamic_cast<const sources::GroupSource*>(data->getOwner()); }
}

DataSlot::VALIDITY Connectable::judgeInput(const DataSlotPtr& slot) const
{
  std::vector<aux::DataPtr> entries = slot->getAllData();
  // An optional input treats such entries as if they were not connected. A mandatory one keeps
  // them, and they go through its check.
  if (!slot->isMandatory())
    entries.erase(std::remove_if(entries.begin(), entries.end(), isNothing), entries.end());
  // Without data the verdict depends only on whether the input is mandatory, and no check is
  // called.
  if (entries.empty() || !entries.front())
    return slot->isMandatory() ? DataSlot::VALIDITY_ERROR : DataSlot::VALIDITY_VALID;
  DataSlot::VALIDITY worst = DataSlot::VALIDITY_VALID;
  // The first error ends the search, so that the slot keeps the reason which its check gave.
  for (auto data = entries.begin(); data != entries.end() && worst != DataSlot::VALIDITY_ERROR; ++data)
  {
    const DataSlot::VALIDITY validity = checkInputValidity(slot, *data);
    // The worst verdict counts: valid followed by an error gives an error. An unknown one is
    // logged and left out, so this method never returns it; allInputsValid() relies on that, as it
    // repeats until nothing is undecided.
    if (validity != DataSlot::VALIDITY_UNKNOWN)
      worst = std::max(worst, validity);
    else
      logWarning("Connectable \"" + getName() + "\" returned VALIDITY_UNKNOWN for slot \"" + slot->getName()
                   + "\". This should not happen.",
                 "lirka::proc::Connectable::getInputValidity(lirka::proc::DataSlotPtr)");
  }
  return worst;
}

DataSlot::VALIDITY Connectable::checkInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const
{
  // A check set on the slot takes the place of determineInputValidity(); the two are not combined.
  if (slot->hasValidityCheck())
    return slot->checkValidityOf(data);
  slot->setValidityInfo(""); // A reason stands only as long as there is one.
  return determineInputValidity(slot, data);
}

DataSlot::VALIDITY Connectable::determineInputValidity(ConstDataSlotPtr, aux::ConstDataPtr) const
{
  return DataSlot::VALIDITY_VALID;
}

bool Connectable::allInputsValid()
{
  SortedInputs inputs = sortInputs();
  // Sorts again after each round, because other threads may exchange data or reset a validity
  // while the inputs are judged.
  while (!inputs.undecided.empty() || !inputs.bereft.empty())
  {
    // Done here and not in sortInputs(), which holds the slot lock for reading, while a change
    // needs it for writing.
    for (const DataSlotPtr& slot : inputs.bereft)
      slot->change([] {}); // Takes the lock that ended with the data out of the lock sets.
    for (const DataSlotPtr& slot : inputs.undecided)
      updateInputValidity(slot);
    inputs = sortInputs();
  }
  // The flag is asked too because the stored names may be out of date. When the last invalid input
  // has been mended, the list is empty but the flag still set, so the code goes on and clears the
  // names.
  if (inputs.invalid.empty() && !mHasInvalidInputs)
    return true; // the normal case in each cycle of a running step
  const QWriteLocker locker(&mInvalidInputsLock);
  mHasInvalidInputs = !inputs.invalid.empty();
  mInvalidInputs.swap(inputs.invalid);
  return mInvalidInputs.empty();
}

bool Connectable::inputsAreStillValid() const
{
  const SortedInputs inputs = sortInputs();
  // An input that was reset since the last check counts as not valid; nothing is judged here.
  return inputs.invalid.empty() && inputs.undecided.empty();
}

Connectable::SortedInputs Connectable::sortInputs() const
{
  SortedInputs sorted;
  // Must be asked before the next line, which makes this thread a reader in any case.
  const bool isComputing = mSlotLock.isReadByThisThread(); // Then no slot can change.
  const aux::ReadScope<aux::ReentrantReadWriteLock> lock(&mSlotLock);
  for (const auto& [name, slot] : mSlots[DataRole::INPUT].byName)
  {
    const DataSlot::VALIDITY validity = slot->getValidity();
    // Lost data goes before the validity, which may still stem from the time when the data
    // existed. During a computation the slot could not be changed anyway, so only its validity
    // counts then.
    if (!isComputing && static_cast<const ExternalData&>(*slot).hasLostData())
      sorted.bereft.push_back(slot);
    else if (validity == DataSlot::VALIDITY_UNKNOWN)
      sorted.undecided.push_back(slot);
    else if (validity == DataSlot::VALIDITY_ERROR)
      sorted.invalid.push_back(name);
  }
  return sorted;
}

std::vector<std::string> Connectable::getInvalidInputNames() const
{
  const QReadLocker locker(&mInvalidInputsLock);
  return mInvalidInputs;
}
}
