#pragma once

#include "processing/pointers.h"

#include <vector>

namespace lirka::proc
{
/// The way of data from an output to an input: out of the groups that hold only the output, and into those that hold
/// only the input.
class DataRoute
{
public:
  /// Throws aux::InvalidNameException for slots of different architectures.
  DataRoute(const OwnedDataPtr& source, const ExternalDataPtr& target);

  /// Whether a step would read its own data, and wait for itself, or a group would be fed by itself.
  bool isCircle() const;
  /// Whether an element gets what an output shows, be it through the connectors of groups.
  static bool reaches(const OwnedDataPtr& output, const Connectable& element);
  /// Makes the connections, through free or new connectors. Throws DeadlockException for a circle.
  void connect() const;
  /// The same where the data has come this way before, so that there can be no new loops.
  void reconnect() const;

private:
  /// Returns the output that is left to be connected with the target.
  OwnedDataPtr connectUpToTarget() const;

  OwnedDataPtr mSource;
  ExternalDataPtr mTarget;
  std::vector<GroupPtr> mLeft;    // from the source on outward
  std::vector<GroupPtr> mEntered; // from outside on inward
  GroupPtr mTargetGroup;
};
}
