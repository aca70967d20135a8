/*
 * Keeps the state that inputs and outputs have in common (name, parent, validity, check and
 * connections) and stores the data as CSV. A mutex guards what other threads ask for, and it is
 * released before a check runs or a validity signal goes out. An exchange of data is handed to the
 * parent if there is one, and otherwise runs directly. Whenever the validity becomes unknown the
 * question number goes up, by which late answers are recognised.
 */
#include "processing/DataSlot.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/jsonFile.h"
#include "processing/Connectable.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/computeTogether.h"
#include "processing/exceptions.h"
#include "processing/replacedMemory.h"

#include <QWriteLocker>
#include <algorithm>
#include <fstream>

// Belongs to the extern template declaration in the header: this signal type is instantiated here,
// and sources that include the header link to it.
template class lirka::aux::LazySignal<void(lirka::aux::DataPtr)>;

namespace lirka::proc
{
DataSlot::DataSlot(unsigned int role, const std::string& name, Connectable* parent, bool isMandatory)
  : mParent(parent),
    mIsMandatory(isMandatory),
    mName(name),
    mRole(role)
{}

std::string DataSlot::getName() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mName;
}

void DataSlot::setName(const std::string& name)
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mName = name;
}

// The connectable

std::string DataSlot::getParent() const
{
  const Connectable* parent = mParent;
  return parent ? parent->getName() : "";
}

DataPath DataSlot::getDataPath() const
{
  const Connectable* parent = mParent;
  return DataPath(GroupPath(parent ? parent->getFullPath() : ""), mRole, getName());
}

void DataSlot::resetParentPointer()
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mParent = nullptr;
}

ConnectablePtr DataSlot::lockParent() const
{
  // A connectable resets the pointer before it ends, and waits here for that.
  const std::lock_guard<std::mutex> guard(mMutex);
  Connectable* parent = mParent;
  // While the connectable is being destroyed its weak pointer has already expired, so lock() gives
  // null although mParent may still be set.
  return parent ? boost::dynamic_pointer_cast<Connectable>(parent->weak_from_this().lock()) : ConnectablePtr();
}

// Data

void DataSlot::change(const boost::function<void()>& exchange)
{
  // Without a parent there is no computation to keep out and there are no lock sets to update, so
  // the slot's own mutex is enough.
  if (Connectable* parent = mParent)
    parent->changeData(*this, exchange);
  else
    exchangeData(exchange);
}

void DataSlot::exchangeData(const boost::function<void()>& exchange)
{
  const std::lock_guard<std::mutex> guard(mMutex);
  exchange();
  if (mRole != DataRole::INPUT)
    return;
  // Done under the same lock as the exchange, so that no verdict on the former data can be stored
  // for the new. No signal is emitted here, since the mutex is held.
  ++mQuestion;
  mValidity = VALIDITY_UNKNOWN;
}

// Validity

void DataSlot::setValidity(VALIDITY validity)
{
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    // Counts even if the validity was unknown before, so that answers to earlier questions no
    // longer fit.
    if (validity == VALIDITY_UNKNOWN)
      ++mQuestion;
    mValidity = validity;
  }
  // Emitted after the mutex is released: a listener may ask for the name or the validity info,
  // which lock the same non-recursive mutex.
  mValidityChangedSignal();
}

// The caller notes the number when it asks. If it asked at 4 and new data has raised the number to
// 5, the answer for 4 is dropped without a signal and the validity stays unknown.
void DataSlot::answer(unsigned int question, VALIDITY validity)
{
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    if (question != mQuestion)
      return;
    mValidity = validity;
  }
  mValidityChangedSignal();
}

void DataSlot::setCheck(const Check& check)
{
  // Declared before the guard and therefore destroyed after it: following the swap it holds the
  // former check, which so ends outside the mutex. An empty function stores null, which means no
  // check.
  auto next = check ? boost::make_shared<const Check>(check) : boost::shared_ptr<const Check>();
  const std::lock_guard<std::mutex> guard(mMutex);
  mCheck.swap(next);
}

