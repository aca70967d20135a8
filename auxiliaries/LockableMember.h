#pragma once

#include <QReadWriteLock>
#include <utility>

namespace lirka::aux
{
/// A value together with the lock that everybody holds around each access to it.
/// A recursive lock lets a thread that reads the value read it again while a writer waits; it costs several times as
/// much as a plain one.
template<class T, class Lock = QReadWriteLock> class LockableMember
{
public:
  LockableMember() : mValue() {}
  template<class... LockArguments>
  explicit LockableMember(T value, LockArguments... lockArguments) : mValue(std::move(value)),
                                                                     mLock(lockArguments...)
  {}

  T& member() { return mValue; }
  const T& member() const { return mValue; }
  Lock* getLock() const { return &mLock; }

private:
  T mValue;
  mutable Lock mLock;
};
}
