#include "processing/DataConnection.h"

#include "auxiliaries/Log.h"
#include "processing/Connectable.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Triggerable.h"
#include "processing/exceptions.h"

namespace lirka::proc
{
namespace
{
template<class SlotPtr> SlotPtr orThrow(SlotPtr slot)
{
  if (!slot)
    LIRKA_THROW(ConnectionMemberDeletedException, "Shared pointer is already deleted.");
  return slot;
}
}

DataConnection::DataConnection(OwnedDataPtr source, ExternalDataPtr target) : mSource(source), mTarget(target)
{
  handOver(source->getData());
}

DataConnection::DataConnection(const DataConnection& other)
  : mSource(other.mSource),
    mTarget(other.mTarget),
    mAlreadyDisconnected(other.mAlreadyDisconnected.load())
{}

DataConnection& DataConnection::operator=(const DataConnection& other)
{
  mSource = other.mSource;
  mTarget = other.mTarget;
  mAlreadyDisconnected = other.mAlreadyDisconnected.load();
  return *this;
}

DataConnection::~DataConnection()
{
  try
  {
    disconnect();
  }
  catch (const std::exception& error)
  {
    aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::proc::DataConnection::~DataConnection()");
  }
}

OwnedDataPtr DataConnection::getSource() { return orThrow(mSource.lock()); }
ConstOwnedDataPtr DataConnection::getSource() const { return orThrow(mSource.lock()); }
ExternalDataPtr DataConnection::getTarget() { return orThrow(mTarget.lock()); }
ConstExternalDataPtr DataConnection::getTarget() const { return orThrow(mTarget.lock()); }

bool DataConnection::connects(ConstConnectablePtr source, ConstConnectablePtr target) const
{
  LIRKA_ASSERT(source);
  LIRKA_ASSERT(target);
  const ConstOwnedDataPtr from = mSource.lock();
  const ConstExternalDataPtr to = mTarget.lock();
  return from && to && from->isParent(source) && to->isParent(target);
}

bool DataConnection::equals(ConstOwnedDataPtr source, ConstExternalDataPtr target) const
{
  LIRKA_ASSERT(source);
  LIRKA_ASSERT(target);
  return mSource.lock() == source && mTarget.lock() == target;
}

void DataConnection::handOver(aux::DataPtr data)
{
  const OwnedDataPtr source = mSource.lock();
  const ExternalDataPtr target = mTarget.lock();
  const ConnectablePtr owner = target ? target->lockParent() : ConnectablePtr();
  if (!source || !owner || mAlreadyDisconnected)
    return;
  std::string error;
  try
  {
    owner->setInput(target->getName(), data);
  }
  catch (const std::exception& exception)
  {
    error = exception.what();
  }
  if (mAlreadyDisconnected) // on another thread, which may have freed the input too early
    takeBack(data);
  auto* triggerable = dynamic_cast<Triggerable*>(owner.get());
  if (error.empty() || !triggerable)
    return;
  const std::string message = "An exception occurred while connecting \"" + getDataSlotIdentifier(source) + "\" to \""
                              + getDataSlotIdentifier(target) + "\": " + error;
  triggerable->setState(Triggerable::STATE_FAULT, message);
  aux::Singleton<aux::Log>::getInstance()->error(
    message, "lirka::proc::DataConnection::DataConnection(lirka::proc::OwnedDataPtr, lirka::proc::ExternalDataPtr)");
  target->setValidityInfo(message);
}

void DataConnection::takeBack(aux::DataPtr data)
{
  const ExternalDataPtr target = mTarget.lock();
  const ConnectablePtr owner = target ? target->lockParent() : ConnectablePtr();
  if (!owner || !target->hasData(data))
    return;
  std::string error;
  try
  {
    return owner->freeInput(target->getName(), data);
  }
  catch (const aux::ExceptionBase& exception)
  {
    if (aux::Singleton<aux::Log>::getInstance()->getDontCatchExceptions())
      throw;
    error = exception.getMessage();
  }
  catch (const std::exception& exception)
  {
    if (aux::Singleton<aux::Log>::getInstance()->getDontCatchExceptions())
      throw;
    error = exception.what();
  }
  if (auto* triggerable = dynamic_cast<Triggerable*>(owner.get()))
    triggerable->setState(Triggerable::STATE_FAULT, "An exception occured during removing a connection: " + error);
}

void DataConnection::revalidate() const
{
  const ExternalDataPtr target = mTarget.lock();
  const ConnectablePtr receiver = target ? target->lockParent() : ConnectablePtr();
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(receiver);
  if (!triggerable) // removed meanwhile by the thread that edits the architecture
    return;
  // A neighbour's exception is the neighbour's fault and must not reach the source, which may be computing.
  triggerable->exceptionWrappedCall([&] { receiver->revalidateInputSlot(target->getName()); },
                                    "An exception occurred while the input \"" + target->getName()
                                      + "\" adapted to its source",
                                    Triggerable::STATE_FAULT);
}

void DataConnection::disconnect()
{
  if (mAlreadyDisconnected.exchange(true))
    return;
  if (const OwnedDataPtr source = mSource.lock())
    takeBack(source->getData());
}

std::string DataConnection::getDataSlotIdentifier(ConstDataSlotPtr slot)
{
  return slot->getParent() + "." + slot->getName();
}
}
