#include "auxiliaries/Recorder.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/xmlFile.h"
#include "devices/RobotManager.h"
#include "processing/DataSlot.h"
#include "processing/exceptions.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/PlotWidget.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/View.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

#include <QScrollBar>
#include <boost/filesystem/operations.hpp>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

namespace
{
lirka::aux::Path dataFileOf(const lirka::aux::Path& path) { return lirka::aux::Path(path.toString() + ".data"); }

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

ConfigurationNode describeAnchors(const Connection& line)
{
  ConfigurationNode anchors;
  for (const ConnectionAnchor* anchor : line.getConnectionAnchorPoints())
  {
    ConfigurationNode node;
    node.put("x", static_cast<int>(anchor->posMiddle().x()));
    node.put("y", static_cast<int>(anchor->posMiddle().y()));
    if (anchors.empty() || anchors.back().second != node)
      anchors.push_back({"", node});
  }
  return anchors;
}

/// By the present names, which may not be those from when the line was drawn.
ConfigurationNode describe(const Connection& line, const DataSlotItem& source, const DataSlotItem& target)
{
  const auto nameOf = [](const ConstDataSlotPtr& slot) { return slot->getParent() + "." + slot->getName(); };
  ConfigurationNode node;
  node.put("source slot", nameOf(source.getSlot()));
  node.put("target slot", nameOf(target.getSlot()));
  if (const std::string group = Scene::groupPathOf(source.getSlot()->getParentPtr()->getGroup()); !group.empty())
    node.put("group", group);
  node.add_child("anchors", describeAnchors(line));
  return node;
}

ConfigurationNode describeLines(const Scene& scene)
{
  ConfigurationNode lines;
  for (QGraphicsItem* item : scene.items())
  {
    const auto* const line = dynamic_cast<const Connection*>(item);
    if (!line || line->getConnectionAnchorPoints().empty())
      continue;
    const auto* const source = dynamic_cast<const DataSlotItem*>(line->getSource());
    const auto* const target = dynamic_cast<const DataSlotItem*>(line->getTarget());
    if (source && target)
      lines.push_back({"", describe(*line, *source, *target)});
  }
  ConfigurationNode node;
  node.put("type", "connections");
  node.add_child("connections", lines);
  return node;
}
}

// Files

void Group::setFileName(const std::string& name) const
{
  mFileName = name;
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  if (!recorder->isRunning())
    recorder->setRecordedProjectName(name);
}

void Group::write() const { writeJson(lirka::aux::Path(mFileName)); }

void Group::writeJson(const lirka::aux::Path& path) const
{
  writeTo(path);
  setFileName(path.toString());
}

void Group::writeTo(const lirka::aux::Path& path) const
{
  ConfigurationNode root;
  mGroup->writeConfiguration(root);
  writeConfiguration(root);
  lirka::aux::writeJsonFile(path, root);
  mGroup->writeDataFile(dataFileOf(path));
}

void Group::writeXML(const lirka::aux::Path& path) const
{
  ConfigurationNode root;
  mGroup->writeConfigurationXML(root);
  lirka::aux::writeXmlFile(path.absolute().toString(false), root);
}

void Group::readJson(const lirka::aux::Path& path)
{
  ConfigurationNode root;
  lirka::aux::readJsonFile(path, root);
  setFileName(path.toString());
  std::vector<std::string> messages;
  const auto read = [&](const std::function<void()>& part) {
    try
    {
      part();
    }
    catch (const ArchitectureLoadingException& error) // The other parts can be read all the same.
    {
      messages.insert(messages.end(), error.getMessages().begin(), error.getMessages().end());
    }
  };
  read([&] { readRobots(root); });
  read([&] { mGroup->readConfiguration(root); });
  read([&] { readConfiguration(root, true); });
  if (boost::filesystem::exists(dataFileOf(path).toString()))
    mGroup->readDataFile(dataFileOf(path));
  if (!messages.empty())
    LIRKA_RAISE(ArchitectureLoadingException(messages));
}

