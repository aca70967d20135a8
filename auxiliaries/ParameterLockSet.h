#pragma once

#include "auxiliaries/LockType.h"

#include <atomic>
#include <boost/container/flat_map.hpp>
#include <boost/smart_ptr/enable_shared_from_this.hpp>
#include <boost/smart_ptr/intrusive_ptr.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>
#include <mutex>
#include <vector>

class QReadWriteLock;

namespace lirka::aux
{
class Parameter;

/// The locks of the parameters of some objects by ascending address, the order in which everybody takes them. It keeps
/// the parameters, and with them the locks, alive.
///
/// A set is collected once and used until one of its owners, the objects whose locks it holds, gets others.
class ParameterLockSet : public boost::enable_shared_from_this<ParameterLockSet>
{
public:
  /// What each owner has, to make the sets that hold its locks outdated.
  class Owner
  {
  public:
    void invalidateSets();

  private:
    friend class ParameterLockSet;

    std::mutex mMutex;
    std::vector<boost::weak_ptr<ParameterLockSet>> mSets;
  };

  ~ParameterLockSet();

  /// Call it before looking at the owner's parameters: what changes from then on makes the set outdated.
  void addOwner(Owner& owner);
  bool isOutdated() const { return mIsOutdated; }

  void add(QReadWriteLock* lock, const Parameter* parameter);
  void remove(QReadWriteLock* lock);
  void removeAllOf(const ParameterLockSet& other);
  bool contains(QReadWriteLock* lock) const;

  void lockAll(LOCK_TYPE type) const;
  void unlockAll() const;

private:
  // Every computation of a step walks through it twice.
  boost::container::flat_map<QReadWriteLock*, boost::intrusive_ptr<const Parameter>> mLocks;
  std::atomic<bool> mIsOutdated{false};
};

using ParameterLockSetPtr = boost::shared_ptr<const ParameterLockSet>;
}
