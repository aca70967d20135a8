/*
 * Writes a group with its looks to an architecture file and reads it back, with the stored data in
 * a second file beside it. Writing fills one tree: the model first, then the looks, in which
 * nested groups add their part to their own nodes. Reading runs a list of parts in a fixed order,
 * collects their errors and throws them together at the end. The file name is shared state:
 * relative paths of dashboards and the name of recordings depend on it.
 */
#include "auxiliaries/Log.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/xmlFile.h"
#include "devices/RobotManager.h"
#include "processing/architectureFile.h"
#include "processing/exceptions.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/kinematicChainWindows.h"
#include "processing/gui/missingSteps.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

#include <QScrollBar>
#include <boost/filesystem/operations.hpp>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

namespace
{
// The ending is appended, not exchanged: "plant.json" leads to "plant.json.data".
lirka::aux::Path dataFileOf(const lirka::aux::Path& path) { return lirka::aux::Path(path.toString() + ".data"); }
}

// Files

void Group::setFileName(const std::string& name) const
{
  mFileName = name;
  nameRecordings();
}

void Group::nameRecordings() const
{
  // A recording that is already running keeps the name it began with, and an empty file name never
  // replaces one.
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  if (!mFileName.empty() && !recorder->isRunning())
    recorder->setRecordedProjectName(mFileName);
}

void Group::write() const { writeJson(lirka::aux::Path(mFileName)); }

void Group::writeJson(const lirka::aux::Path& path) const
{
  // The new paths must be in place before the description is made, because writeConfiguration()
  // takes them from this member. If writing fails, the old ones return, as the file name stays the
  // old one too.
  const auto former = std::exchange(mArchitectureWidgets, widgetsSeenFrom(path));
  try
  {
    writeFiles(path, describeArchitecture(), mGroup);
  }
  catch (...)
  {
    mArchitectureWidgets = former;
    throw;
  }
  // This comes last, since widgetsSeenFrom() needs the folder of the former file.
  setFileName(path.toString());
}

/// Relative paths of dashboards start at the architecture's file, wherever that is written.
Group::ArchitectureWidgets Group::widgetsSeenFrom(const lirka::aux::Path& architecture) const
{
  const auto folderOf = [](const std::string& file) { return QFileInfo(QString::fromStdString(file)).absoluteDir(); };
  // If a file moves from /a to /b, the dashboard "w/d.ui" becomes "../a/w/d.ui". Absolute paths,
  // and those that lead to no existing file, stay as they are. An architecture without a file name
  // counts from the current directory.
  const QDir from = mFileName.empty() ? QDir::current() : folderOf(mFileName), to = folderOf(architecture.toString());
  ArchitectureWidgets widgets = mArchitectureWidgets;
  for (auto& [name, path] : widgets)
    if (const QString file = from.filePath(QString::fromStdString(path.toString()));
        from != to && path.isRelative() && QFileInfo::exists(file))
      path = to.relativeFilePath(file).toStdString();
  return widgets;
}

ConfigurationNode Group::describeArchitecture() const
{
  ConfigurationNode root;
  // The model goes first, since nodeOfGroup() then finds the nodes of nested groups in this tree
  // and adds their looks there.
  mGroup->writeConfiguration(root);
  writeConfiguration(root);
  addMissingSteps(*mGroup, root);
  return root;
}

void Group::writeFiles(const lirka::aux::Path& path, const ConfigurationNode& architecture, const ConstGroupPtr& group)
{
  lirka::aux::writeJsonFile(path, architecture);
  group->writeDataFile(dataFileOf(path));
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
  readArchitecture(path, root);
}

void Group::readArchitecture(const lirka::aux::Path& path, const ConfigurationNode& content)
{
  // The order matters: the model has to be read before its looks and its stored data can be
  // applied to it, and the loss is judged when all else is done. A part that fails does not keep
  // the later ones from running.
  readParts(path, {[&] { readRobots(content); }, [&] { mGroup->readConfiguration(content); },
                   [&] { keepMissingSteps(*mGroup); }, [&] { readConfiguration(content); },
                   [&] { readStoredData(path); }, [&] { tellOfLostData(path, content); }});
}

void Group::importArchitecture(const lirka::aux::Path& path, const ConfigurationNode& content)
{
  // No looks are read from this content, so arrange() runs in the place where readArchitecture()
  // reads them.
  readParts(path, {[&] { mGroup->readConfigurationXML(content); }, [&] { keepMissingSteps(*mGroup); },
                   [&] { arrange(); }, [&] { readStoredData(path); }});
}

void Group::readStoredData(const lirka::aux::Path& path) const
{
  // A missing data file is no error; the group then simply gets no stored data.
  if (!boost::filesystem::exists(dataFileOf(path).toString()))
    return;
  ConfigurationNode data;
  lirka::aux::readJsonFile(dataFileOf(path), data);
  keepDataOfMissingSteps(*mGroup, data);
  mGroup->readData(data);
  mGroup->beginAfterReading();
}

void Group::tellOfLostData(const lirka::aux::Path& path, const ConfigurationNode& content) const
{
  if (const std::string loss = describeLostData(*mGroup, content, dataFileOf(path)); !loss.empty())
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(loss, "lirka::proc::gui::Group::tellOfLostData()");
}