void DataSlot::addCheck(const Check& check)
{
  const auto present = copyOfCheck();
  if (!present)
    return setCheck(check);
  setCheck([present, check](const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data, std::string& info) {
    // The present check goes first, and the new one runs only if the verdict is valid. A warning
    // therefore ends the chain just as an error does, and its reason is kept.
    const VALIDITY validity = (*present)(slot, data, info);
    return validity == VALIDITY_VALID ? check(slot, data, info) : validity;
  });
}

boost::shared_ptr<const DataSlot::Check> DataSlot::copyOfCheck() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mCheck;
}

// Only judges and returns the verdict; storing it is left to setValidity() or answer(). The copied
// pointer keeps the check alive if another thread replaces it meanwhile.
DataSlot::VALIDITY DataSlot::checkValidityOf(aux::ConstDataPtr data) const
{
  const auto check = copyOfCheck();
  if (!check)
    LIRKA_THROW(NoCheckException, "No check set for data slot \"" + getName() + "\".");
  // Cleared first, so that no reason from an earlier check remains if this one throws.
  setValidityInfo("");
  std::string info;
  const VALIDITY validity = (*check)(shared_from_this(), data, info);
  setValidityInfo(info);
  return validity;
}

std::string DataSlot::getValidityInfo() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mValidityInfo;
}

void DataSlot::setValidityInfo(const std::string& info) const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mValidityInfo = info;
}

// Connections

void DataSlot::addConnection(DataConnectionPtr connection)
{
  const QWriteLocker locker(&mDataConnectionsLock);
  // Compares pointers, so two connection objects between the same slots count as different.
  if (std::find(mDataConnections.begin(), mDataConnections.end(), connection) != mDataConnections.end())
    LIRKA_THROW(DuplicateConnectionException, "This connection already exists!");
  mDataConnections.push_back(connection);
}

void DataSlot::removeConnection(DataConnectionPtr connection)
{
  const QWriteLocker locker(&mDataConnectionsLock);
  const auto found = std::find(mDataConnections.begin(), mDataConnections.end(), connection);
  if (found == mDataConnections.end())
    LIRKA_THROW(MissingConnectionException, "This connection does not exist!");
  mDataConnections.erase(found);
}

// Files

void DataSlot::writeDataToFile(const aux::Path& path) const
{
  LIRKA_ASSERT(this->isSerializable());
  LIRKA_ASSERT(this->getData());
  if (!aux::replaceFile(path.absolute(true).toString(), [this](std::ostream& stream) { writeData(stream); }).empty())
    LIRKA_THROW(aux::FailedAssertionException, "Assertion failed: !stream.fail()");
}

void DataSlot::readDataFromFile(const aux::Path& path)
{
  LIRKA_ASSERT(this->isSerializable());
  LIRKA_ASSERT(this->getData());
  std::ifstream stream(path.absolute(true).toString());
  LIRKA_ASSERT(!stream.fail());
  readData(stream);
}

void DataSlot::writeData(std::ostream& stream) const
{
  // That is 17 digits for an IEEE double; the default of 6 would turn 0.1234567 into 0.123457.
  stream.precision(std::numeric_limits<double>::max_digits10); // What was learned must come back exactly.
  getData()->serialize(stream, aux::SerializationFormat::CSV);
}

void DataSlot::readData(std::istream& stream)
{
  noteReplaced(shared_from_this());
  // Fills the present object instead of putting in another, so setData() and its signals take no
  // part. That is why the parent and the targets are told explicitly below.
  getData()->deserialize(stream, aux::SerializationFormat::CSV);
  if (const ConnectablePtr parent = lockParent())
    parent->storedDataRead();
  computeAfter([this] { // Else the steps behind would go on with the former data until this one computes.
    for (const DataConnectionPtr& connection : copyOfDataConnections())
      isToComputeLater(connection->getTarget());
  });
}
}
