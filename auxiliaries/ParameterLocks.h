#pragma once

#include "auxiliaries/ParameterLockSet.h"

namespace lirka::aux
{
/// Remembers for each thread what it has locked through which object, so that unlocking releases exactly that,
/// even when the object's parameters have been exchanged meanwhile.
namespace heldParameterLocks
{
void lock(const void* holder, const ParameterLockSetPtr& locks, LOCK_TYPE type);
void lock(const void* holder, QReadWriteLock* lock, LOCK_TYPE type);
/// Releases what the calling thread locked last through the holder; nothing if there is no such thing.
void unlock(const void* holder);
/// Whether the calling thread has locked anything in this way.
bool areHeld();
/// Whether the calling thread has locked that very lock in this way.
bool isHeld(QReadWriteLock* lock);
}
}
