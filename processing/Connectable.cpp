/*
 * Keeps a connectable's slots in one table per role, found by name or walked in the order of
 * declaration. What a slot holds, the data locks registered for its role and the flag for
 * mandatory connections change together while the slot lock is held for writing. Signals and
 * reports to the users of the data follow once that lock is released. A computation holds the same
 * lock for reading, together with the data locks of a lock set, so neither can shift under it.
 * Each change therefore has to be made outside of it.
 */
#include "processing/Connectable.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Announcement.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"

#include <algorithm>

namespace lirka::proc
{
using ReadSlots = aux::ReadScope<aux::ReentrantReadWriteLock>;
using WriteSlots = aux::WriteScope<aux::ReentrantReadWriteLock>;

namespace
{
const std::string& prettyName(unsigned int role) { return DataRole::type().get(role).prettyString(); }
}

Connectable::Connectable()
{
  // Each role gets its lock set here, before any slot exists, because updateLocks() looks it up as
  // soon as a slot is added. at() throws for a role whose id lies past BUFFER, so a further role
  // needs a larger mSlots.
  for (const aux::Enum& role : DataRole::type().list())
    mSlots.at(role.id()).lockSet = defineLockSet(role.name());
}

Connectable::~Connectable()
{
  for (const SlotsOfRole& slots : mSlots)
    for (const DataSlotPtr& slot : slots.inOrder)
      release(*slot);
}

void Connectable::release(DataSlot& slot)
{
  // Slot and data may both outlive this connectable.
  const aux::DataPtr data = slot.getData();
  // An input refers to data that belongs to another connectable, and that owner must stay when
  // only the input goes.
  if (data && data->getOwner() == this)
    data->setOwner(nullptr);
  // updateLocks() takes a slot without a parent as removed and then drops all of its registered
  // locks.
  slot.resetParentPointer();
}

// Finding slots

const Connectable::SlotsOfRole* Connectable::findSlotsOf(unsigned int role) const
{
  // wereDeclared stays set when the last slot of a role is removed. Such a role is still known and
  // has an empty table, whereas an undeclared role or a number beyond the array gives null.
  return role < mSlots.size() && mSlots[role].wereDeclared ? &mSlots[role] : nullptr;
}

DataSlotPtr Connectable::findSlot(unsigned int role, const std::string& name) const
{
  // The result is a shared pointer copied under the lock, so the slot lives on for the caller even
  // if another thread removes it right afterwards.
  const ReadSlots lock(&mSlotLock);
  const SlotsOfRole* slots = findSlotsOf(role);
  if (!slots)
    return DataSlotPtr();
  const auto slot = slots->byName.find(name);
  return slot == slots->byName.end() ? DataSlotPtr() : slot->second;
}

DataSlotPtr Connectable::getSlot(unsigned int role, const std::string& name)
{
  if (const DataSlotPtr slot = findSlot(role, name))
    return slot;
  // The role is looked at only after the search has failed, to tell an unknown role from an
  // unknown name.
  if (!hasSlotForRole(role))
    LIRKA_THROW(InvalidRoleException, "The connectable \"" + getName() + "\" has no slots of the given role.");
  LIRKA_THROW(aux::InvalidNameException, "No slot of the name \"" + name + "\" was found in \"" + getName() + "\".");
}

ConstDataSlotPtr Connectable::getSlot(unsigned int role, const std::string& name) const
{
  // The other overload alters no member, so the cast merely lets both share one search and its
  // exceptions.
  return const_cast<Connectable*>(this)->getSlot(role, name);
}

ExternalDataPtr Connectable::getInputSlot(const std::string& name)
{
  // The cast is unchecked. It holds because declareInput() creates the slots of this role as
  // ExternalData; outputs and buffers come from declareOwnedData() as OwnedData in the same way.
  return boost::static_pointer_cast<ExternalData>(getSlot(DataRole::INPUT, name));
}

ConstExternalDataPtr Connectable::getInputSlot(const std::string& name) const
{
  return boost::static_pointer_cast<const ExternalData>(getSlot(DataRole::INPUT, name));
}

OwnedDataPtr Connectable::getOutputSlot(const std::string& name)
{
  return boost::static_pointer_cast<OwnedData>(getSlot(DataRole::OUTPUT, name));
}

ConstOwnedDataPtr Connectable::getOutputSlot(const std::string& name) const
{
  return boost::static_pointer_cast<const OwnedData>(getSlot(DataRole::OUTPUT, name));
}

OwnedDataPtr Connectable::getBufferSlot(const std::string& name)
{
  return boost::static_pointer_cast<OwnedData>(getSlot(DataRole::BUFFER, name));
}

ConstOwnedDataPtr Connectable::getBufferSlot(const std::string& name) const
{
  return boost::static_pointer_cast<const OwnedData>(getSlot(DataRole::BUFFER, name));
}

aux::ConstDataPtr Connectable::getData(unsigned int role, const std::string& name) const
{
  return getSlot(role, name)->getData();
}

aux::ConstDataPtr Connectable::getInput(const std::string& name) const { return getData(DataRole::INPUT, name); }
aux::ConstDataPtr Connectable::getOutput(const std::string& name) const { return getData(DataRole::OUTPUT, name); }
aux::ConstDataPtr Connectable::getBuffer(const std::string& name) const { return getData(DataRole::BUFFER, name); }

bool Connectable::hasSlot(unsigned int role, const std::string& name, bool) const
{
  return findSlot(role, name) != nullptr;
}

bool Connectable::hasInputSlot(const std::string& name, bool) const { return hasSlot(DataRole::INPUT, name); }
bool Connectable::hasOutputSlot(const std::string& name, bool) const { return hasSlot(DataRole::OUTPUT, name); }
bool Connectable::hasBufferSlot(const std::string& name, bool) const { return hasSlot(DataRole::BUFFER, name); }

bool Connectable::hasSlotForRole(unsigned int role) const
{
  const ReadSlots lock(&mSlotLock);
  return findSlotsOf(role) != nullptr;
}

const Connectable::SlotMap& Connectable::getDataSlots(unsigned int role) const
{
  const ReadSlots lock(&mSlotLock);
  const SlotsOfRole* slots = findSlotsOf(role);
  if (!slots)
    LIRKA_THROW(InvalidRoleException, "Role " + DataRole::type().get(role).name()
                                        + " not found in lirka::proc::Connectable::getData(DataRole::Id).");
  return slots->byName;
}

const Connectable::OrderedSlots& Connectable::getOrderedDataSlots(unsigned int role) const
{
  const ReadSlots lock(&mSlotLock);
  const SlotsOfRole* slots = findSlotsOf(role);
  if (!slots)
    LIRKA_THROW(InvalidRoleException, "Role " + DataRole::type().get(role).name()
                                        + " not found in lirka::proc::Connectable::getOrderedDataSlots(DataRole::Id).");
  return slots->inOrder;
}

Connectable::OrderedSlots Connectable::copyOfSlots(unsigned int role) const
{
  // With a copy the caller can walk the slots without holding the slot lock, and slots added or
  // removed meanwhile do not disturb its loop.
  const ReadSlots lock(&mSlotLock);
  const SlotsOfRole* slots = findSlotsOf(role);
  return slots ? slots->inOrder : OrderedSlots();
}

bool Connectable::ownsDataOf(ConstOwnedDataPtr slot) const
{
  // The data is fetched once, when the lambda is made, so each slot is compared with the same
  // object. Pointers are compared: another object with equal contents does not count.
  const auto holdsIt = [data = slot->getData()](const DataSlotPtr& own) { return own->getData() == data; };
  for (const unsigned int role : {DataRole::BUFFER, DataRole::OUTPUT})
  {
    const OrderedSlots slots = copyOfSlots(role);
    if (std::any_of(slots.begin(), slots.end(), holdsIt))
      return true;
  }
  return false;
}

void Connectable::parseDataNameNoRole(const std::string& dataName, std::string& connectable, std::string& slot)
{
  // Slot names contain no dot, which checkNewSlotName() sees to, so the last dot must be the
  // border. "group.element.slot" has it at 13 and gives "group.element" and "slot".
  const size_t dot = dataName.rfind('.');
  // Both parts must have at least one character: "slot", ".slot" and "element." all throw, and the
  // two results are left untouched.
  if (dot == std::string::npos || dot == 0 || dot + 1 == dataName.size())
    LIRKA_THROW(aux::InvalidNameException, "Invalid data name for Connectable. Path is: " + dataName);
  connectable = dataName.substr(0, dot);
  slot = dataName.substr(dot + 1);
}

// Declaring, renaming and removing slots

aux::ReentrantReadWriteLock* Connectable::getSlotLockForWriting()
{
  // lockSlotsAndData() leaves the slot lock read by the calling thread. Asking for it for writing
  // would then wait for that same thread, so the attempt ends in an exception instead.
  if (mSlotLock.isReadByThisThread())
    LIRKA_THROW(aux::ThreadingErrorException,
                "The data slots of \"" + getName() + "\" cannot be changed while the same thread has them locked.");
  return &mSlotLock;
}

ExternalDataPtr Connectable::declareInput(const std::string& name, bool isMandatory)
{
  const auto slot = boost::make_shared<ExternalData>(DataRole::INPUT, name, this, isMandatory);
  addSlot(slot);
  return slot;
}

ExternalDataPtr Connectable::declareInputCollection(const std::string& name)
{
  // A collection is never mandatory, so judgeInput() finds it valid while it is empty.
  const ExternalDataPtr slot = declareInput(name, false);
  slot->setCollection(true);
  return slot;
}

OwnedDataPtr Connectable::declareOutput(const std::string& name, aux::DataPtr data)
{
  return declareOwnedData(DataRole::OUTPUT, name, data, aux::LOCK_TYPE_WRITE);
}

OwnedDataPtr Connectable::declareSharedOutput(const std::string& name, aux::DataPtr data)
{
  return declareOwnedData(DataRole::OUTPUT, name, data, aux::LOCK_TYPE_DONT_LOCK, true);
}

OwnedDataPtr Connectable::declareBuffer(const std::string& name, aux::DataPtr data, aux::LOCK_TYPE lockType)
{
  return declareOwnedData(DataRole::BUFFER, name, data, lockType);
}

OwnedDataPtr Connectable::declareOwnedData(unsigned int role, const std::string& name, aux::DataPtr data,
                                           aux::LOCK_TYPE lockType, bool isShared)
{
  LIRKA_ASSERT(data);
  const auto slot = boost::make_shared<OwnedData>(role, name, this, lockType, isShared);
  slot->mData = data; // Before anybody sees the slot, so that a running step never finds it empty.
  if (isShared)
    slot->mOwnObject = data;
  addSlot(slot);
  // Comes after addSlot(), which throws for a bad name. The data then keeps its former owner.
  data->setOwner(this);
  return slot;
}

void Connectable::addSlot(const DataSlotPtr& slot)
{
  const unsigned int role = slot->getRole();
  {
    // The name is checked before either table is touched, so that a refused slot appears in
    // neither of them.
    const WriteSlots lock(getSlotLockForWriting());
    SlotsOfRole& slots = mSlots.at(role);
    slots.wereDeclared = true;
    checkNewSlotName(role, slot->getName());
    slots.byName[slot->getName()] = slot;
    slots.inOrder.push_back(slot);
    // Registers the lock of the data that declareOwnedData() has put into the slot beforehand.
    updateLocks(*slot);
    updateMandatoryConnections();
  }
  // The callbacks run without the write lock and find the slot complete, in both tables and with
  // its locks registered.
  mSlotAddedSignal(role, slot->getName());
}

// Reads the table without locking it, so the caller must hold the slot lock. It throws before the
// caller has changed any entry.
void Connectable::checkNewSlotName(unsigned int role, const std::string& name) const
{
  if (mSlots.at(role).byName.count(name) > 0)
    LIRKA_THROW(DuplicateNameException,
                "There is already a " + prettyName(role) + " data-declaration with the name \"" + name + "\".");
  // A slot "a.b" of the connectable "x" would have the path "x.a.b", which parseDataNameNoRole()
  // would split into "x.a" and "b".
  if (name.find('.') != std::string::npos)
    LIRKA_THROW(aux::InvalidNameException, "Data names may not contain the character \".\". \"" + name
                                             + "\" in Connectable \"" + getName() + "\" violates this rule.");
}

void Connectable::makeInputCollection(const std::string& name, bool isCollection)
{
  getInputSlot(name)->setCollection(isCollection);
}

// The recording ends and the group disconnects first, while the slot can still be found by name
// and still has its parent. Both happen before the write lock is taken. An unknown role or name
// throws before anything is changed.
void Connectable::removeSlot(unsigned int role, const std::string& name)
{
  const DataSlotPtr slot = getSlot(role, name);
  aux::Singleton<aux::Recorder>::getInstance()->endRecording(slot->getDataPath().toString(), slot->getData());
  if (const GroupPtr group = getGroup())
    group->disconnectSlot(role, boost::dynamic_pointer_cast<Connectable>(shared_from_this()), name);
  {
    const WriteSlots lock(getSlotLockForWriting());
    mSlots.at(role).byName.erase(name);
    OrderedSlots& slots = mSlots.at(role).inOrder;
    slots.erase(std::remove(slots.begin(), slots.end(), slot), slots.end());
    // This must precede updateLocks(). Without a parent the slot counts as holding no data, so all
    // its locks leave the lock set; otherwise later computations would go on locking data that is
    // no longer theirs.
    release(*slot);
    updateLocks(*slot);
    updateMandatoryConnections();
  }
  mSlotRemovedSignal(role, name);
}

void Connectable::removeInputSlot(const std::string& name) { removeSlot(DataRole::INPUT, name); }
void Connectable::removeOutputSlot(const std::string& name) { removeSlot(DataRole::OUTPUT, name); }
void Connectable::removeBufferSlot(const std::string& name) { removeSlot(DataRole::BUFFER, name); }

void Connectable::removeAllSlots(unsigned int role)
{
  // Looks up the first entry anew in each round, since every removal changes the map. The name is
  // copied because removeSlot() still needs it for its signal after the entry that held the key is
  // gone.
  while (hasSlotForRole(role) && !getDataSlots(role).empty())
    removeSlot(role, std::string(getDataSlots(role).begin()->first));
}

void Connectable::removeAllDataSlots()
{
  for (const aux::Enum& role : DataRole::type().list())
    removeAllSlots(role.id());
}

void Connectable::renameInput(const std::string& oldName, const std::string& newName)
{
  renameSlot(DataRole::INPUT, oldName, newName);
}

void Connectable::renameOutput(const std::string& oldName, const std::string& newName)
{
  renameSlot(DataRole::OUTPUT, oldName, newName);
}

void Connectable::renameSlot(unsigned int role, const std::string& oldName, const std::string& newName)
{
  // Without this, checkNewSlotName() would find the slot itself and report a duplicate.
  if (oldName == newName)
    return;
  {
    const WriteSlots lock(getSlotLockForWriting());
    if (!findSlotsOf(role))
      LIRKA_THROW(aux::FailedAssertionException, "Assertion failed: mSlotMaps.find(role) != mSlotMaps.end()");
    SlotMap& slots = mSlots[role].byName;
    // An unknown old name is passed over silently and without a signal, while an unknown role
    // throws.
    if (slots.count(oldName) == 0)
      return;
    // Must come before extract(): an exception after it would lose the entry from the map.
    checkNewSlotName(role, newName);
    // Takes the node out to change its key, which cannot be done inside the map. inOrder holds the
    // same slot object, so it needs no change and the slot keeps its place there.
    auto entry = slots.extract(oldName);
    entry.key() = newName;
    entry.mapped()->setName(newName);
    slots.insert(std::move(entry));
  }
  mSlotRenamedSignal(role, oldName, newName);
}

// Filling and emptying slots

void Connectable::setInput(const std::string& name, aux::DataPtr data) { setData(DataRole::INPUT, name, data); }
void Connectable::setOutput(const std::string& name, aux::DataPtr data) { setData(DataRole::OUTPUT, name, data); }
void Connectable::setBuffer(const std::string& name, aux::DataPtr data) { setData(DataRole::BUFFER, name, data); }
void Connectable::freeInput(const std::string& name, aux::DataPtr data) { freeData(DataRole::INPUT, data, name); }
void Connectable::freeOutput(const std::string& name) { freeData(DataRole::OUTPUT, aux::DataPtr(), name); }
void Connectable::freeBuffer(const std::string& name) { freeData(DataRole::BUFFER, aux::DataPtr(), name); }

void Connectable::setData(unsigned int role, const std::string& name, aux::DataPtr data)
{
  const DataSlotPtr slot = findSlot(role, name);
  if (!slot && !hasSlotForRole(role))
    LIRKA_THROW(InvalidRoleException,
                "The requested role " + prettyName(role) + " does not exist in Connectable \"" + getName() + "\".");
  if (!slot)
    LIRKA_THROW(aux::InvalidNameException,
                "The requested " + prettyName(role) + " name \"" + name + "\" does not exist.");
  // Only an input may be set to null, which leaves it unconnected.
  LIRKA_ASSERT(data || role == DataRole::INPUT);
  slot->setData(data);
  reportChange(slot);
  // reportChange() has already called inputConnectionChanged() once. Unless overridden,
  // revalidateInputSlot() resets the validity and reports again, so that the new data is judged
  // afresh.
  if (role == DataRole::INPUT)
    revalidateInputSlot(name);
}

void Connectable::freeData(unsigned int role, aux::DataPtr data, const std::string& name)
{
  const DataSlotPtr slot = getSlot(role, name);
  // Without an argument the slot's present data is meant, as for outputs and buffers. For a
  // collection, the caller names the entry that shall go.
  if (!data)
    data = slot->getData();
  // The validity is reset even if the slot turns out to be empty, but in that case nobody is told
  // of a change.
  slot->setValidity(DataSlot::VALIDITY_UNKNOWN);
  if (!data)
    return;
  slot->removeData(data);
  reportChange(slot);
}

// The exchange and its bookkeeping form one step under the write lock. A thread that computes
// meanwhile holds the slot lock for reading, so it never meets data whose lock it has not taken.
void Connectable::changeData(DataSlot& slot, const boost::function<void()>& exchange)
{
  const WriteSlots lock(getSlotLockForWriting());
  slot.exchangeData(exchange);
  updateLocks(slot);
  updateMandatoryConnections();
}

void Connectable::updateLocks(DataSlot& slot)
{
  std::vector<QReadWriteLock*> locks;
  if (slot.getParentPtr()) // else the slot was removed meanwhile
    for (const aux::DataPtr& data : slot.getAllData())
      if (data)
        locks.push_back(&data->getLock());
  // set_difference() needs both ranges sorted. The former list is the sorted result of the
  // previous call.
  std::sort(locks.begin(), locks.end());

  std::vector<QReadWriteLock*>& former = slot.mRegisteredLocks;
  std::vector<QReadWriteLock*> gone, added;
  // Only the differences are passed on. With A and B registered and B and C now held, A is
  // removed, C is added and B stays untouched. Repeated entries count: if A was registered once
  // and a collection now holds it twice, it is added once more.
  std::set_difference(former.begin(), former.end(), locks.begin(), locks.end(), std::back_inserter(gone));
  std::set_difference(locks.begin(), locks.end(), former.begin(), former.end(), std::back_inserter(added));
  const unsigned int lockSet = getLockSetForRole(slot.getRole());
  for (QReadWriteLock* lock : gone)
    removeLock(lock, slot.getLockType(), lockSet);
  for (QReadWriteLock* lock : added)
    addLock(lock, slot.getLockType(), lockSet);
  former.swap(locks);
}

void Connectable::updateMandatoryConnections()
{
  // The slots of all roles are asked. A connectable without mandatory slots counts as connected,
  // since none_of() is true when nothing matches.
  const auto isMissing = [](const DataSlotPtr& slot) { return slot->isMandatory() && !slot->getData(); };
  mMandatoryConnectionsAreSet = std::none_of(mSlots.begin(), mSlots.end(), [&](const SlotsOfRole& slots) {
    return std::any_of(slots.inOrder.begin(), slots.inOrder.end(), isMissing);
  });
}

// An input concerns this connectable itself, while an output or buffer concerns those connected to
// it. Their connections are copied first, so that a target may change them while it adapts.
void Connectable::reportChange(const DataSlotPtr& slot)
{
  if (slot->getRole() == DataRole::INPUT)
    reportChangedInput(slot);
  else
    for (const DataConnectionPtr& connection : slot->copyOfDataConnections())
      connection->revalidate();
}

// Locks

unsigned int Connectable::getLockSetForRole(unsigned int role) const { return mSlots.at(role).lockSet; }
unsigned int Connectable::getInputLockSet() const { return getLockSetForRole(DataRole::INPUT); }
unsigned int Connectable::getOutputLockSet() const { return getLockSetForRole(DataRole::OUTPUT); }
unsigned int Connectable::getBufferLockSet() const { return getLockSetForRole(DataRole::BUFFER); }

// Both callables keep a reference to the connectable, which therefore has to outlive the locker.
Connectable::Locker::Locker(const Connectable& connectable, unsigned int lockSet)
  : LockerBase([&connectable, lockSet] { connectable.lockSlotsAndData(lockSet); },
               [&connectable, lockSet] { connectable.unlockSlotsAndData(lockSet); }, true)
{}

void Connectable::lockSlotsAndData(unsigned int lockSet) const
{
  // The slots come first: while they are read, updateLocks() cannot alter the lock set, so
  // unlockAll() later meets the same locks that lockAll() took.
  mSlotLock.lockForRead();
  lockAll(lockSet);
}

void Connectable::unlockSlotsAndData(unsigned int lockSet) const
{
  // The reverse order of locking. If the slots were released first, a waiting writer could change
  // the lock set before its locks are unlocked.
  unlockAll(lockSet);
  mSlotLock.unlock();
}

void Connectable::lockInputs() const { lockSlotsAndData(getInputLockSet()); }
void Connectable::unlockInputs() const { unlockSlotsAndData(getInputLockSet()); }
void Connectable::lockOutputs() const { lockSlotsAndData(getOutputLockSet()); }
void Connectable::unlockOutputs() const { unlockSlotsAndData(getOutputLockSet()); }
void Connectable::lockBuffers() const { lockSlotsAndData(getBufferLockSet()); }
void Connectable::unlockBuffers() const { unlockSlotsAndData(getBufferLockSet()); }

// Signals

void Connectable::emitOutputPropertiesChangedSignal(const std::string& name)
{
  if (!hasOutputSlot(name))
    LIRKA_THROW(aux::InvalidNameException, "Tried to emit a signal from an output that does not exist.");
  announceProperties(getOutputSlot(name));
}

void Connectable::announceProperties(const OwnedDataPtr& output)
{
  // Covers both calls below, so that whatever is postponed while the targets adapt waits until all
  // have done so. A target that is a connector leads back here through reportChangedInput(), and
  // the announcements nest.
  const Announcement announcement;
  reportChange(output);
  mOutputPropertiesChangedSignal(copyOfName() + "." + output->getName());
}
}