void Group::readRobots(const ConfigurationNode& root)
{
  ConfigurationNode robots = root.get_child("ui generic.robots", {});
  lirka::aux::Singleton<lirka::dev::RobotManager>::getInstance()->readRobotConfigurations(robots);
}

// What users see

void Group::writeConfiguration(ConfigurationNode& node) const
{
  writeScene(node);
  ConfigurationNode generic;
  generic.put("group", mGroup->getName());
  if (mGroup->isRoot())
  {
    writeView(node);
    ConfigurationNode plots;
    writeOpenPlotsTo(plots, false);
    generic.add_child("open plots", plots);
    lirka::aux::Singleton<lirka::dev::RobotManager>::getInstance()->writeRobotConfigurations(generic);
  }
  if (const QColor& color = getBackgroundColor(); color.isValid())
    generic.put("background color",
                QString("%1,%2,%3").arg(color.red()).arg(color.green()).arg(color.blue()).toStdString());
  GraphicsBase::writeConfiguration(generic);
  node.push_back({"ui generic", generic});
}

void Group::writeScene(ConfigurationNode& node) const
{
  ConfigurationNode entries;
  if (mGroup->isRoot())
  {
    for (const StickyNote* note : mpScene->getStickyNotes())
      entries.push_back({"", describe(*note)});
    entries.push_back({"", describeLines(*mpScene)});
  }
  for (const auto& [name, element] : mGroup->getElements())
  {
    if (dynamic_cast<const sources::GroupSource*>(element.get())
        || dynamic_cast<const sinks::GroupSink*>(element.get()))
      continue;
    const Element* const item = mpScene->getGraphicsItemFor(element);
    LIRKA_ASSERT(item != NULL);
    if (const auto* const group = dynamic_cast<const Group*>(item))
    {
      group->writeConfiguration(nodeOfGroup(node, name));
      continue;
    }
    ConfigurationNode entry;
    entry.put("type", dynamic_cast<const Connectable*>(item) ? "step" : "trigger");
    item->writeConfiguration(entry);
    entries.push_back({"", entry});
  }
  if (!entries.empty())
    node.push_back({"ui", entries});
}

/// Where the group's own content stands.
ConfigurationNode& Group::nodeOfGroup(ConfigurationNode& node, const std::string& name)
{
  auto groups = node.find("groups");
  if (groups == node.not_found())
    groups = node.find("networks");
  ConfigurationNode& all = groups == node.not_found() ? node.push_back({"groups", {}})->second : groups->second;
  const auto group = all.find(name); // which may hold blanks, but is no path
  return group == all.not_found() ? all.push_back({name, {}})->second : group->second;
}

void Group::writeView(ConfigurationNode& node) const
{
  const View* const view = mpScene->getParentView();
  if (!view)
    return;
  ConfigurationNode place;
  place.put("ScrollBarX", view->horizontalScrollBar()->value());
  place.put("ScrollBarY", view->verticalScrollBar()->value());
  place.put("SliderPosX", view->horizontalScrollBar()->sliderPosition());
  place.put("SliderPosY", view->verticalScrollBar()->sliderPosition());
  place.put("Zoom", view->getZoomLevel());
  node.push_back({"ui view", place});
}

void Group::writeOpenPlotsTo(ConfigurationNode& node, bool onlyVisible) const
{
  for (const Connectable* item : mpScene->getConnectableItems())
  {
    int number = 0;
    for (const QDockWidget* window : item->getChildWidgets())
    {
      auto* const plots = dynamic_cast<PlotWidget*>(window->widget());
      if (!plots || (onlyVisible && !window->isVisible()))
        continue;
      const std::string label = item->getElement()->getName() + "Widget" + std::to_string(number++);
      plots->writeConfiguration(node.push_back({label, {}})->second);
    }
  }
}
}
