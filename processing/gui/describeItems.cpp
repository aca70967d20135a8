#include "processing/gui/describeItems.h"

#include "auxiliaries/partOf.h"
#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/StickyNote.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

ConfigurationNode describe(const StickyNote& note)
{
  ConfigurationNode node;
  node.put("type", "stickyNote");
  node.put("width", static_cast<int>(note.width()));
  node.put("height", static_cast<int>(note.height()));
  node.put("x", static_cast<int>(note.scenePos().x()));
  node.put("y", static_cast<int>(note.scenePos().y()));
  node.put("text", note.getText());
  node.put("font size", note.getFontSize());
  node.put("color red", note.getColor().red());
  node.put("color green", note.getColor().green());
  node.put("color blue", note.getColor().blue());
  return node;
}

namespace
{
ConfigurationNode describeAnchors(const Connection& line, Digits digits)
{
  const auto shorten = [&](double value) { return digits == Digits::WHOLE ? static_cast<int>(value) : value; };
  ConfigurationNode anchors;
  for (const ConnectionAnchor* anchor : line.getConnectionAnchorPoints())
  {
    ConfigurationNode node;
    node.put("x", shorten(anchor->posMiddle().x()));
    node.put("y", shorten(anchor->posMiddle().y()));
    if (anchors.empty() || anchors.back().second != node)
      anchors.push_back({"", node});
  }
  return anchors;
}

/// By the present names, which may not be those from when the line was drawn
ConfigurationNode describeEnds(const DataSlot& source, const DataSlot& target)
{
  ConfigurationNode node;
  node.put("source slot", source.getParent() + "." + source.getName());
  node.put("target slot", target.getParent() + "." + target.getName());
  if (const std::string group = Scene::groupPathOf(source.getParentPtr()->getGroup()); !group.empty())
    node.put("group", group);
  return node;
}

/// The scene's own order changes with each line that is drawn anew, as by undoing.
using Ends = std::tuple<std::string, std::string, std::string>;

Ends endsOf(const ConfigurationNode& line)
{
  return {line.get("group", ""), line.get("source slot", ""), line.get("target slot", "")};
}

using Lines = std::vector<Connection*>;

void addLinesFrom(QGraphicsItem* item, Lines& lines)
{
  if (auto* const source = dynamic_cast<DataSlotItem*>(item))
    std::copy_if(source->getConnections().begin(), source->getConnections().end(), std::back_inserter(lines),
                 [&](const Connection* line) { return line->getSource() == source; });
}
}

Lines listLines(const Scene& scene)
{
  Lines lines;
  for (const Connectable* item : scene.getConnectableItems())
    for (QGraphicsItem* child : item->childItems())
      addLinesFrom(child, lines);
  const Group& root = *scene.getRootGroup(); // whose connectors lie in no item
  for (const auto& connector : root.getGroup()->findAll<sources::GroupSource>())
    addLinesFrom(root.getSourceConnectorItem(connector->getOutputSlot("output")), lines);
  return lines;
}

namespace
{
ConfigurationNode describeAll(const Lines& lines, Digits digits)
{
  ConfigurationNode node, entries;
  for (const Connection* line : lines)
    if (const ConfigurationNode entry = describe(*line, digits); !entry.empty())
      entries.push_back({"", entry});
  entries.sort([](const auto& left, const auto& right) { return endsOf(left.second) < endsOf(right.second); });
  node.put("type", "connections");
  node.add_child("connections", entries);
  return node;
}
}

ConfigurationNode describeEnds(const Connection& line)
{
  const auto* const source = dynamic_cast<const DataSlotItem*>(line.getSource());
  const auto* const target = dynamic_cast<const DataSlotItem*>(line.getTarget());
  const bool isBetweenSlots = source && target && line.isSourceTargetSlotNameValid();
  return isBetweenSlots ? describeEnds(*source->getSlot(), *target->getSlot()) : ConfigurationNode();
}

Connection* findLine(const Scene& scene, const ConfigurationNode& ends)
{
  return scene.findLine(ends.get("group", ""), ends.get<std::string>("source slot"),
                        ends.get<std::string>("target slot"));
}

ConfigurationNode describe(const Connection& line, Digits digits)
{
  const bool isActivated = line.isActivated() || digits == Digits::WHOLE; // which files do not keep
  if (line.getConnectionAnchorPoints().empty() && isActivated) // as most lines, of which there may be thousands
    return {};
  ConfigurationNode node = describeEnds(line);
  if (node.empty())
    return node;
  node.add_child("anchors", describeAnchors(line, digits));
  if (!isActivated)
    node.put("activated", false);
  return node;
}

ConfigurationNode describeLines(const Scene& scene, Digits digits) { return describeAll(listLines(scene), digits); }

