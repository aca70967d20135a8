#include "processing/OwnedData.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Exceptions.h"
#include "processing/Connectable.h"

namespace lirka::proc
{
OwnedData::OwnedData(unsigned int role, const std::string& name, Connectable* parent, bool isShared)
  : DataSlot(role, name, parent, true),
    mIsShared(isShared)
{}

OwnedData::~OwnedData() = default;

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

aux::LOCK_TYPE OwnedData::getLockType() const { return mIsShared ? aux::LOCK_TYPE_DONT_LOCK : aux::LOCK_TYPE_WRITE; }

void OwnedData::setDataInternal(aux::DataPtr data)
{
  aux::DataPtr former = data;
  change([&] { mData.swap(former); });
  if (former)
    former->setOwner(nullptr);
  if (data)
    data->setOwner(getParentPtr());
  if (!former)
    return;
  emitDataRemoved(former);
  emitDataChanged();
}

void OwnedData::removeDataInternal(aux::DataPtr data)
{
  aux::DataPtr former;
  change([&] {
    LIRKA_ASSERT_NON_CRITICAL(this->mData == data);
    mData.swap(former);
  });
  if (former)
    former->setOwner(nullptr);
  if (data)
    data->setOwner(nullptr);
}

void OwnedData::clearInternal()
{
  if (const aux::DataPtr data = getData())
    removeData(data);
}

void OwnedData::removeOutgoingConnection(DataConnectionPtr connection)
{
  removeConnection(connection);
  if (Connectable* parent = getParentPtr())
    parent->callOutputConnectionRemoved(shared_from_this());
}
}
