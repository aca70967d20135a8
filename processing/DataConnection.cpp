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
  const std::string failure = "An exception occurred while connecting \"" + getDataSlotIdentifier(source) + "\" to \""
                              + getDataSlotIdentifier(target) + "\"";
  handOver(failure);
  revalidate(failure);
}

DataConnection::DataConnection(const DataConnection& other)
  : mSource(other.mSource),
    mTarget(other.mTarget),
    mAlreadyDisconnected(other.mAlreadyDisconnected.load()),
    mHandedOver(other.mHandedOver)
{}

DataConnection& DataConnection::operator=(const DataConnection& other)
{
  mSource = other.mSource;
  mTarget = other.mTarget;
  mAlreadyDisconnected = other.mAlreadyDisconnected.load();
  mHandedOver = other.mHandedOver;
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

void DataConnection::disconnect()
{
  if (mAlreadyDisconnected.exchange(true) || !mSource.lock())
    return;
  const std::string failure = "An exception occured during removing a connection";
  handOver(failure);
  revalidate(failure);
}

void DataConnection::renew()
{
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mHandedOver.reset();
  }
  handOver();
  revalidate();
}

void DataConnection::doubt() const
{
  const ExternalDataPtr target = mTarget.lock();
  if (!target)
    return;
  target->exchangeData([] {});
  if (const OwnedDataPtr behind = target->getSlotBehind())
    for (const DataConnectionPtr& connection : behind->copyOfDataConnections())
      connection->doubt();
}

void DataConnection::handOver(const std::string& failure)
{
  callTarget(failure, [this](ExternalData& target, Connectable&) {
    const OwnedDataPtr source = mSource.lock();
    aux::DataPtr former, data;
    {
      const std::lock_guard<std::mutex> guard(mMutex);
      data = source && !mAlreadyDisconnected ? source->getData() : aux::DataPtr();
      const aux::DataPtr handedOver = mHandedOver.lock();
      if (data == handedOver)
        return;
      former = target.exchange(handedOver, data);
      mHandedOver = data;
    }
    target.passOn(former, data);
  });
}

void DataConnection::revalidate(const std::string& failure) const
{
  callTarget(failure, [](ExternalData& target, Connectable& owner) {
    try
    {
      owner.revalidateInputSlot(target.getName());
    }
    catch (const aux::InvalidNameException&)
    {
      if (target.getParentPtr()) // else the slot was removed meanwhile
        throw;
    }
  });
}

void DataConnection::callTarget(const std::string& failure,
                                const boost::function<void(ExternalData&, Connectable&)>& call) const
{
  const ExternalDataPtr target = mTarget.lock();
  const ConnectablePtr owner = target ? target->lockParent() : ConnectablePtr();
  if (!owner) // removed meanwhile by the thread that edits the architecture
    return;
  const auto callThis = [&] { call(*target, *owner); };
  auto* triggerable = dynamic_cast<Triggerable*>(owner.get());
  if (!triggerable || (mAlreadyDisconnected && aux::Singleton<aux::Log>::getInstance()->getDontCatchExceptions()))
    return callThis();
  const std::string adapting =
    "An exception occurred while the input \"" + target->getName() + "\" adapted to its source";
  if (triggerable->exceptionWrappedCall(callThis, failure.empty() ? adapting : failure, Triggerable::STATE_FAULT))
    target->setValidityInfo(triggerable->getStateAnnotation());
}

std::string DataConnection::getDataSlotIdentifier(ConstDataSlotPtr slot)
{
  return slot->getParent() + "." + slot->getName();
}
}
