#pragma once

#include "processing/DataSlot.h"
#include "units/Units.h"

#include <map>

namespace lirka::proc
{
/// The slot of an output or a buffer. It holds its data object, whose owner is the connectable.
class OwnedData : public DataSlot
{
public:
  /// The data of a shared output belongs to somebody else.
  OwnedData(unsigned int role, const std::string& name, Connectable* parent, aux::LOCK_TYPE lockType, bool isShared);
  ~OwnedData() override;

  aux::ConstDataPtr getData() const override;
  aux::DataPtr getData() override;
  aux::LOCK_TYPE getLockType() const override { return mLockType; }
  bool isShared() const { return mIsShared; }

  void addOutgoingConnection(DataConnectionPtr connection) { addConnection(connection); }
  void removeOutgoingConnection(DataConnectionPtr connection);

private:
  friend class Connectable;

  void setDataInternal(aux::DataPtr data) override;
  void removeDataInternal(aux::DataPtr data) override;
  void clearInternal() override;
  std::vector<aux::DataPtr> getAllData() const override;

  /// Adds the interval at which the data was recorded, under the path by which the recorder knows it.
  void endRecording(const std::string& path, std::map<std::string, unit::Time>& intervals) const;

  aux::DataPtr mData;
  const aux::LOCK_TYPE mLockType;
  const bool mIsShared;
};
}