ConfigurationNode describeLinesOf(const StepItem& step)
{
  std::set<Connection*> lines; // One that leads back to the step belongs to two slots.
  for (QGraphicsItem* child : step.childItems())
    if (auto* const slot = dynamic_cast<DataSlotItem*>(child))
      lines.insert(slot->getConnections().begin(), slot->getConnections().end());
  return describeAll({lines.begin(), lines.end()}, Digits::ALL);
}

StickyNote* restoreNote(Scene& scene, const ConfigurationNode& stored, const QPointF& distance)
{
  const QColor color(stored.get("color red", 255), stored.get("color green", 255), stored.get("color blue", 110));
  const QPointF position = QPointF(stored.get<double>("x"), stored.get<double>("y")) + distance;
  return scene.addStickyNote(position.x(), position.y(), stored.get<double>("width"), stored.get<double>("height"),
                             stored.get<std::string>("text"), stored.get("font size", 10), color);
}

void restoreLines(Scene& scene, const ConfigurationNode& stored)
{
  const bool isSmart = scene.getRootGroup()->getSmartConnection();
  for (const auto& [key, entry] : stored.get_child("connections"))
  {
    Connection* const line = findLine(scene, entry);
    if (!line || !line->getConnectionAnchorPoints().empty()) // Each line serves one entry.
      continue;
    line->setSmartMode(false); // in which it takes no nodes
    for (const auto& [index, anchor] : entry.get_child("anchors"))
      line->addConnectionAnchor(QPointF(anchor.get<double>("x"), anchor.get<double>("y")), true);
    line->setSmartMode(isSmart);
    if (!entry.get("activated", true))
      line->setActivated(false);
  }
}

void restoreLinesInside(Scene& scene, const GroupPtr& group)
{
  for (const auto& [key, entry] : lirka::aux::partOf(group->getLastReadConfiguration(), "ui"))
  {
    if (entry.get("type", "") != "connections")
      continue;
    ConfigurationNode lines = entry;
    for (auto& [index, line] : lines.get_child("connections"))
    {
      const std::string path = line.get("group", ""); // which begins with the name that the group has in its file
      line.put("group", Scene::groupPathOf(group) + path.substr(std::min(path.find('.'), path.size())));
    }
    restoreLines(scene, lines);
  }
}

std::function<void()> keepLines(Scene& scene)
{
  struct Line
  {
    ConstDataSlotPtr source, target;
    ConfigurationNode anchors;
  };
  std::vector<Line> lines;
  const auto slotOf = [](const GraphicsBase* end) { return dynamic_cast<const DataSlotItem*>(end)->getSlot(); };
  for (const Connection* line : listLines(scene))
    if (!describe(*line).empty())
      lines.push_back({slotOf(line->getSource()), slotOf(line->getTarget()), describeAnchors(*line, Digits::ALL)});
  return [&scene, lines] {
    ConfigurationNode all;
    ConfigurationNode& entries = all.add_child("connections", {});
    for (const Line& line : lines)
    {
      if (!line.source->lockParent() || !line.target->lockParent()) // It belonged to a connector that has gone.
        continue;
      ConfigurationNode entry = describeEnds(*line.source, *line.target);
      entry.add_child("anchors", line.anchors);
      entries.push_back({"", entry});
    }
    restoreLines(scene, all);
  };
}

