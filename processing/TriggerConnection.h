#pragma once

#include "processing/pointers.h"

namespace lirka::proc
{
/// Makes a triggerable a listener of a trigger for as long as it lives. Only groups make connections.
class TriggerConnection
{
public:
  /// An error becomes the target's fault state; the connection exists all the same.
  TriggerConnection(TriggerPtr source, TriggerablePtr target);
  TriggerConnection(const TriggerConnection&) = default;
  TriggerConnection& operator=(const TriggerConnection&) = default;
  ~TriggerConnection();

  bool equals(TriggerPtr source, TriggerablePtr target) const;
  /// Both throw ConnectionMemberDeletedException when the object is gone.
  ConstTriggerPtr getSourceTrigger() const;
  ConstTriggerablePtr getTarget() const;
  /// Null when the object is gone.
  TriggerPtr lockSource() const { return mSource.lock(); }
  TriggerablePtr lockTarget() const { return mTarget.lock(); }

private:
  TriggerWeakPtr mSource;
  TriggerableWeakPtr mTarget;
};
}
