#pragma once

#include "processing/pointers.h"

#include <atomic>
#include <boost/function.hpp>
#include <string>

namespace lirka::proc
{
/// One link from an output or buffer to an input. It hands the source's data to the input when it is made and frees
/// the input when it ends. Only groups make connections.
class DataConnection
{
public:
  /// An error of the target becomes its fault state; the connection exists all the same.
  DataConnection(OwnedDataPtr source, ExternalDataPtr target);
  /// The copy frees the input as well when it ends.
  DataConnection(const DataConnection& other);
  DataConnection& operator=(const DataConnection& other);
  ~DataConnection();

  /// Throw ConnectionMemberDeletedException for a slot that is gone.
  OwnedDataPtr getSource();
  ConstOwnedDataPtr getSource() const;
  ExternalDataPtr getTarget();
  ConstExternalDataPtr getTarget() const;
  /// Null when the slot is gone.
  OwnedDataPtr lockSource() const { return mSource.lock(); }
  ExternalDataPtr lockTarget() const { return mTarget.lock(); }

  bool connects(ConstConnectablePtr source, ConstConnectablePtr target) const;
  bool equals(ConstOwnedDataPtr source, ConstExternalDataPtr target) const;
  void disconnect();

private:
  friend class Connectable;

  /// Put data into the input and take it out, which the source's connectable also does when it exchanges its data.
  void handOver(aux::DataPtr data);
  void takeBack(aux::DataPtr data);
  /// Lets the target adapt to a source whose type or size changed.
  void revalidate() const;
  static std::string getDataSlotIdentifier(ConstDataSlotPtr slot);

  OwnedDataWeakPtr mSource;
  ExternalDataWeakPtr mTarget;
  std::atomic<bool> mAlreadyDisconnected{false};
};
}
