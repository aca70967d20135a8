#pragma once

#include "processing/DataSlot.h"

namespace lirka::proc
{
/// The slot of an input. It refers weakly to data that outputs elsewhere own; as a collection to several at once.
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

  void addIncomingConnection(DataConnectionPtr connection) { addConnection(connection); }
  void removeIncomingConnection(DataConnectionPtr connection) { removeConnection(connection); }

private:
  friend class Connectable;

  void setDataInternal(aux::DataPtr data) override;
  void removeDataInternal(aux::DataPtr data) override;
  void clearInternal() override;
  std::vector<aux::DataPtr> getAllData() const override;
  /// Whether data ended without being taken out, so that the connectable's lock sets still hold its lock. The caller
  /// holds the slot lock.
  bool hasLostData() const;
  boost::weak_ptr<aux::Data>& entryForNewData();

  std::vector<boost::weak_ptr<aux::Data>> mEntries;
  bool mIsCollection = false;
};
}
