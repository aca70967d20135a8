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
  size_t getDataCount() const { return mEntries.size(); }
  /// Null for an entry that does not exist or whose data is gone.
  aux::ConstDataPtr getData(unsigned int index) const;
  aux::DataPtr getData(unsigned int index);
  bool hasData(aux::ConstDataPtr data) const;

  void addIncomingConnection(DataConnectionPtr connection) { addConnection(connection); }
  void removeIncomingConnection(DataConnectionPtr connection) { removeConnection(connection); }

private:
  void setDataInternal(aux::DataPtr data) override;
  void removeDataInternal(aux::DataPtr data) override;
  void clearInternal() override;
  void setDataInternal(aux::DataPtr data, unsigned int index);
  void addDataInternal(aux::DataPtr data);

  std::vector<boost::weak_ptr<aux::Data>> mEntries;
  bool mIsCollection = false;
};
}
