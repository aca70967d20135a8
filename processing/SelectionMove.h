#pragma once

#include "processing/pointers.h"

#include <list>
#include <set>
#include <vector>

namespace lirka::proc
{
/// Moves elements of one group into another, so that everybody goes on getting the same data.
///
/// Connections among the elements go with them, uncut. All others are cut at the elements and, after the move, led anew
/// from the slot at their other end. Where that slot belongs to a connector that the elements have passed, they are led
/// from what the connector was connected to beyond its border. Until then it keeps those connections, so that nobody
/// takes it for a free one.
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

  void keepOrCut(const DataSlotPtr& movedSlot);
  void cut(const DataConnectionPtr& connection);
  void moveElements();
  void leadAnew(const Cut& cut);
  void link(const DataSlotPtr& output, const DataSlotPtr& input);
  /// The slot itself, or what it was connected to beyond the borders that the elements have passed. Connections up to
  /// there that nobody else needs are cut.
  std::vector<DataSlotPtr> findEnds(const DataSlotPtr& slot);
  /// The slot beyond the border for that of a connector which the elements have passed; null for all others.
  DataSlotPtr findBeyond(const DataSlotPtr& slot) const;

  const GroupPtr mFrom;
  const GroupPtr mTo;
  const std::list<ElementPtr> mElements;
  std::set<const Connectable*> mMoved;
  std::vector<DataConnectionPtr> mKept;
  std::vector<Cut> mCuts;
  std::multiset<DataSlotPtr> mWaiting; // the other slots of those cuts that are not led anew yet
  std::set<ExternalDataPtr> mChangedInputs;
};
}
