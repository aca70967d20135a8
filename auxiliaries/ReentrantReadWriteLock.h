#pragma once

#include <QReadWriteLock>
#include <functional>

namespace lirka::aux
{
/// A read-write lock that a thread may take for reading again while it reads, even when a writer waits.
/// It costs little more than a plain QReadWriteLock, unlike that class's recursive mode. A thread that reads must not
/// take it for writing.
class ReentrantReadWriteLock
{
public:
  void lockForRead();
  void lockForWrite() { mLock.lockForWrite(); }
  void unlock();
  /// Whether the calling thread holds the lock for reading.
  bool isReadByThisThread() const;
  /// Leaves a call for the moment when the calling thread has stopped reading. Returns false when it does not read. The
  /// call must not throw.
  bool postpone(const std::function<void()>& call) const;

private:
  QReadWriteLock mLock;
};

/// Hold any read-write lock until the end of the scope.
template<class Lock> class ReadScope
{
public:
  explicit ReadScope(Lock* lock) : mLock(lock) { mLock->lockForRead(); }
  ReadScope(const ReadScope&) = delete;
  ReadScope& operator=(const ReadScope&) = delete;
  ~ReadScope() { mLock->unlock(); }

private:
  Lock* mLock;
};
template<class Lock> class WriteScope
{
public:
  explicit WriteScope(Lock* lock) : mLock(lock) { mLock->lockForWrite(); }
  WriteScope(const WriteScope&) = delete;
  WriteScope& operator=(const WriteScope&) = delete;
  ~WriteScope() { mLock->unlock(); }

private:
  Lock* mLock;
};
}
