#pragma once

#include "processing/pointers.h"

#include "auxiliaries/LazySignal.h"
#include "auxiliaries/LockType.h"

#include <QReadWriteLock>
#include <atomic>
#include <boost/function.hpp>
#include <boost/smart_ptr/enable_shared_from_this.hpp>
#include <mutex>
#include <string>
#include <vector>

namespace lirka::aux
{
class Path;
}

namespace lirka::proc
{
class DataPath;
namespace gui
{
class Connection;
}

/// A named place through which data enters or leaves a connectable, which alone creates slots. An output or buffer
/// is an OwnedData, an input an ExternalData. Slots may outlive their connectable; they have no parent then.
class DataSlot : public boost::enable_shared_from_this<DataSlot>
{
public:
  enum VALIDITY
  {
    VALIDITY_VALID = 0,
    VALIDITY_WARNING = 1,
    VALIDITY_ERROR = 2,  // keeps a step from computing
    VALIDITY_UNKNOWN = 3 // decided anew the next time somebody asks the connectable
  };
  /// Judges data for a slot; writes the reason of a refusal into the text.
  using Check = boost::function<VALIDITY(ConstDataSlotPtr, aux::ConstDataPtr, std::string&)>;

  DataSlot(unsigned int role, const std::string& name, Connectable* parent, bool isMandatory);
  DataSlot(const DataSlot&) = delete;
  DataSlot& operator=(const DataSlot&) = delete;
  virtual ~DataSlot() = default;

  virtual aux::ConstDataPtr getData() const = 0;
  virtual aux::DataPtr getData() = 0;
  VALIDITY getValidity() const { return mValidity; }
  /// Announces every call, whether or not the validity is another one.
  virtual void setValidity(VALIDITY validity);
  virtual aux::LOCK_TYPE getLockType() const = 0;

  /// A copy, since users rename connectors while triggers look them up.
  std::string getName() const;
  /// The text to show: the name unless another one was set.
  const std::string& getText() const { return mText.empty() ? mName : mText; }
  void setText(const std::string& text) { mText = text; }
  unsigned int getRole() const { return mRole; }
  bool isMandatory() const { return mIsMandatory; }
  /// Whether the data is stored beside the architecture file.
  bool isSerializable() const { return mIsSerializable; }
  void setSerializable(bool isSerializable) { mIsSerializable = isSerializable; }
  Connectable* getParentPtr() { return mParent; }
  const Connectable* getParentPtr() const { return mParent; }
  /// For threads other than the one that edits the architecture: keeps the connectable alive. Null without one, and for
  /// one that is being destroyed.
  ConnectablePtr lockParent() const;
  /// The name of the connectable; empty without one.
  std::string getParent() const;
  /// A connector has a slot on each side of its group's border. Null for the slots of all others.
  DataSlotPtr getOtherSide() const { return mOtherSide.lock(); }
  bool isParent(ConstConnectablePtr connectable) const { return connectable && connectable.get() == mParent; }
  DataPath getDataPath() const;

  /// A copy, since checks write their reason on any thread.
  std::string getValidityInfo() const;
  void setValidityInfo(const std::string& info) const;
  bool hasValidityCheck() const { return bool(copyOfCheck()); }
  void setCheck(const Check& check);
  /// The data must pass the present check, too.
  void addCheck(const Check& check);
  VALIDITY checkValidityOf(aux::ConstDataPtr data) const;

  const std::vector<DataConnectionPtr>& getDataConnections() const { return mDataConnections; }
  std::vector<DataConnectionPtr>& getDataConnections() { return mDataConnections; }
  /// For threads other than the one that edits the architecture.
  std::vector<DataConnectionPtr> copyOfDataConnections() const
  {
    const QReadLocker locker(&mDataConnectionsLock);
    return mDataConnections;
  }

  aux::Connection connectToValidityChangedSignal(const aux::Callback<>& slot)
  {
    return mValidityChangedSignal.connect(slot);
  }
  aux::Connection connectToDataChangedSignal(const aux::Callback<>& slot) { return mDataChangedSignal.connect(slot); }
  aux::Connection connectToDataSetSignal(const aux::Callback<aux::DataPtr>& slot)
  {
    return mDataSetSignal.connect(slot);
  }
  aux::Connection connectToDataRemovedSignal(const aux::Callback<aux::DataPtr>& slot)
  {
    return mDataRemovedSignal.connect(slot);
  }

  void writeDataToFile(const aux::Path& path) const;
  void readDataFromFile(const aux::Path& path);

protected:
  friend class Connectable;
  friend class DataConnection;
  friend class ExternalData;
  friend class Group;
  friend class TriggeringOrderBuilder;
  friend class gui::Connection;

  // These exchange the data here and wherever it arrives, also behind the connectors of groups, and emit the signals of
  // all these slots. Connectables are not told: whoever calls lets them adapt afterwards, and keeps this slot's alive.
  virtual void setData(aux::DataPtr data) = 0;
  virtual void removeData(aux::DataPtr data) = 0;
  virtual void clear() = 0;
  void addConnection(DataConnectionPtr connection);
  void removeConnection(DataConnectionPtr connection);
  void emitDataChanged() { mDataChangedSignal(); }
  void emitDataSet(aux::DataPtr data) { mDataSetSignal(data); }
  void emitDataRemoved(aux::DataPtr data) { mDataRemovedSignal(data); }

  /// Runs a function that exchanges what the slot holds, while no computation of the connectable uses it. The lock sets
  /// of the connectable change in the same step. The function must call nothing else.
  void change(const boost::function<void()>& exchange);
  /// Guards what the slot holds, so that every thread may ask for it. Nothing is called or locked while it is held.
  std::mutex& getMutex() const { return mMutex; }

private:
  void setName(const std::string& name);
  void resetParentPointer();

  /// One object for each entry, null where there is none.
  virtual std::vector<aux::DataPtr> getAllData() const = 0;
  void exchangeData(const boost::function<void()>& exchange);
  void writeData(std::ostream& stream) const;
  void readData(std::istream& stream);
  /// Stores and announces a validity unless it has become unknown again since the question was asked.
  void answer(unsigned int question, VALIDITY validity);
  boost::shared_ptr<const Check> copyOfCheck() const;

  aux::LazySignal<void()> mValidityChangedSignal;
  aux::LazySignal<void()> mDataChangedSignal;
  aux::LazySignal<void(aux::DataPtr)> mDataSetSignal;
  aux::LazySignal<void(aux::DataPtr)> mDataRemovedSignal;
  std::atomic<Connectable*> mParent;
  bool mIsMandatory;
  mutable std::mutex mMutex;
  std::string mName;
  std::string mText;
  mutable std::string mValidityInfo;
  unsigned int mRole;
  bool mIsSerializable = false;
  boost::shared_ptr<const Check> mCheck; // exchanged as a whole, since sources let it run on their threads
  DataSlotWeakPtr mOtherSide;
  std::vector<DataConnectionPtr> mDataConnections;
  mutable QReadWriteLock mDataConnectionsLock; // held by those who change the list

  // Last, since every computation reads them together with the entries of an input.
  std::atomic<unsigned int> mQuestion{0}; // counts how often the validity became unknown
  std::atomic<VALIDITY> mValidity{VALIDITY_UNKNOWN};
  std::vector<QReadWriteLock*> mRegisteredLocks; // what the connectable's lock sets hold for this slot, sorted
};
}

extern template class lirka::aux::LazySignal<void(lirka::aux::DataPtr)>;
