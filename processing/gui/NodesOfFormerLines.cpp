#include "processing/gui/NodesOfFormerLines.h"

#include "processing/expectSlot.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

namespace
{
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

void NodesOfFormerLines::keep(const ConfigurationNode& line)
{
  if (!line.empty() && isKept(line))
    mLines.push_back(line);
}

void NodesOfFormerLines::giveTo(const Connection& line)
{
  if (mLines.empty())
    return;
  const ConfigurationNode ends = describeEnds(line);
  const auto end = std::stable_partition(mLines.begin(), mLines.end(),
                                         [&](const ConfigurationNode& other) { return !haveSameEnds(ends, other); });
  ConfigurationNode nodes, lines;
  for (auto found = end; found != mLines.end(); ++found)
    nodes.push_back({"", *found});
  mLines.erase(end, mLines.end());
  lines.add_child("connections", nodes);
  restoreLines(mScene, lines);
}

std::vector<ConfigurationNode> NodesOfFormerLines::list() const
{
  std::vector<ConfigurationNode> kept;
  for (ConfigurationNode line : mLines)
    if (isKept(line) && !line.get_child("anchors").empty())
    {
      line.erase("activated");
      kept.push_back(line);
    }
  return kept;
}
}
