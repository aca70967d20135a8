#pragma once

#include "processing/DataSlot.h"

namespace lirka::proc
{
/// The slot of an output or a buffer. It holds its data object, whose owner is the connectable.
class OwnedData : public DataSlot
{
public:
  /// The data of a shared output belongs to somebody else and is not locked through this slot.
  OwnedData(unsigned int role, const std::string& name, Connectable* parent, bool isShared);
  ~OwnedData() override;

  aux::ConstDataPtr getData() const override { return mData; }
  aux::DataPtr getData() override { return mData; }
  aux::LOCK_TYPE getLockType() const override;
  bool isShared() const { return mIsShared; }

  void addOutgoingConnection(DataConnectionPtr connection) { addConnection(connection); }
  void removeOutgoingConnection(DataConnectionPtr connection);

private:
  void setDataInternal(aux::DataPtr data) override;
  void removeDataInternal(aux::DataPtr data) override;
  void clearInternal() override;

  aux::DataPtr mData;
  bool mIsShared;
};
}
