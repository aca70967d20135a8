#pragma once

#include "processing/pointers.h"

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
  ~DataConnection();

  /// Throw ConnectionMemberDeletedException for a slot that is gone.
  OwnedDataPtr getSource();
  ConstOwnedDataPtr getSource() const;
  ExternalDataPtr getTarget();
  ConstExternalDataPtr getTarget() const;

  bool connects(ConstConnectablePtr source, ConstConnectablePtr target) const;
  bool equals(ConstOwnedDataPtr source, ConstExternalDataPtr target) const;
  void disconnect();

private:
  static std::string getDataSlotIdentifier(ConstDataSlotPtr slot);

  OwnedDataWeakPtr mSource;
  ExternalDataWeakPtr mTarget;
  bool mAlreadyDisconnected = false;
};
}
