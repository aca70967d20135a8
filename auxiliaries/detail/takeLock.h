/*
 * Blocks until the lock is held, for writing unless LOCK_TYPE_READ is given; callers unlock.
 */
#pragma once

#include "auxiliaries/LockType.h"

#include <QReadWriteLock>

namespace lirka::aux::detail
{
inline void takeLock(QReadWriteLock* lock, LOCK_TYPE type)
{
  if (type == LOCK_TYPE_READ)
    lock->lockForRead();
  else
    lock->lockForWrite();
}
}
