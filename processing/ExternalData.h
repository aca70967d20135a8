#pragma once

#include "processing/DataSlot.h"

namespace lirka::proc
{
/// The slot of an input. It refers weakly to data that outputs elsewhere own; as a collection to several at once. That
/// of a connector leads on: an output behind it shows whatever it receives.
class ExternalData : public DataSlot
{
public:
  ExternalData(unsigned int role, const std::string& name, Connectable* parent, bool isMandatory);

  aux::ConstDataPtr getData() const override { return getData(0); }
  aux::DataPtr getData() override { return getData(0); }
  aux::LOCK_TYPE getLockType() const override { return aux::LOCK_TYPE_READ; }

  bool isCollection() const { return mIsCollection; }
  void setCollection(bool isCollection);
  /// Entries whose data is gone count until they are reused.
  size_t getDataCount() const;
  /// Null for an entry that does not exist or whose data is gone.
  aux::ConstDataPtr getData(unsigned int index) const;
  aux::DataPtr getData(unsigned int index);
  bool hasData(aux::ConstDataPtr data) const;

  /// The other side of a connector's input; null for all others.
  OwnedDataPtr getSlotBehind() const;
  /// Call it before anything is connected here.
  void setSlotBehind(const OwnedDataPtr& output);

  void addIncomingConnection(DataConnectionPtr connection) { addConnection(connection); }
  void removeIncomingConnection(DataConnectionPtr connection) { removeConnection(connection); }
  /// Brings the connections, and the data that they hand over, into another order. Returns whether that of the data is
  /// a new one.
  bool arrange(const std::vector<DataConnectionPtr>& connections);

protected:
  void setData(aux::DataPtr data) override;
  void removeData(aux::DataPtr data) override;
  void clear() override;

private:
  friend class Connectable;
  friend class DataConnection;

  std::vector<aux::DataPtr> getAllData() const override;
  void replace(const aux::DataPtr& old, const aux::DataPtr& data) { passOn(exchange(old, data), data); }
  /// Puts an object in the place of another one; null stands for none. Returns what has left.
  aux::DataPtr exchange(const aux::DataPtr& old, const aux::DataPtr& data);
  /// What must follow an exchange, without any lock.
  void passOn(const aux::DataPtr& former, const aux::DataPtr& data);
  /// Whether data ended without being taken out, so that the connectable's lock sets still hold its lock. The caller
  /// holds the slot lock.
  bool hasLostData() const;

  std::vector<boost::weak_ptr<aux::Data>> mEntries;
  bool mIsCollection = false;
};
}
