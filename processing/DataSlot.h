#pragma once

#include "processing/pointers.h"

#include "auxiliaries/LockType.h"

#include <QReadWriteLock>
#include <atomic>
#include <boost/function.hpp>
#include <boost/signals2/signal.hpp>
#include <boost/smart_ptr/enable_shared_from_this.hpp>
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
  virtual VALIDITY getValidity() const { return mValidity; }
  /// Announces every call, whether or not the validity is another one.
  virtual void setValidity(VALIDITY validity);
  virtual aux::LOCK_TYPE getLockType() const = 0;

  const std::string& getName() const { return mName; }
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
  /// The name of the connectable; empty without one.
  std::string getParent() const;
  bool isParent(ConstConnectablePtr connectable) const { return connectable && connectable.get() == mParent; }
  DataPath getDataPath() const;

  const std::string& getValidityInfo() const { return mValidityInfo; }
  void setValidityInfo(const std::string& info) const { mValidityInfo = info; }
  bool hasValidityCheck() const { return !mCheck.empty(); }
  void setCheck(const Check& check) { mCheck = check; }
  VALIDITY checkValidityOf(aux::ConstDataPtr data) const;

  const std::vector<DataConnectionPtr>& getDataConnections() const { return mDataConnections; }
  std::vector<DataConnectionPtr>& getDataConnections() { return mDataConnections; }

  boost::signals2::connection connectToValidityChangedSignal(const boost::function<void()>& slot);
  boost::signals2::connection connectToDataChangedSignal(const boost::function<void()>& slot);
  boost::signals2::connection connectToDataSetSignal(const boost::function<void(aux::DataPtr)>& slot);
  boost::signals2::connection connectToDataRemovedSignal(const boost::function<void(aux::DataPtr)>& slot);

  void writeDataToFile(const aux::Path& path) const;
  void readDataFromFile(const aux::Path& path);

protected:
  friend class Connectable;
  friend class DataConnection;
  friend class Group;
  friend class gui::Connection;

  virtual void setDataInternal(aux::DataPtr data) = 0;
  virtual void removeDataInternal(aux::DataPtr data) = 0;
  virtual void clearInternal() = 0;

  void setData(aux::DataPtr data);
  void removeData(aux::DataPtr data);
  void clear() { clearInternal(); }
  void addConnection(DataConnectionPtr connection);
  void removeConnection(DataConnectionPtr connection);
  void emitDataChanged() { mDataChangedSignal(); }
  void emitDataSet(aux::DataPtr data) { mDataSetSignal(data); }
  void emitDataRemoved(aux::DataPtr data) { mDataRemovedSignal(data); }

private:
  void setName(const std::string& name) { mName = name; }
  void resetParentPointer() { mParent = nullptr; }

  boost::signals2::signal<void()> mValidityChangedSignal;
  boost::signals2::signal<void()> mDataChangedSignal;
  boost::signals2::signal<void(aux::DataPtr)> mDataSetSignal;
  boost::signals2::signal<void(aux::DataPtr)> mDataRemovedSignal;
  Connectable* mParent;
  bool mIsMandatory;
  std::atomic<VALIDITY> mValidity{VALIDITY_UNKNOWN};
  std::string mName;
  std::string mText;
  mutable std::string mValidityInfo;
  unsigned int mRole;
  bool mIsSerializable = false;
  Check mCheck;
  std::vector<DataConnectionPtr> mDataConnections;
};
}