namespace
{
/// What inputs get by lines, and whether these are activated
using Passages = std::map<std::pair<ConstDataSlotPtr, lirka::aux::ConstDataPtr>, bool>;

using SlotPair = std::pair<ConstDataSlotPtr, ConstDataSlotPtr>;

/// Null for the line of a thread
SlotPair slotsOf(const Connection& line)
{
  const auto* const source = dynamic_cast<const DataSlotItem*>(line.getSource());
  const auto* const target = dynamic_cast<const DataSlotItem*>(line.getTarget());
  return source && target ? SlotPair(source->getSlot(), target->getSlot()) : SlotPair();
}

Passages::key_type passageOf(const Connection& line)
{
  const auto [source, target] = slotsOf(line);
  return source ? Passages::key_type(target, source->getData()) : Passages::key_type();
}

/// Inputs behind the border of a group may get the data by a line of their own later.
void addPassagesBehind(const ConstDataSlotPtr& slot, const lirka::aux::ConstDataPtr& data, Passages& passages)
{
  const auto input = boost::dynamic_pointer_cast<const ExternalData>(slot);
  if (const OwnedDataPtr behind = input ? input->getSlotBehind() : nullptr)
    for (const DataConnectionPtr& connection : behind->copyOfDataConnections())
    {
      passages.emplace(Passages::key_type(connection->getTarget(), data), false);
      addPassagesBehind(connection->getTarget(), data, passages);
    }
}

/// A line as users see it, whichever connectors it leads through
struct Way
{
  Ends ends;
  Passages passages;
  std::vector<QPointF> nodes;            // in the scene
  std::set<ConstDataSlotPtr> connectors; // by which the line enters its group, or leaves it
};

Way wayOf(const Connection& line)
{
  Way way{endsOf(describeEnds(line)), {}, {}, {}};
  if (const auto [input, data] = passageOf(line); data)
  {
    way.passages.emplace(Passages::key_type(input, data), true);
    addPassagesBehind(input, data, way.passages);
  }
  for (const ConnectionAnchor* node : line.getConnectionAnchorPoints())
    way.nodes.push_back(line.getSource()->scenePos() + node->posMiddle());
  for (GraphicsBase* end : {line.getSource(), line.getTarget()})
    if (auto* const slot = dynamic_cast<DataSlotItem*>(end); slot && !slot->getOwner())
      way.connectors.insert(slot->getSlot());
  return way;
}

bool haveCommonPassage(const Way& left, const Way& right)
{
  return std::get<0>(left.ends) == std::get<0>(right.ends) // the group
         && std::any_of(left.passages.begin(), left.passages.end(),
                        [&](const auto& passage) { return right.passages.count(passage.first) > 0; });
}

/// To where an element has gone. By way of the former nodes, the line would go back and forth in the group.
bool leadsOut(const Way& line, const Way& former)
{
  return !std::includes(former.connectors.begin(), former.connectors.end(), line.connectors.begin(),
                        line.connectors.end());
}

ConfigurationNode describeNodes(const Connection& line, const std::vector<QPointF>& scenePlaces)
{
  ConfigurationNode entry = describeEnds(line), nodes;
  for (const QPointF& place : scenePlaces)
  {
    ConfigurationNode node;
    node.put("x", place.x() - line.getSource()->scenePos().x());
    node.put("y", place.y() - line.getSource()->scenePos().y());
    nodes.push_back({"", node});
  }
  entry.add_child("anchors", nodes);
  return entry;
}

std::set<Ends> listEnds(const Lines& lines)
{
  std::set<Ends> ends;
  for (const Connection* line : lines)
    ends.insert(endsOf(describeEnds(*line)));
  return ends;
}

void addNodesOfFormer(const Connection& line, const std::vector<Way>& formerWays, ConfigurationNode& entries)
{
  const Way present = wayOf(line);
  for (const Way& way : formerWays)
    if (haveCommonPassage(way, present) && !leadsOut(present, way))
      entries.push_back({"", describeNodes(line, way.nodes)});
}
}

std::function<void()> keepNodes(Scene& scene)
{
  const Lines lines = listLines(scene);
  std::vector<Way> ways;
  for (const Connection* line : lines)
    if (!line->getConnectionAnchorPoints().empty())
      ways.push_back(wayOf(*line));
  if (ways.empty())
    return [] {};
  return [&scene, ways, former = listEnds(lines)]() mutable {
    const Lines present = listLines(scene);
    const std::set<Ends> ends = listEnds(present);
    // Lines that are still there have their nodes, which others must not get as well.
    ways.erase(std::remove_if(ways.begin(), ways.end(), [&](const Way& way) { return ends.count(way.ends) > 0; }),
               ways.end());
    ConfigurationNode entries;
    for (const Connection* line : present)
      if (former.count(endsOf(describeEnds(*line))) == 0)
        addNodesOfFormer(*line, ways, entries);
    ConfigurationNode all;
    all.add_child("connections", entries);
    restoreLines(scene, all);
  };
}

std::function<void()> keepDeactivated(const Scene& scene, bool leadsLinesElsewhere)
{
  const Lines lines = listLines(scene);
  if (std::all_of(lines.begin(), lines.end(), [](const Connection* line) { return line->isActivated(); }))
    return [] {};
  std::map<SlotPair, bool> present;
  Passages passages;
  for (const Connection* line : lines)
  {
    present.emplace(slotsOf(*line), line->isActivated());
    if (const auto passage = passageOf(*line); passage.second)
      passages.emplace(passage, line->isActivated());
  }
  for (const Connection* line : lines)
    if (const auto [input, data] = passageOf(*line); leadsLinesElsewhere && data && !line->isActivated())
      addPassagesBehind(input, data, passages);
  return [&scene, present, passages] {
    Lines added;
    for (Connection* line : listLines(scene))
      if (const auto former = present.find(slotsOf(*line)); former != present.end())
        line->setActivated(former->second);
      else
        added.push_back(line);
    for (Connection* line : added) // Behind those that are deactivated first, nothing passes any more.
      if (const auto passage = passages.find(passageOf(*line)); passage != passages.end())
        line->setActivated(passage->second);
  };
}
}
