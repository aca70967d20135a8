#pragma once

#include "processing/DataSlot.h"

namespace lirka::proc
{
/// The slot of an output or a buffer. It holds its data object, whose owner is the connectable. A shared output, as
/// connectors have, shows data of others instead, and its own object while it receives none.
class OwnedData : public DataSlot
{
public:
  OwnedData(unsigned int role, const std::string& name, Connectable* parent, aux::LOCK_TYPE lockType, bool isShared);
  ~OwnedData() override;

  aux::ConstDataPtr getData() const override;
  aux::DataPtr getData() override;
  aux::LOCK_TYPE getLockType() const override { return mLockType; }
  bool isShared() const { return mIsShared; }

  void addOutgoingConnection(DataConnectionPtr connection);
  void removeOutgoingConnection(DataConnectionPtr connection);

protected:
  void setData(aux::DataPtr data) override;
  void removeData(aux::DataPtr data) override;
  void clear() override;

private:
  friend class Connectable;
  friend class ExternalData;

  std::vector<aux::DataPtr> getAllData() const override;
  /// Exchanges the data here and at all inputs that it reaches. Returns the former.
  aux::DataPtr exchange(const aux::DataPtr& data);
  /// Lets a shared output show what the input of its connector holds.
  void follow(ExternalData& input);

  aux::DataPtr mData;
  aux::DataPtr mOwnObject; // of a shared output
  const aux::LOCK_TYPE mLockType;
  const bool mIsShared;
};
}
