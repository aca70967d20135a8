#include "processing/ExternalData.h"

#include "auxiliaries/Data.h"
#include "processing/DataRole.h"
#include "processing/exceptions.h"

#include <algorithm>

namespace lirka::proc
{
ExternalData::ExternalData(unsigned int role, const std::string& name, Connectable* parent, bool isMandatory)
  : DataSlot(role, name, parent, isMandatory)
{}

void ExternalData::setCollection(bool isCollection)
{
  LIRKA_ASSERT(this->getRole() == lirka::proc::DataRole::INPUT);
  mIsCollection = isCollection;
}

// Asking

size_t ExternalData::getDataCount() const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  return mEntries.size();
}

aux::ConstDataPtr ExternalData::getData(unsigned int index) const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  return index < mEntries.size() ? mEntries[index].lock() : aux::DataPtr();
}

aux::DataPtr ExternalData::getData(unsigned int index)
{
  return boost::const_pointer_cast<aux::Data>(std::as_const(*this).getData(index));
}

std::vector<aux::DataPtr> ExternalData::getAllData() const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  std::vector<aux::DataPtr> all;
  for (const auto& entry : mEntries)
    all.push_back(entry.lock());
  return all;
}

bool ExternalData::hasData(aux::ConstDataPtr data) const
{
  const std::vector<aux::DataPtr> all = getAllData();
  return data && std::find(all.begin(), all.end(), data) != all.end();
}

bool ExternalData::hasLostData() const
{
  const auto isLive = [](const boost::weak_ptr<aux::Data>& entry) { return !entry.expired(); };
  return static_cast<size_t>(std::count_if(mEntries.begin(), mEntries.end(), isLive)) < mRegisteredLocks.size();
}

// Changing

boost::weak_ptr<aux::Data>& ExternalData::entryForNewData()
{
  const auto isFree = [this](const boost::weak_ptr<aux::Data>& entry) { return !mIsCollection || entry.expired(); };
  const auto entry = std::find_if(mEntries.begin(), mEntries.end(), isFree);
  return entry != mEntries.end() ? *entry : mEntries.emplace_back();
}

void ExternalData::setDataInternal(aux::DataPtr data)
{
  aux::DataPtr former;
  change([&] {
    boost::weak_ptr<aux::Data>& entry = entryForNewData();
    former = entry.lock();
    entry = data;
  });
  setValidity(VALIDITY_UNKNOWN);
  if (former && former != data)
    emitDataRemoved(former);
  setValidity(VALIDITY_UNKNOWN);
}

void ExternalData::removeDataInternal(aux::DataPtr data)
{
  if (!hasData(data))
    LIRKA_THROW(DataNotFoundException,
                "The given data object could not be removed because it was not found in the slot \"" + getName()
                  + "\".");
  change([&] {
    const auto isData = [&](const boost::weak_ptr<aux::Data>& entry) { return entry.lock() == data; };
    const auto entry = std::find_if(mEntries.begin(), mEntries.end(), isData);
    if (entry != mEntries.end())
      mEntries.erase(entry);
  });
}

void ExternalData::clearInternal()
{
  while (getDataCount() > 0)
    if (const aux::DataPtr last = getData(getDataCount() - 1))
      removeData(last);
    else
      change([this] { mEntries.pop_back(); });
}
}
