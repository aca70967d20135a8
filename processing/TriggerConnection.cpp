/*
 * Ties an entry in a trigger's list of listeners to the life of an object: the constructor adds
 * the target, the destructor takes it out. Both ends are held weakly, so a connection keeps
 * neither alive and has to lock them before each use.
 */
#include "processing/TriggerConnection.h"

#include "auxiliaries/Log.h"
#include "processing/Trigger.h"
#include "processing/exceptions.h"

namespace lirka::proc
{
TriggerConnection::TriggerConnection(TriggerPtr source, TriggerablePtr target) : mSource(source), mTarget(target)
{
  const std::string prefix = "An exception occured during establishing a connection: ";
  try
  {
    source->addListener(target);
  }
  catch (const aux::ExceptionBase& error)
  {
    target->setState(Triggerable::STATE_FAULT, prefix + error.getMessage());
  }
  catch (const std::exception& error)
  {
    target->setState(Triggerable::STATE_FAULT, prefix + error.what());
  }
}

TriggerConnection::~TriggerConnection()
{
  const TriggerPtr source = mSource.lock();
  const TriggerablePtr target = mTarget.lock();
  // When one end has gone there is nothing left to undo. Otherwise the two locked pointers keep
  // both alive during the removal.
  if (!source || !target)
    return;
  // An exception that left a destructor would end the program, so it becomes a warning in the log.
  try
  {
    source->removeListener(target);
  }
  catch (const std::exception& error)
  {
    aux::Singleton<aux::Log>::getInstance()->warning(
      error.what(), "lirka::proc::TriggerConnection::~TriggerConnection()", source->getName());
  }
}

bool TriggerConnection::equals(TriggerPtr source, TriggerablePtr target) const
{
  LIRKA_ASSERT(source);
  LIRKA_ASSERT(target);
  // An end that has gone locks to null and so equals no valid argument.
  return mSource.lock() == source && mTarget.lock() == target;
}

ConstTriggerPtr TriggerConnection::getSourceTrigger() const
{
  const ConstTriggerPtr source = mSource.lock();
  if (!source)
    LIRKA_THROW(ConnectionMemberDeletedException, "Shared pointer is already deleted.");
  return source;
}

ConstTriggerablePtr TriggerConnection::getTarget() const
{
  const ConstTriggerablePtr target = mTarget.lock();
  if (!target)
    LIRKA_THROW(ConnectionMemberDeletedException, "Shared pointer is already deleted.");
  return target;
}
}
