/*
 * Holds weak references to data that others own: one in a plain slot, several in a collection.
 * Changes are expressed as an old and a new object, where null stands for none: exchange() alters
 * the entries and returns what stood there, and passOn() brings the change to the output behind
 * and to the listeners. The order of the entries can be fitted to that of the connections
 * afterwards.
 */
#include "processing/ExternalData.h"

#include "auxiliaries/Data.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"

#include <QWriteLocker>
#include <algorithm>
#include <map>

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
  // Counts entries whose data has ended, too, so getData() may give null for an index below this
  // count.
  return mEntries.size();
}

aux::ConstDataPtr ExternalData::getData(unsigned int index) const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  return index < mEntries.size() ? mEntries[index].lock() : aux::DataPtr();
}

aux::DataPtr ExternalData::getData(unsigned int index)
{
  // Without as_const the call would choose this overload again and never return.
  return boost::const_pointer_cast<aux::Data>(std::as_const(*this).getData(index));
}

std::vector<aux::DataPtr> ExternalData::getAllData() const
{
  const std::lock_guard<std::mutex> guard(getMutex());
  std::vector<aux::DataPtr> all;
  // Ended data stays in the list as null, so that positions agree with the indices of getData().
  for (const auto& entry : mEntries)
    all.push_back(entry.lock());
  return all;
}

bool ExternalData::hasData(aux::ConstDataPtr data) const
{
  const std::vector<aux::DataPtr> all = getAllData();
  // Null is ruled out first, since it would match an entry whose data has ended.
  return data && std::find(all.begin(), all.end(), data) != all.end();
}

bool ExternalData::hasLostData() const
{
  const auto isLive = [](const boost::weak_ptr<aux::Data>& entry) { return !entry.expired(); };
  // With three locks registered and only two entries alive, one data object has ended while the
  // lock sets still hold its lock.
  return static_cast<size_t>(std::count_if(mEntries.begin(), mEntries.end(), isLive)) < mRegisteredLocks.size();
}

// Changing

aux::DataPtr ExternalData::exchange(const aux::DataPtr& old, const aux::DataPtr& data)
{
  const auto isOld = [&](const boost::weak_ptr<aux::Data>& entry) { return old && entry.lock() == old; };
  // A plain slot overwrites its first entry, whatever it holds; a collection reuses only places
  // whose data has ended.
  const auto isFree = [this](const boost::weak_ptr<aux::Data>& entry) { return !mIsCollection || entry.expired(); };
  aux::DataPtr former;
  change([&] {
    auto entry = std::find_if(mEntries.begin(), mEntries.end(), isOld);
    if (data && entry == mEntries.end())
      entry = std::find_if(mEntries.begin(), mEntries.end(), isFree);
    // Neither the old object nor a free place was found, so the new one is appended at the end.
    if (data && entry == mEntries.end())
      entry = mEntries.emplace(entry);
    // Reached without new data when the old object is not in the list; nothing changes then.
    if (entry == mEntries.end())
      return;
    former = entry->lock();
    *entry = data;
    if (!data)
      mEntries.erase(entry);
  });
  return former;
}

void ExternalData::passOn(const aux::DataPtr& former, const aux::DataPtr& data)
{
  if (!former && !data)
    return;
  // The output behind is told before any listener of this slot hears of the change.
  if (const OwnedDataPtr behind = getSlotBehind())
    behind->follow(*this);
  if (data)
    setValidity(VALIDITY_UNKNOWN);
  // Putting in the same object again is no removal, but is still announced as set and changed.
  if (former && former != data)
    emitDataRemoved(former);
  if (data)
  {
    // Listeners have run since the first reset and may have set a validity, so it is made unknown
    // again before the new data is announced.
    setValidity(VALIDITY_UNKNOWN);
    emitDataSet(data);
  }
  emitDataChanged();
}

// A collection names no old object and so gains an entry, while a plain slot replaces what it
// holds.
void ExternalData::setData(aux::DataPtr data) { replace(mIsCollection ? aux::DataPtr() : getData(), data); }

void ExternalData::removeData(aux::DataPtr data)
{
  if (!hasData(data))
    LIRKA_THROW(DataNotFoundException,
                "The given data object could not be removed because it was not found in the slot \"" + getName()
                  + "\".");
  replace(data, aux::DataPtr());
}

void ExternalData::clear()
{
  // The copy also keeps each object alive until its removal has been announced.
  const std::vector<aux::DataPtr> all = getAllData();
  for (auto data = all.rbegin(); data != all.rend(); ++data)
    if (*data)
      replace(*data, aux::DataPtr());
  change([this] { mEntries.clear(); }); // of what ended without notice
}

bool ExternalData::arrange(const std::vector<DataConnectionPtr>& connections)
{
  std::map<aux::DataPtr, size_t> places;
  // emplace() keeps the first place of a source that occurs twice. Sources with data A and B give
  // A place 0 and B place 1; entries C, B, A then become A, B, C, as the unknown C gets place 2.
  for (const DataConnectionPtr& connection : connections)
    places.emplace(connection->getSource()->getData(), places.size());
  const auto placeOf = [&](const aux::DataPtr& data) {
    const auto place = places.find(data);
    return place == places.end() ? places.size() : place->second; // Nobody connected those.
  };
  const auto isBefore = [&](const aux::DataPtr& left, const aux::DataPtr& right) {
    return placeOf(left) < placeOf(right);
  };
  {
    const QWriteLocker locker(&mDataConnectionsLock);
    mDataConnections = connections;
  }
  // Holding these pointers keeps entries from expiring, and so from changing their place, during
  // the sort.
  const std::vector<aux::DataPtr> all = getAllData();
  // False means only that the entries were in order already; the list of connections has been
  // replaced in either case.
  if (std::is_sorted(all.begin(), all.end(), isBefore))
    return false;
  change([&] {
    // Stable, so that entries without a connection keep their order among themselves.
    std::stable_sort(mEntries.begin(), mEntries.end(),
                     [&](const auto& left, const auto& right) { return isBefore(left.lock(), right.lock()); });
  });
  return true;
}

// Connectors

OwnedDataPtr ExternalData::getSlotBehind() const { return boost::static_pointer_cast<OwnedData>(getOtherSide()); }

// Links both sides weakly, so neither keeps the other alive. Storing an OwnedData here is what
// permits the static cast in getSlotBehind().
void ExternalData::setSlotBehind(const OwnedDataPtr& output)
{
  mOtherSide = output;
  output->mOtherSide = shared_from_this();
}
}
