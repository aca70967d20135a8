#pragma once

#include <QReadWriteLock>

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

private:
  QReadWriteLock mLock;
};
}
