/*
 * Writes the selected elements and notes as JSON text that can be pasted elsewhere. Items are
 * first sorted by the order in which threads drive them; then each element gets a name that is
 * unique within the copy and is described under it. Connections and lines follow only after that,
 * because they refer to elements by these new names and drop out when an end has none. Finally the
 * paths in the whole tree are made absolute.
 */
#include "processing/gui/copySelection.h"

#include "auxiliaries/PathParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/expectSlot.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/missingSteps.h"

#include <boost/property_tree/json_parser.hpp>
#include <sstream>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

namespace
{
/// What is copied from different groups is pasted into one, so places count from the scene's origin.
void putScenePosition(ConfigurationNode& node, const GraphicsBase& item)
{
  node.put("positionX", item.scenePos().x());
  node.put("positionY", item.scenePos().y());
}

ConfigurationNode describeStep(const StepItem& item, const std::string& name)
{
  ConfigurationNode node;
  node.put("type", "step");
  item.writeConfiguration(node);
  // Put after the item has written itself, so that the copy's name and the position in the scene
  // replace what it may have written under the same keys.
  node.put("step", name);
  putScenePosition(node, item);
  return node;
}

ConfigurationNode describeGroup(const Element& item, const std::string& name)
{
  ConfigurationNode node;
  item.getElement()->writeConfiguration(node);
  node.put("name", name);
  item.writeConfiguration(node);
  addMissingSteps(dynamic_cast<proc::Group&>(*item.getElement()), node);
  // Relies on "ui generic" being in the node by now, so it has to stay behind the calls that write
  // the configuration.
  putScenePosition(node.find("ui generic")->second, item);
  return node;
}

/// What the elements are called in the copy, since those from different groups may have the same name.
class CopiedNames
{
public:
  // Two elements called "Gain" become "Gain" and "Gain 2"; if that is taken as well, the next
  // number is tried. Call it once for each element, since a second call would find the first name
  // taken and rename it.
  const std::string& add(const proc::Element& element)
  {
    std::string name = element.getName();
    for (int number = 2; !mTaken.insert(name).second; ++number)
      name = element.getName() + " " + std::to_string(number);
    if (dynamic_cast<const proc::Group*>(&element))
      mGroups.emplace_back(element.getFullPath(), name);
    return mNames[&element] = name;
  }
  /// As "element.slot"; empty when the element is not copied.
  std::string find(const ConstDataSlotPtr& slot) const
  {
    // A null slot searches for a null element, which is never in the map, and so gives the empty
    // result.
    const auto name = mNames.find(slot ? slot->getParentPtr() : nullptr);
    return name == mNames.end() ? "" : name->second + "." + slot->getName();
  }
  /// The same for the path of a slot in a group.
  std::string find(const proc::Group& group, const std::string& path) const
  {
    // The last dot separates the slot from its element, so the path must contain one. With "Gain"
    // copied as "Gain 2", "Gain.out" becomes "Gain 2.out".
    const size_t dot = path.rfind('.');
    const auto name = mNames.find(group.getElement(path.substr(0, dot)).get());
    return name == mNames.end() ? "" : name->second + path.substr(dot);
  }
  /// The path of a copied group, or of one inside it; else empty.
  std::string findGroup(const std::string& path) const
  {
    // The dots added to both sides keep "Arm2" from passing as part of "Arm". With "Arm" copied as
    // "Arm 2", the path "Arm.Hand" becomes "Arm 2.Hand", and "Arm" itself becomes "Arm 2".
    for (const auto& [former, name] : mGroups)
      if ((path + ".").compare(0, former.size() + 1, former + ".") == 0)
        return name + path.substr(former.size());
    return "";
  }
  // Those that directly hold a copied element, each once, however many of its elements are copied.
  std::set<ConstGroupPtr> listGroups() const
  {
    std::set<ConstGroupPtr> groups;
    for (const auto& [element, name] : mNames)
      groups.insert(element->getGroup());
    return groups;
  }

private:
  std::map<const proc::Element*, std::string> mNames;
  std::vector<std::pair<std::string, std::string>> mGroups; // by their former paths
  std::set<std::string> mTaken;
};

ConfigurationNode describeConnectionsAmong(const CopiedNames& elements)
{
  ConfigurationNode connections;
  const auto add = [&](const std::string& source, const std::string& target) {
    // An empty name means that this end stays outside the copy, and a connection needs both.
    if (source.empty() || target.empty())
      return;
    // Entries with an empty key are written as a JSON array.
    ConfigurationNode& entry = connections.push_back({"", {}})->second;
    entry.put("source", source);
    entry.put("target", target);
  };
  for (const ConstGroupPtr& group : elements.listGroups())
  {
    for (const DataConnectionPtr& connection : group->getDataConnections())
      add(elements.find(connection->lockSource()), elements.find(connection->lockTarget()));
    // These lines give their ends as paths within the group, not as slots.
    for (const auto& [source, target] : listFormerLines(*group))
      add(elements.find(*group, source), elements.find(*group, target));
  }
  return connections;
}

/// The drag nodes of lines between the elements and of all lines inside copied groups
ConfigurationNode describeLinesAmong(const CopiedNames& elements, const Scene& scene)
{
  ConfigurationNode node, entries;
  // Both ends must be data slots; the cast to a reference throws for another kind of item.
  const auto findName = [&](const GraphicsBase* end) {
    return elements.find(dynamic_cast<const DataSlotItem&>(*end).getSlot());
  };
  for (const Connection* line : listLines(scene))
    if (ConfigurationNode entry = describe(*line); !entry.empty())
    {
      entry.put("source slot", findName(line->getSource()));
      entry.put("target slot", findName(line->getTarget()));
      // The ends may come from different groups but are pasted into one, so the former group would
      // no longer fit.
      entry.erase("group");
      if (!entry.get<std::string>("source slot").empty() && !entry.get<std::string>("target slot").empty())
        entries.push_back({"", entry});
    }
  // Needs a name of its own: a temporary would be destroyed before the loop runs over its child.
  const ConfigurationNode all = describeLines(scene);
  // Adds the lines inside copied groups, with the group's path rewritten to its name in the copy.
  for (const auto& [key, entry] : all.get_child("connections"))
    if (const std::string group = elements.findGroup(entry.get("group", "")); !group.empty())
      entries.push_back({"", entry})->second.put("group", group);
  node.put("type", "connections");
  node.add_child("connections", entries);
  return node;
}

/// As their threads drive them, so that copies compute in the same order and come to the same results.
QList<QGraphicsItem*> listInOrder(const Scene& scene)
{
  std::map<const proc::Element*, size_t> places;
  // A listener of several threads keeps its first place, because emplace leaves existing entries
  // alone.
  for (const LoopedTriggerPtr& thread : scene.getRootGroup()->getGroup()->listLoopedTriggers(true))
    for (const TriggerablePtr& listener : thread->getListeners())
      places.emplace(dynamic_cast<const proc::Element*>(listener.get()), places.size());
  const auto placeOf = [&](const QGraphicsItem* item) {
    const auto* const element = dynamic_cast<const Element*>(item);
    const auto place = places.find(element ? element->getElement().get() : nullptr);
    // Elements that no thread drives get a place behind all others and are sorted by name among
    // themselves.
    return std::pair(place == places.end() ? places.size() : place->second,
                     element ? element->getElement()->getName() : ""); // the order in groups
  };
  QList<QGraphicsItem*> items = scene.getSelectedParents();
  std::sort(items.begin(), items.end(),
            [&](const QGraphicsItem* left, const QGraphicsItem* right) { return placeOf(left) < placeOf(right); });
  return items;
}

struct Description
{
  ConfigurationNode steps, groups, order, notes, looks;
};

void add(const Element& element, const std::string& name, Description& copied)
{
  // Steps and groups are kept in separate lists, so only this one preserves their common sequence.
  copied.order.push_back({"", ConfigurationNode(name)});
  if (const auto* const step = dynamic_cast<const StepItem*>(&element))
  {
    ConfigurationNode& node = copied.steps.push_back({getElementTypeId(element.getElement()), {}})->second;
    step->getStep()->writeConfiguration(node);
    // Has to follow writeConfiguration, so that the name in the copy prevails over the element's
    // own.
    node.put("name", name);
    copied.looks.push_back({"", describeStep(*step, name)});
  }
  else if (boost::dynamic_pointer_cast<const proc::Group>(element.getElement()))
    copied.groups.push_back({name, describeGroup(element, name)});
}
}

