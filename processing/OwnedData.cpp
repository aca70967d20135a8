/*
 * Holds the data object of a slot and spreads each exchange of it. setData() and removeData() both
 * go through exchange(), which swaps the pointer, moves the ownership and hands the new object
 * over along the connections; around that they inform the recorder or emit the signals. A shared
 * slot leaves the owners of what it shows alone, and follow() keeps it in step with an input.
 */
#include "processing/OwnedData.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Recorder.h"
#include "processing/Connectable.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/ExternalData.h"

namespace lirka::proc
{
OwnedData::OwnedData(unsigned int role, const std::string& name, Connectable* parent, aux::LOCK_TYPE lockType,
                     bool isShared)
  : DataSlot(role, name, parent, true),
    mLockType(lockType),
    mIsShared(isShared)
{}

namespace
{
template<class Call> void callRecorder(const Call& call)
{
  boost::shared_ptr<aux::Recorder> recorder;
  try
  {
    recorder = aux::Singleton<aux::Recorder>::getInstance();
  }
  catch (const aux::DeadReferenceException&)
  {
    return; // At the end of the process it may be gone.
  }
  // Outside the try block, so that an exception from the call itself reaches the caller and is not
  // taken for a missing recorder.
  call(*recorder);
}
}

OwnedData::~OwnedData()
{
  callRecorder([this](aux::Recorder& recorder) {
    if (!mIsShared && mData && mData->getOwner()) // Another slot has it by now.
      return;
    const aux::ConstDataPtr own = mIsShared ? mOwnObject : mData;
    while (own && recorder.isRegistered(own)) // perhaps also as the input of others
      recorder.unregisterData(own);
  });
}

aux::ConstDataPtr OwnedData::getData() const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  return mData;
}

aux::DataPtr OwnedData::getData()
{
  const std::lock_guard<std::mutex> guard(getMutex());
  return mData;
}

std::vector<aux::DataPtr> OwnedData::getAllData() const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  return {mData};
}

aux::DataPtr OwnedData::exchange(const aux::DataPtr& data)
{
  aux::DataPtr former = data;
  change([&] { mData.swap(former); });
  // The former object loses its owner before the new one gets it. If both are the same object, it
  // thus still belongs to the parent afterwards.
  if (former && !mIsShared)
    former->setOwner(nullptr);
  if (data && !mIsShared)
    data->setOwner(getParentPtr());
  for (const DataConnectionPtr& connection : copyOfDataConnections())
    connection->handOver();
  return former;
}

void OwnedData::setData(aux::DataPtr data)
{
  if (const aux::DataPtr former = exchange(data))
  {
    // A recording goes on under the slot's path with the new object; if the former was not
    // recorded, none is started.
    callRecorder([&](aux::Recorder& recorder) {
      if (recorder.isRegistered(former))
        recorder.exchangeData(getDataPath().toString(), former, data);
    });
    emitDataRemoved(former);
    emitDataChanged();
  }
  emitDataSet(data);
  emitDataChanged();
}

void OwnedData::removeData(aux::DataPtr data)
{
  {
    const std::lock_guard<std::mutex> guard(getMutex());
    LIRKA_ASSERT_NON_CRITICAL(this->mData == data);
  }
  exchange(aux::DataPtr());
  emitDataRemoved(data);
  emitDataChanged();
}

void OwnedData::clear()
{
  if (const aux::DataPtr data = getData())
    removeData(data);
}

void OwnedData::follow(ExternalData& input)
{
  const auto received = [&] {
    const aux::DataPtr data = input.getData();
    return data ? data : mOwnObject;
  };
  // Ends without a signal if the slot already shows the right object. An input without data makes
  // it fall back to mOwnObject.
  while (getData() != received()) // again if another thread exchanges the input's data meanwhile
    setData(received());
}

void OwnedData::addOutgoingConnection(DataConnectionPtr connection)
{
  addConnection(connection);
  connection->handOver(); // what another thread has put here since the connection was made
}

void OwnedData::removeOutgoingConnection(DataConnectionPtr connection)
{
  removeConnection(connection);
  if (Connectable* parent = getParentPtr())
    parent->callOutputConnectionRemoved(shared_from_this());
}
}
