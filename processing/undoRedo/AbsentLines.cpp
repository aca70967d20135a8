/*
 * Remembers connections that a change removes and puts them back later. A list taken by
 * listLinesOf() before the change lets addMissing() find out afterwards which of them went, and
 * restore() connects those again at their former places. Living objects register themselves in a
 * shared list, from which listAll() gathers what is absent at the moment.
 */
#include "processing/undoRedo/AbsentLines.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/computeTogether.h"

#include <algorithm>

namespace lirka::proc::undoRedo
{
namespace
{
// Raw pointers suffice, since the constructor and destructor keep this in step and the class
// cannot be copied.
std::vector<const AbsentLines*> living;
int cuts = 0; // under way

bool isJoinable(const AbsentLines::Line& line)
{
  return line.source->getGroup() && line.target->getGroup() && line.source->hasSlot(DataRole::OUTPUT, line.output)
         && line.target->hasSlot(DataRole::INPUT, line.input);
}
}

AbsentLines::AbsentLines() { living.push_back(this); }
AbsentLines::~AbsentLines() { living.erase(std::find(living.begin(), living.end(), this)); }

DataConnectionPtr AbsentLines::Line::find() const
{
  if (const GroupPtr group = source->getGroup())
    for (const DataConnectionPtr& connection : group->getDataConnections())
      if (connection->connects(source, target) && connection->getSource()->getName() == output
          && connection->getTarget()->getName() == input)
        return connection;
  return nullptr;
}

void AbsentLines::cut(const std::function<void()>& change)
{
  // A count instead of a flag lets an inner cut end while the outer one is still under way. The
  // scope guard lowers it even if the change throws.
  ++cuts;
  const lirka::aux::CallOnScopeExit end([] { --cuts; });
  change();
}

bool AbsentLines::areBeingCut() { return cuts > 0; }

AbsentLines::Lines AbsentLines::listLinesOf(const std::set<ElementPtr>& elements)
{
  std::set<GroupPtr> groups;
  for (const ElementPtr& element : elements)
    if (const GroupPtr group = element->getGroup())
      groups.insert(group);
  Lines lines;
  for (const GroupPtr& group : groups)
  {
    // Counts all connections of the group, not just the listed ones. If only the second and fourth
    // belong to the elements, their places are 1 and 3.
    size_t place = 0;
    for (const DataConnectionPtr& connection : group->getDataConnections())
    {
      const auto source = connection->getSource()->lockParent(), target = connection->getTarget()->lockParent();
      if (elements.count(source) || elements.count(target))
        lines.push_back(
          {source, target, connection->getSource()->getName(), connection->getTarget()->getName(), place});
      ++place;
    }
  }
  return lines;
}

// If A and then B leave A, B, C, both go from place 0. Putting back B and then A, each at 0, gives
// A, B, C again.
void AbsentLines::addMissing(const Lines& former)
{
  // Each has its place among those that were left, so the last to go come back first.
  std::copy_if(former.begin(), former.end(), std::inserter(mLines, mLines.begin()),
               [](const Line& line) { return !line.find(); });
}

void AbsentLines::restore()
{
  // Emptied first, so that listAll() no longer reports these lines while they are being connected.
  // Those that cannot be joined are dropped for good.
  const Lines lines = std::exchange(mLines, {});
  computeAfter([&] {
    for (const Line& line : lines)
      if (isJoinable(line) && !line.find())
      {
        Group::connectAcrossGroups(line.source->getOutputSlot(line.output), line.target->getInputSlot(line.input));
        // Looked up again, because there is a connection to move only if connecting succeeded.
        if (const DataConnectionPtr connection = line.find())
          line.source->getGroup()->moveConnection(connection, line.place);
      }
  });
}

AbsentLines::Lines AbsentLines::listAll()
{
  Lines all;
  for (const AbsentLines* lines : living)
    std::copy_if(lines->mLines.begin(), lines->mLines.end(), std::back_inserter(all), [](const Line& line) {
      // Without the first test, two ends that are both in no group would count as lying in the
      // same one.
      return line.source->getGroup() && line.source->getGroup() == line.target->getGroup();
    });
  return all;
}
}