std::string copySelection(const Scene& scene)
{
  if (scene.selectedItems().isEmpty())
    return "";
  // Both objects last until the function returns and so span all configurations written below.
  const lirka::aux::Configurable::CopyingScope copying;
  const lirka::aux::WritingForOthers writing;
  CopiedNames elements;
  Description copied;
  for (const QGraphicsItem* item : listInOrder(scene))
    if (const auto* const note = dynamic_cast<const StickyNote*>(item))
      copied.notes.push_back({"", describe(*note)});
    else if (const auto* const element = dynamic_cast<const Element*>(item); element && element->canDuplicate())
      add(*element, elements.add(*element->getElement()), copied);
  if (copied.steps.empty() && copied.groups.empty() && copied.notes.empty()) // as for a line or a thread alone
    return "";
  ConfigurationNode root;
  root.put("meta.format", "1");
  root.add_child("steps", copied.steps);
  root.add_child("groups", copied.groups);
  root.add_child("order", copied.order);
  ConfigurationNode& ui = root.add_child("ui", copied.notes);
  ui.insert(ui.end(), copied.looks.begin(), copied.looks.end());
  // Needs the names of all copied elements, so it cannot move into the loop above.
  ui.push_back({"", describeLinesAmong(elements, scene)});
  root.add_child("connections", describeConnectionsAmong(elements));
  // Runs once everything is in the tree, so that it reaches steps, groups and notes alike. Paths
  // relative to this architecture's directory would point elsewhere when pasted into one stored in
  // another.
  lirka::aux::makePathsAbsolute(root, lirka::aux::getCurrentArchitectureDirectory());
  std::ostringstream text;
  write_json(text, root);
  return text.str();
}
}
