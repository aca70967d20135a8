#pragma once

#include "auxiliaries/LockType.h"

#include <boost/smart_ptr/intrusive_ptr.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <map>

class QReadWriteLock;

namespace lirka::aux
{
class Parameter;

/// The locks of some parameters by ascending address, the order in which everybody takes them.
/// It keeps the parameters, and with them the locks, alive.
using ParameterLockMap = std::map<QReadWriteLock*, boost::intrusive_ptr<const Parameter>>;
using ParameterLockMapPtr = boost::shared_ptr<const ParameterLockMap>;

/// Remembers for each thread what it has locked through which object, so that unlocking releases exactly that,
/// even when the object's parameters have been exchanged meanwhile.
namespace heldParameterLocks
{
void lock(const void* holder, const ParameterLockMapPtr& locks, LOCK_TYPE type);
void lock(const void* holder, QReadWriteLock* lock, LOCK_TYPE type);
/// Releases what the calling thread locked last through the holder; nothing if there is no such thing.
void unlock(const void* holder);
/// Whether the calling thread has locked anything in this way.
bool areHeld();
}
}
