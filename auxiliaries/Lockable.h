#pragma once

#include "auxiliaries/LockType.h"
#include "auxiliaries/LockerBase.h"

#include <QReadWriteLock>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace lirka::aux
{
using LockEntry = std::pair<QReadWriteLock*, LOCK_TYPE>;

/// Takes many read-write locks at once, kept in named lock sets.
///
/// Every set takes its locks in ascending order of their addresses, each lock once, so two threads whose sets overlap
/// never wait for each other in a circle. A lock that a set holds for reading and for writing is taken for writing.
/// The set with the handle 0, "all", holds the entries of every other set as well.
class Lockable
{
public:
  /// Each holds one lock set until the end of the scope.
  class Locker : public LockerBase
  {
  public:
    Locker(const Lockable& lockable, unsigned int lockSet);
  };
  class ReadLocker : public LockerBase
  {
  public:
    ReadLocker(const Lockable& lockable, unsigned int lockSet);
  };
  class WriteLocker : public LockerBase
  {
  public:
    WriteLocker(const Lockable& lockable, unsigned int lockSet);
  };

  virtual ~Lockable() = default;

  /// Takes each lock as its entry says. Unlock on the same thread.
  void lockAll(unsigned int lockSet) const { lock(lockSet, nullptr); }
  /// Takes each lock in the given way, but none that the set keeps with LOCK_TYPE_DONT_LOCK only.
  void lockAll(LOCK_TYPE type, unsigned int lockSet) const { lock(lockSet, &type); }
  /// Releases exactly what this thread took with its last lockAll() of this set, whatever the set holds by now.
  void unlockAll(unsigned int lockSet) const;
  /// Whether the calling thread holds the lock through any lockable's lockAll().
  static bool isHeldByThisThread(const QReadWriteLock& lock);
  size_t getLockCount() const { return mLocks.size(); }

protected:
  unsigned int defineLockSet(const std::string& name);
  unsigned int getLockSetHandle(const std::string& name) const;
  /// An entry added twice is held twice. Whoever removes an entry keeps its lock alive until no thread that was in
  /// lockAll() or holds the set can still use it.
  void addLock(QReadWriteLock* lock, LOCK_TYPE type, unsigned int lockSet);
  void removeLock(QReadWriteLock* lock, LOCK_TYPE type, unsigned int lockSet);

private:
  void lock(unsigned int lockSet, const LOCK_TYPE* typeForAll) const;
  void checkHandle(unsigned int lockSet) const;

  mutable QReadWriteLock mLock;
  // Each entry with the handle of its set, in the order in which the locks are taken. One list for all sets, since
  // steps have few locks and use them in every cycle.
  std::vector<std::pair<LockEntry, unsigned int>> mLocks;
  std::vector<std::string> mLockSets{"all"}; // names by handle
};

/// Holds the given locks until the end of the scope, taken in the same order as those of every Lockable.
class LockSetLocker : public LockerBase
{
public:
  explicit LockSetLocker(const std::set<LockEntry>& locks);
  ~LockSetLocker() override;

private:
  void lockEntries() const;
  void unlockEntries() const;

  std::vector<LockEntry> mLocks;
};
}