void Group::readParts(const lirka::aux::Path& path, const std::vector<std::function<void()>>& parts)
{
  // The name is set before anything is read and remains even if some parts fail.
  setFileName(path.toString());
  std::vector<std::string> messages;
  for (const std::function<void()>& read : parts)
    try
    {
      read();
    }
    catch (const ArchitectureLoadingException& error) // The other parts can be read all the same.
    {
      // This exception may bring several messages, any other just one. The caller gets them all in
      // a single exception after the last part.
      messages.insert(messages.end(), error.getMessages().begin(), error.getMessages().end());
    }
    catch (const std::exception& error)
    {
      messages.emplace_back(error.what());
    }
  if (!messages.empty())
    LIRKA_RAISE(ArchitectureLoadingException(messages));
}

void Group::readRobots(const ConfigurationNode& root)
{
  const lirka::aux::LossWhileReading ofOtherFiles; // which describe the robots
  // Without such an entry, the robot manager is given an empty node.
  ConfigurationNode robots = root.get_child("ui generic.robots", {});
  lirka::dev::robotManager()->readRobotConfigurations(robots);
}

// What users see

void Group::writeConfiguration(ConfigurationNode& node) const
{
  writeScene(node);
  ConfigurationNode generic;
  generic.put("group", mGroup->getName());
  // What concerns the whole window, such as the view, plots and robots, is written once, by the
  // root.
  if (mGroup->isRoot())
  {
    writeView(node);
    ConfigurationNode plots;
    writeOpenPlotsTo(plots, false);
    // The entries of mLostPlots go back into the file, so that saving does not drop them.
    plots.insert(plots.end(), mLostPlots.begin(), mLostPlots.end());
    followRenamedRobots(plots);
    generic.add_child("open plots", plots);
    // The renaming works on the node inside the new tree, so mPlotGroupsNode itself stays
    // unchanged.
    for (auto& [name, windows] : generic.add_child("plot groups", mPlotGroupsNode))
      followRenamedRobots(windows);
    lirka::dev::robotManager()->writeRobotConfigurations(generic);
  }
  ConfigurationNode& widgets = generic.add_child("architecture widgets", {});
  for (const auto& [name, file] : mArchitectureWidgets)
    widgets.push_back({name, ConfigurationNode(file.toString(true))});
  // A group without a valid colour gets no entry. Otherwise the parts stand in decimal, as in
  // "255,0,16".
  if (const QColor& color = getBackgroundColor(); color.isValid())
    generic.put("background color",
                QString("%1,%2,%3").arg(color.red()).arg(color.green()).arg(color.blue()).toStdString());
  if (getDisplayMode() == DisplayMode::HIDE_IN_CONNECTIONS)
    generic.put("display style", DisplayMode::type().get(getDisplayMode()).name());
  GraphicsBase::writeConfiguration(generic);
  node.push_back({"ui generic", generic});
}

void Group::writeScene(ConfigurationNode& node) const
{
  ConfigurationNode entries;
  // The root writes notes and lines for the whole scene, while nested groups write just their
  // elements.
  if (mGroup->isRoot())
  {
    for (const StickyNote* note : mpScene->getStickyNotes())
      entries.push_back({"", describe(*note)});
    ConfigurationNode lines = describeLines(*mpScene);
    // Nodes kept from removed lines are written too, beside those of the lines that exist.
    for (const ConfigurationNode& line : mpScene->getNodesOfFormerLines().list())
      lines.get_child("connections").push_back({"", line});
    entries.push_back({"", lines});
  }
  for (const auto& [name, element] : mGroup->getElements())
  {
    // These connectors get their places from the group's slots in updateConnectorPositions(), so
    // there is none to store.
    if (dynamic_cast<const sources::GroupSource*>(element.get())
        || dynamic_cast<const sinks::GroupSink*>(element.get()))
      continue;
    const Element* const item = mpScene->getGraphicsItemFor(element);
    if (!item) // Its place is lost, but not the whole file.
      continue;
    if (const auto* const group = dynamic_cast<const Group*>(item))
    {
      // The nested group calls writeScene() in turn, with its own node, which leads down through
      // all levels.
      group->writeConfiguration(nodeOfGroup(node, name));
      continue;
    }
    ConfigurationNode entry;
    entry.put("type", dynamic_cast<const Connectable*>(item) ? "step" : "trigger");
    item->writeConfiguration(entry);
    entries.push_back({"", entry});
  }
  // A nested group without entries gets no "ui" node. The root always has one, as its lines form
  // an entry even when there are none.
  if (!entries.empty())
    node.push_back({"ui", entries});
}

/// Where the group's own content stands.
ConfigurationNode& Group::nodeOfGroup(ConfigurationNode& node, const std::string& name)
{
  // Either key may be in the tree already. Using the one that is there keeps a group's looks
  // together with its model; "groups" is created when both are absent.
  auto groups = node.find("groups");
  if (groups == node.not_found())
    groups = node.find("networks");
  ConfigurationNode& all = groups == node.not_found() ? node.push_back({"groups", {}})->second : groups->second;
  return lirka::aux::retrievePart(all, name);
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
  // Two decimals are kept: 1.2345 becomes qRound(123.45) / 100.0 = 1.23.
  place.put("Zoom", qRound(view->getZoomLevel() * 100) / 100.0); // as it is read
  node.push_back({"ui view", place});
}
}
