#include "processing/gui/copySelection.h"

#include "auxiliaries/PathParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/gui/Connection.h"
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

ConfigurationNode describeStep(const StepItem& item)
{
  ConfigurationNode node;
  node.put("type", "step");
  item.writeConfiguration(node);
  putScenePosition(node, item);
  return node;
}

ConfigurationNode describeGroup(const Element& item)
{
  ConfigurationNode node;
  item.getElement()->writeConfiguration(node);
  item.writeConfiguration(node);
  addMissingSteps(dynamic_cast<proc::Group&>(*item.getElement()), node);
  putScenePosition(node.find("ui generic")->second, item);
  return node;
}

ConfigurationNode describeConnectionsAmong(const std::set<const proc::Element*>& elements)
{
  std::set<ConstGroupPtr> groups;
  for (const proc::Element* element : elements)
    groups.insert(element->getGroup());
  ConfigurationNode connections;
  for (const ConstGroupPtr& group : groups)
    for (const DataConnectionPtr& connection : group->getDataConnections())
    {
      const ConstDataSlotPtr source = connection->lockSource(), target = connection->lockTarget();
      if (!source || !target || !elements.count(source->getParentPtr()) || !elements.count(target->getParentPtr()))
        continue;
      ConfigurationNode entry;
      entry.put("source", source->getParent() + "." + source->getName());
      entry.put("target", target->getParent() + "." + target->getName());
      connections.push_back({"", entry});
    }
  return connections;
}
}

std::string copySelection(const Scene& scene)
{
  if (scene.selectedItems().isEmpty())
    return "";
  std::set<const proc::Element*> elements;
  std::vector<const Connection*> lines;
  ConfigurationNode root, steps, groups, notes, items;
  for (const QGraphicsItem* item : scene.selectedItems()) // Lines lie in their sources, which may be selected, too.
    if (const auto* const line = dynamic_cast<const Connection*>(item))
      lines.push_back(line);
  for (const QGraphicsItem* item : scene.getSelectedParents())
  {
    if (const auto* const note = dynamic_cast<const StickyNote*>(item))
      notes.push_back({"", describe(*note)});
    const auto* const element = dynamic_cast<const Element*>(item);
    const auto* const step = dynamic_cast<const StepItem*>(item);
    if (!element || !element->canDuplicate())
      continue;
    elements.insert(element->getElement().get());
    if (step)
    {
      step->getStep()->writeConfiguration(steps.push_back({getElementTypeId(element->getElement()), {}})->second);
      items.push_back({"", describeStep(*step)});
    }
    else if (boost::dynamic_pointer_cast<const proc::Group>(element->getElement()))
      groups.push_back({element->getElement()->getName(), describeGroup(*element)});
  }
  root.put("meta.format", "1");
  root.add_child("steps", steps);
  root.add_child("groups", groups);
  notes.insert(notes.end(), items.begin(), items.end());
  notes.push_back({"", describeLines(lines)});
  root.add_child("ui", notes);
  root.add_child("connections", describeConnectionsAmong(elements));
  lirka::aux::makePathsAbsolute(root, lirka::aux::getCurrentArchitectureDirectory());
  std::ostringstream text;
  write_json(text, root);
  return text.str();
}
}
