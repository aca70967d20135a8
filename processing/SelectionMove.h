#pragma once

#include "processing/pointers.h"

#include <list>
#include <map>
#include <set>
#include <vector>

namespace lirka::proc
{
/// Moves elements of one group into another, so that everybody goes on getting the same data.
///
/// Connections among the elements go with them, uncut. All others are cut at the elements and, after the move, led anew
/// from the slot at their other end. Where that slot belongs to a connector that the elements have passed, they are led
/// from what the connector was connected to beyond its border. Until then it keeps those connections, so that nobody
/// takes it for a free one. Inputs that collect data get it in the same order as before.
///
/// Threads that users have given to elements go on driving them, as long as these lie in the thread's group or inside
/// it.
class SelectionMove
{
public:
  /// The elements lie directly in the first group, and their names are free in the second.
  SelectionMove(const GroupPtr& from, const GroupPtr& to, const std::list<ElementPtr>& elements);
  void run();

private:
  struct Cut
  {
    DataSlotPtr moved;
    DataSlotPtr other; // at the other end
  };
  using DataConnections = std::vector<DataConnectionPtr>;
  struct Drive
  {
    TriggerPtr thread;
    TriggerablePtr listener;
    size_t place;
  };

  /// Removes all connections of the elements from their group's list. Returns those among them.
  DataConnections unlistConnections();
  /// Those of the elements, and of all inside them.
  static void noteDrives(const ElementPtr& element, std::vector<Drive>& drives);
  static void restoreDrives(const std::vector<Drive>& drives);
  void cut(const DataConnectionPtr& connection);
  void moveElements(const DataConnections& kept);
  void leadAnew(const Cut& cut);
  void link(const DataSlotPtr& output, const DataSlotPtr& input);
  /// The slot itself, or what it was connected to beyond the borders that the elements have passed. Connections up to
  /// there that nobody else needs are cut.
  std::vector<DataSlotPtr> findEnds(const DataSlotPtr& slot);
  /// The slot beyond the border for that of a connector which the elements have passed; null for all others.
  DataSlotPtr findBeyond(const DataSlotPtr& slot) const;
  /// Called before each change of an input's connections.
  void noteChange(const ExternalDataPtr& input);
  /// Notes what an input holds, and all behind it that get the same by connectors, unless that is known already.
  void rememberOrder(const ExternalDataPtr& input);
  void restoreOrder(const ExternalDataPtr& input) const;

  const GroupPtr mFrom;
  const GroupPtr mTo;
  const std::list<ElementPtr> mElements;
  std::set<const Connectable*> mMoved;
  std::vector<Cut> mCuts;
  std::multiset<DataSlotPtr> mWaiting; // the other slots of those cuts that are not led anew yet
  std::set<ExternalDataPtr> mChangedInputs;
  std::map<ExternalDataPtr, std::map<aux::DataPtr, size_t>> mPlaces; // of the data at inputs
};
}
