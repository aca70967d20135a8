/*
 * Takes and releases groups of read-write locks and remembers per thread what was taken. Each
 * lockAll() appends a marker without a lock to the thread's list, then one entry per lock;
 * unlockAll() finds the last marker that fits and releases what follows it. The order comes from
 * mLocks, which addLock() keeps sorted. LockSetLocker takes its locks in the same order but keeps
 * them in a list of its own.
 */
#include "auxiliaries/Lockable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/detail/takeLock.h"
#include "auxiliaries/detail/threadLocalList.h"

#include <QReadLocker>
#include <QWriteLocker>
#include <algorithm>

namespace lirka::aux
{
namespace
{
/// One lock that the thread holds, or, without a lock, the begin of those that one lockAll() took.
struct Held
{
  const Lockable* lockable;
  unsigned int lockSet;
  LOCK_TYPE type;
  QReadWriteLock* lock;
};

// Kept for the thread's life, so that the cycles of a running step allocate nothing.
std::vector<Held>& heldLocks() { return detail::threadLocalList<Held>(); }

// The lockable is captured by reference and has to outlive the locker.
auto unlocker(const Lockable& lockable, unsigned int lockSet)
{
  return [&lockable, lockSet] { lockable.unlockAll(lockSet); };
}
}

Lockable::Locker::Locker(const Lockable& lockable, unsigned int lockSet)
  : LockerBase([&lockable, lockSet] { lockable.lockAll(lockSet); }, unlocker(lockable, lockSet), true)
{}

// The given type replaces those of the entries, so even an entry for writing is taken for reading
// here.
Lockable::ReadLocker::ReadLocker(const Lockable& lockable, unsigned int lockSet)
  : LockerBase([&lockable, lockSet] { lockable.lockAll(LOCK_TYPE_READ, lockSet); }, unlocker(lockable, lockSet), true)
{}

Lockable::WriteLocker::WriteLocker(const Lockable& lockable, unsigned int lockSet)
  : LockerBase([&lockable, lockSet] { lockable.lockAll(LOCK_TYPE_WRITE, lockSet); }, unlocker(lockable, lockSet), true)
{}

// Collects the locks first and takes them afterwards. A set with A for reading, A for writing and
// B for reading gives the marker, A for writing, B for reading.
void Lockable::lock(unsigned int lockSet, const LOCK_TYPE* typeForAll) const
{
  std::vector<Held>& held = heldLocks();
  // An index, since push_back() may move the list. Entries before it belong to earlier calls and
  // are locked already.
  const size_t first = held.size();
  // Nobody waits for data while holding the lock of the sets: a thread that holds data may need it for its next set.
  QReadLocker locker(&mLock);
  checkHandle(lockSet);
  // Added for an empty set too, so that unlockAll() finds its counterpart.
  held.push_back({this, lockSet, LOCK_TYPE_DONT_LOCK, nullptr});
  for (const auto& [entry, setOfEntry] : mLocks)
  {
    const LOCK_TYPE type = typeForAll ? *typeForAll : entry.second;
    // An entry that is not to be locked is only passed over: another entry with the same lock
    // still gets it taken.
    if (entry.second == LOCK_TYPE_DONT_LOCK || type == LOCK_TYPE_DONT_LOCK || (lockSet != 0 && setOfEntry != lockSet))
      continue;
    // Entries of one lock are neighbours in the sorted list, so comparing with the last one taken
    // over is enough.
    if (held.back().lock != entry.first)
      held.push_back({this, lockSet, type, entry.first});
    held.back().type = type; // Writing stands behind reading, and wins.
  }
  locker.unlock();
  for (size_t i = first + 1; i < held.size(); ++i)
    detail::takeLock(held[i].lock, held[i].type);
}

// Sets may be released in any order: after locking set 1 and then set 2, releasing set 1 removes
// its marker and locks from the middle of the list and leaves those of set 2.
void Lockable::unlockAll(unsigned int lockSet) const
{
  std::vector<Held>& held = heldLocks();
  const auto last = std::find_if(held.rbegin(), held.rend(), [&](const Held& entry) {
    return !entry.lock && entry.lockable == this && entry.lockSet == lockSet;
  });
  if (last == held.rend())
  {
    const QReadLocker locker(&mLock);
    return checkHandle(lockSet);
  }
  // base() of a reverse iterator points one behind its element, so the step back leads to the
  // marker itself.
  const auto begin = std::prev(last.base());
  auto end = std::next(begin);
  for (; end != held.end() && end->lock; ++end)
    end->lock->unlock();
  held.erase(begin, end);
}

bool Lockable::isHeldByThisThread(const QReadWriteLock& lock)
{
  const auto isIt = [&](const Held& entry) { return entry.lock == &lock; };
  const std::vector<Held>& held = heldLocks();
  return std::any_of(held.begin(), held.end(), isIt);
}

// The caller holds mLock, since defineLockSet() may be adding a name.
void Lockable::checkHandle(unsigned int lockSet) const { LIRKA_ASSERT(lockSet < this->mLockSets.size()); }

// The handle is the index of the name. Names are never removed, so handles stay valid; the first
// set defined here gets 1, behind "all".
unsigned int Lockable::defineLockSet(const std::string& name)
{
  const QWriteLocker locker(&mLock);
  mLockSets.push_back(name);
  return static_cast<unsigned int>(mLockSets.size() - 1);
}

unsigned int Lockable::getLockSetHandle(const std::string& name) const
{
  const QReadLocker locker(&mLock);
  // Searched from the end, so the latest of several sets with the same name is found.
  const auto found = std::find(mLockSets.rbegin(), mLockSets.rend(), name);
  if (found == mLockSets.rend())
    LIRKA_THROW(UnknownNameException, "Cannot find a lock set by the name \"" + name + "\".");
  // With "all", "a", "b" and the name "a", the distance to the end is 2, which gives the handle 1.
  return static_cast<unsigned int>(std::distance(found, mLockSets.rend()) - 1);
}

void Lockable::addLock(QReadWriteLock* lock, LOCK_TYPE type, unsigned int lockSet)
{
  const QWriteLocker locker(&mLock);
  checkHandle(lockSet);
  const std::pair entry(LockEntry(lock, type), lockSet);
  mLocks.insert(std::upper_bound(mLocks.begin(), mLocks.end(), entry), entry);
}

void Lockable::removeLock(QReadWriteLock* lock, LOCK_TYPE type, unsigned int lockSet)
{
  const QWriteLocker locker(&mLock);
  checkHandle(lockSet);
  const std::pair entry(LockEntry(lock, type), lockSet);
  const auto found = std::lower_bound(mLocks.begin(), mLocks.end(), entry);
  // lower_bound() returns the next greater entry if this one is missing, hence the comparison.
  if (found == mLocks.end() || *found != entry)
    LIRKA_THROW(NotFoundException, "The given data object was not found in this lockable.");
  mLocks.erase(found);
}

// The base class must not lock yet, because mLocks does not exist until its constructor is done.
LockSetLocker::LockSetLocker(const std::set<LockEntry>& locks)
  : LockerBase([this] { lockEntries(); }, [this] { unlockEntries(); }, false)
{
  for (const LockEntry& entry : locks)
  {
    if (entry.second == LOCK_TYPE_DONT_LOCK)
      continue;
    if (mLocks.empty() || mLocks.back().first != entry.first)
      mLocks.push_back(entry);
    // Reading sorts before writing, so the stronger type of a lock overwrites the weaker one.
    mLocks.back() = entry;
  }
  relock();
}

// Has to happen here: mLocks is gone by the time the base class destructor runs.
LockSetLocker::~LockSetLocker() { preDestruct(); }

void LockSetLocker::lockEntries() const
{
  for (const auto& [lock, type] : mLocks)
    detail::takeLock(lock, type);
}

void LockSetLocker::unlockEntries() const
{
  for (const LockEntry& entry : mLocks)
    entry.first->unlock();
}
}
