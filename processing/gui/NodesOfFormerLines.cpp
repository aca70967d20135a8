/*
 * Stores descriptions of lines as property trees until a line with the same group, source slot and
 * target slot turns up. keep() takes them in, giveTo() restores them on the new line and forgets
 * them, and list() returns those still wanted, without the keys that only serve here.
 */
#include "processing/gui/NodesOfFormerLines.h"

#include "processing/expectSlot.h"
#include "processing/gui/Connection.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"
#include "processing/undoRedo/AbsentLines.h"

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

namespace
{
/// Slots move up when those above them go first, and nodes are placed from their source.
const char* const SOURCE_HEIGHT = "source height";

// A missing key reads as empty, so two lines that both lack it agree.
bool haveSameEnds(const ConfigurationNode& left, const ConfigurationNode& right)
{
  const auto agreeOn = [&](const char* key) { return left.get(key, "") == right.get(key, ""); };
  return agreeOn("group") && agreeOn("source slot") && agreeOn("target slot");
}
}

bool NodesOfFormerLines::isKept(const ConfigurationNode& line) const
{
  const Group* const item = mScene.getGroupItemAt(line.get("group", ""));
  return item && isKeptForLater(*item->getGroup(), line.get("source slot", ""), line.get("target slot", ""));
}

void NodesOfFormerLines::keep(const Connection& line)
{
  ConfigurationNode description = describe(line, Digits::ALL);
  // An empty description has to stay empty, since the other keep() rejects it by that.
  if (!description.empty())
    description.put(SOURCE_HEIGHT, line.getSource()->y());
  keep(description);
}

void NodesOfFormerLines::keep(const ConfigurationNode& line)
{
  if (!line.empty() && (undoRedo::AbsentLines::areBeingCut() || isKept(line)))
    mLines.push_back(line);
}

void NodesOfFormerLines::giveTo(const Connection& line)
{
  if (mLines.empty())
    return;
  const ConfigurationNode ends = describeEnds(line);
  // Moves the matches to the end and keeps the order within both parts.
  const auto end = std::stable_partition(mLines.begin(), mLines.end(),
                                         [&](const ConfigurationNode& other) { return !haveSameEnds(ends, other); });
  ConfigurationNode nodes, lines;
  for (auto found = end; found != mLines.end(); ++found)
  {
    // If the source was at 100 and is now at 80, the rise is -20 and a node at 50 goes to 70, so
    // it stays at 150 in the scene. Without a stored height, the rise is 0.
    const double rise = line.getSource()->y() - found->get(SOURCE_HEIGHT, line.getSource()->y());
    for (auto& [index, node] : found->get_child("anchors"))
      node.put("y", node.get<double>("y") - rise);
    nodes.push_back({"", *found});
  }
  mLines.erase(end, mLines.end());
  lines.add_child("connections", nodes);
  restoreLines(mScene, lines);
}

std::vector<ConfigurationNode> NodesOfFormerLines::list() const
{
  std::vector<ConfigurationNode> kept;
  // Copied, since giveTo() still needs the keys erased here.
  for (ConfigurationNode line : mLines)
    if (isKept(line) && !line.get_child("anchors").empty())
    {
      line.erase("activated");
      line.erase(SOURCE_HEIGHT);
      kept.push_back(line);
    }
  return kept;
}
}
