#pragma once

#include "processing/pointers.h"

#include <atomic>
#include <boost/function.hpp>
#include <mutex>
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
  /// Gives the data to the target again, from where another connection has displaced it.
  void renew();
  /// Lets the target judge the data anew before it uses it again. Unlike all else here this may be called while the
  /// data is locked.
  void doubt() const;

private:
  friend class Connectable;
  friend class OwnedData;

  /// Lets the target hold what the source holds now, or nothing once the connection has ended.
  void handOver(const std::string& failure = "");
  /// Lets the target adapt to what it holds by now.
  void revalidate(const std::string& failure = "") const;
  /// An error of the target becomes its fault state, which begins with the given text. It must not reach the source,
  /// which may be computing.
  void callTarget(const std::string& failure, const boost::function<void(ExternalData&, Connectable&)>& call) const;
  static std::string getDataSlotIdentifier(ConstDataSlotPtr slot);

  OwnedDataWeakPtr mSource;
  ExternalDataWeakPtr mTarget;
  std::atomic<bool> mAlreadyDisconnected{false};
  boost::weak_ptr<aux::Data> mHandedOver;
  std::mutex mMutex; // Held while the target's data is exchanged, so that whoever comes last leaves the newest there.
};
}
