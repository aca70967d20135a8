/*
 * Describes the windows of a group and its elements as configuration nodes, and opens, shows or
 * hides windows from such nodes. A plot group is a named node in mPlotGroupsNode that holds window
 * entries and a flag for its visibility. Plots get a label before they are written, because
 * toggling later finds an open window by it. In the toggle functions, visible tells the state
 * before the call, so false shows or opens and true hides. Entries whose element is gone wait in
 * mLostPlots, and renamed paths are changed there as well.
 */
#include "auxiliaries/Log.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gui/Viewer.h"
#include "auxiliaries/gui/windowGeometry.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataRole.h"
#include "processing/gui/ArchitectureWidget.h"
#include "processing/gui/Group.h"
#include "processing/gui/PlotWidget.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"
#include "processing/gui/kinematicChainWindows.h"

#include <QCursor>
#include <QGLViewer/manipulatedCameraFrame.h>
#include <QMessageBox>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;
using lirka::aux::gui::Viewer;

namespace
{
const std::string VISIBLE = "visible";

// Carries the width in x and the height in y.
QPoint editorSize() { return lirka::aux::Singleton<Settings>::getInstance()->getIdeSize(); }

// A step called Viewer may have plots labelled "ViewerWidget0"; their entry names a step and is
// therefore not taken for a viewer.
bool isViewerEntry(const std::string& key, const ConfigurationNode& entry)
{
  return key.find("Viewer") != std::string::npos && !entry.count("step"); // as a step may be called, too
}

// A flag that is absent or cannot be read as a bool counts as hidden.
bool isShown(const ConfigurationNode& plotGroup)
{
  const auto visible = plotGroup.find(VISIBLE);
  return visible != plotGroup.not_found() && visible->second.get_value(false);
}

// A value absent on both sides counts as equal, so entries without step and component are told
// apart by their key alone.
bool isSameWindow(const ConfigurationNode::value_type& first, const ConfigurationNode::value_type& second)
{
  const auto hasSame = [&](const char* key) { return first.second.get(key, "") == second.second.get(key, ""); };
  return first.first == second.first && hasSame("step") && hasSame("component");
}

/// Users may have closed the windows one by one, and files open without those of their plot groups.
bool isClosed(const ConfigurationNode& plotGroup, const ConfigurationNode& openWindows)
{
  const auto isOpen = [&](const auto& window) {
    return std::any_of(openWindows.begin(), openWindows.end(),
                       [&](const auto& open) { return isSameWindow(window, open); });
  };
  // The visibility flag is an entry too, so a size of 1 means a group without windows, which does
  // not count as closed. The flag itself matches no open window.
  return plotGroup.size() > 1 && std::none_of(plotGroup.begin(), plotGroup.end(), isOpen);
}

void setShown(ConfigurationNode& plotGroup, bool isVisible)
{
  // Property trees allow a key to occur twice, so a present flag is overwritten and a new one is
  // appended just when there is none.
  const auto visible = plotGroup.find(VISIBLE);
  (visible == plotGroup.not_found() ? plotGroup.push_back({VISIBLE, {}})->second : visible->second)
    .put_value(isVisible);
}

void setShown(QWidget* window, bool isVisible)
{
  window->setVisible(isVisible);
  if (isVisible)
    window->raise();
}
}

// Open windows

std::vector<Viewer*> Group::getViewers() const
{
  std::vector<Viewer*> viewers;
  for (const QDockWidget* window : getChildWidgets())
    if (auto* const viewer = dynamic_cast<Viewer*>(window->widget()))
      viewers.push_back(viewer);
  return viewers;
}

void Group::writeOpenPlotsTo(ConfigurationNode& node, bool onlyVisible) const
{
  for (Viewer* viewer : getViewers())
  {
    ConfigurationNode stored;
    viewer->writeToConfiguration(stored, editorSize()); // gives it a label
    // Asked of the dock window around the viewer. Hidden viewers get no entry whatever onlyVisible
    // says; that choice concerns the other windows.
    if (viewer->parentWidget()->isVisible())
      node.push_back({"Viewer" + viewer->getViewerLabel(), stored});
  }
  writeKinematicChainWindows(*this, node, onlyVisible);
  std::map<std::string, const Connectable*> items; // always in the same order, for users who compare files
  for (const Connectable* item : mpScene->getConnectableItems())
    if (!item->getChildWidgets().empty())
      items[item->getElement()->getFullPath()] = item;
  for (const auto& [path, item] : items)
    writePlotsOf(*item, node, onlyVisible);
}

void Group::writePlotsOf(const Connectable& item, ConfigurationNode& node, bool onlyVisible) const
{
  // Has to come first: the label becomes the key of the entry, and plots without one would be
  // stored under an empty key.
  labelPlots(item);
  for (const QDockWidget* window : item.getChildWidgets())
    if (const auto* const plots = dynamic_cast<const PlotWidget*>(window->widget());
        plots && (!onlyVisible || window->isVisible()))
      plots->writeConfiguration(node.push_back({plots->getWidgetLabel(), {}})->second);
}

ConfigurationNode Group::describePlotsOf(const Element& item) const
{
  ConfigurationNode windows;
  if (const auto* const connectable = dynamic_cast<const Connectable*>(&item))
  {
    writePlotsOf(*connectable, windows, false);
    // The lookup finds an entry for each plot widget, because the call above has written the
    // hidden ones too.
    for (const QDockWidget* window : connectable->getChildWidgets())
      if (const auto* const plots = dynamic_cast<const PlotWidget*>(window->widget()))
        setShown(windows.find(plots->getWidgetLabel())->second, window->isVisible());
  }
  // Entries of inner elements are appended after the flags are set. Elements of the same name in
  // different groups can have equal labels, and the lookup by label would otherwise meet the wrong
  // entry.
  for (const QGraphicsItem* child : item.childItems())
    if (const auto* const inner = dynamic_cast<const Element*>(child))
      for (const auto& window : describePlotsOf(*inner))
        windows.push_back(window);
  return windows;
}

void Group::reopenPlots(const ConfigurationNode& windows)
{
  for (const auto& [label, stored] : windows)
  {
    // Hidden windows are opened first and then hidden, since togglePlots creates a window just
    // when it is asked to show one.
    togglePlots(false, label, stored);
    if (!isShown(stored))
      togglePlots(true, label, stored);
  }
}

/// A window keeps its label, by which plot groups know it.
void Group::labelPlots(const Connectable& item) const
{
  std::vector<PlotWidget*> unlabelled;
  // Includes the labels stored in plot groups, so a new window does not take the label of one that
  // is closed at present.
  std::set<std::string> taken;
  for (const auto& [name, windows] : mPlotGroupsNode)
    for (const auto& [label, stored] : windows)
      taken.insert(label);
  // Existing labels are gathered completely before the first new one is given, whatever the order
  // of the windows.
  for (const QDockWidget* window : item.getChildWidgets())
    if (auto* const plots = dynamic_cast<PlotWidget*>(window->widget()))
      plots->getWidgetLabel().empty() ? unlabelled.push_back(plots) : void(taken.insert(plots->getWidgetLabel()));
  int number = 0;
  for (PlotWidget* plots : unlabelled)
  {
    std::string label;
    // If "FilterWidget0" is taken, the insertion fails and "FilterWidget1" is tried. The number
    // runs on, so the next window starts at 2.
    do
      label = item.getElement()->getName() + "Widget" + std::to_string(number++);
    while (!taken.insert(label).second);
    plots->setWidgetLabel(label);
  }
}

void Group::renameInPlotGroups(const std::string& from, const std::string& to)
{
  // Covers the element and what lies inside it. Renaming "a.b" to "a.c" turns "a.b.x" into
  // "a.c.x", while "a.bc" stays, as the dot has to follow.
  const auto rename = [&](ConfigurationNode& windows) {
    for (auto& [label, stored] : windows)
      if (const std::string path = stored.get("step", "");
          path == from || path.compare(0, from.size() + 1, from + ".") == 0)
        stored.put("step", to + path.substr(from.size()));
  };
  for (auto& [name, windows] : mPlotGroupsNode)
    rename(windows);
  rename(mLostPlots);
}

void Group::renameSlotInPlotGroups(const std::string& elementPath, unsigned int role, const std::string& from,
                                   const std::string& to)
{
  // An entry has to match in path, role and name, so a slot of the same name in another role keeps
  // its entry.
  for (auto& [name, windows] : mPlotGroupsNode)
    for (auto& [label, stored] : windows)
      if (stored.get("step", "") == elementPath)
        for (auto& [index, entry] : lirka::aux::retrievePart(stored, "data_list"))
          if (entry.get("id", "") == DataRole::type().get(role).name() && entry.get("name", "") == from)
            entry.put("name", to);
}

Viewer* Group::openSceneViewer()
{
  mpScene->emitSceneChanged(); // The file keeps the window.
  return openSceneViewer(QRect(QCursor::pos(), QSize(400, 300)));
}

Viewer* Group::openSceneViewer(const QRect& geometry)
{
  auto* const viewer = new Viewer(lirka::aux::Singleton<lirka::aux::gl::GlobalScene>::getInstance(), false);
  QWidget* const window = createDockWidget("simulated scene", viewer);
  window->setGeometry(geometry);
  window->show();
  viewer->startRedrawing();
  return viewer;
}

// A failure ends in a warning, so one bad entry does not keep other windows from opening. A
// missing camera number throws when the window is already open, and the window then stays.
void Group::openSceneViewer(const ConfigurationNode& stored)
try
{
  const QPoint editor = editorSize();
  Viewer* const viewer = openSceneViewer(lirka::aux::gui::readGeometry(stored, QSize(editor.x(), editor.y())));
  viewer->setFile(stored);
  // With the stored label, toggleViewer finds this window next time and does not open a second
  // one.
  viewer->setViewerLabel(stored.get("viewerLabel", ""));
  const auto number = [&](const std::string& name) { return stored.get<double>(name); };
  viewer->camera()->setPosition(
    {number("camera position x"), number("camera position y"), number("camera position z")});
  viewer->camera()->setOrientation({number("camera orientation 0"), number("camera orientation 1"),
                                    number("camera orientation 2"), number("camera orientation 3")});
}
catch (const std::exception&)
{
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
    "Failed to open a view on the simulated scener. Most probably it is not well defined. Ignoring.",
    "lirka::proc::gui::Group::openSceneViewer(const lirka::aux::ConfigurationNode& node)");
}

// Dashboards

void Group::setArchitectureWidgets(const ArchitectureWidgets& widgets)
{
  mArchitectureWidgets = widgets;
  if (mpScene)
    mpScene->emitSceneChanged();
}

void Group::showArchitectureWidget(const std::string& name)
{
  const auto entry = mArchitectureWidgets.find(name);
  if (entry == mArchitectureWidgets.end())
    LIRKA_THROW(lirka::aux::InvalidNameException, "No architecture plot with the name \"" + name
                                                    + "\" was found in the group \"" + mGroup->getName() + "\".");
  lirka::aux::Path file = entry->second;
  // A relative file is taken from beside the architecture if it exists there, or if it exists in
  // neither place. An absolute one stays as it is.
  const lirka::aux::Path besideArchitecture = lirka::aux::Path(mFileName).getDirectory() + file;
  if (file.isRelative() && (besideArchitecture.exists() || !file.exists())) // Other projects may use the same name.
    file = besideArchitecture;
  // Owned here until the dock window takes it, so an exception while reading does not leak it.
  auto dashboard = std::make_unique<ArchitectureWidget>(mGroup);
  dashboard->readJson(lirka::aux::findFileOfArchitecture(file));
  // Queued, since a new element is read only after it has been added.
  connect(mpScene, &Scene::sceneChanged, dashboard.get(), &ArchitectureWidget::plotReplacedData, Qt::QueuedConnection);
  // Taken before release, after which the pointer is null.
  const QSize size = dashboard->size();
  QWidget* const window = createDockWidget(QString::fromStdString(name), dashboard.release());
  window->resize(size);
  window->show();
}

// Plot groups: sets of windows that are shown and hidden together

ConfigurationNode& Group::findPlotGroup(const std::string& name, const std::string& problem)
{
  const auto plotGroup = mPlotGroupsNode.find(name); // which may hold dots, but is no path
  if (plotGroup == mPlotGroupsNode.not_found())
    LIRKA_THROW(lirka::aux::NotFoundException, problem);
  return plotGroup->second;
}

void Group::addPlotGroup(const std::string& name)
{
  ConfigurationNode windows;
  writeOpenPlotsTo(windows, true);
  setShown(windows, true);
  putPlotGroup(name, windows);
}

void Group::putPlotGroup(const std::string& name, const ConfigurationNode& windows)
{
  // Replacing in place keeps the names unique and the group where it stands in the list.
  const auto present = mPlotGroupsNode.find(name);
  if (present == mPlotGroupsNode.not_found())
    mPlotGroupsNode.push_back({name, windows});
  else
    present->second = windows;
}

void Group::editPlotGroup(const std::string& name)
{
  // Throws for an unknown name, so editing cannot create a group. The new content is what is
  // visible now, and the group moves to the end of the list.
  removePlotGroup(name);
  addPlotGroup(name);
}

void Group::removePlotGroup(const std::string& name)
{
  // Called for its exception alone, as erase would pass over an unknown name in silence.
  findPlotGroup(name, "lirka::proc::gui::Group::removePlotGroup could not remove plot group. Does not exist.");
  mPlotGroupsNode.erase(name);
}

void Group::renamePlotGroup(const std::string& from, const std::string& to)
{
  // Has to be a copy, because erasing destroys the node that the reference points to. A group that
  // already has the new name gets its windows replaced.
  const ConfigurationNode windows =
    findPlotGroup(from, "lirka::proc::gui::Group::renamePlotGroup could not rename plot group. Does not exist.");
  mPlotGroupsNode.erase(from);
  putPlotGroup(to, windows);
}

void Group::displayPlotGroup(const std::string& name)
{
  ConfigurationNode& plotGroup =
    findPlotGroup(name, "lirka::proc::gui::Group::displayPlotGroup could not display plot group. Does not exist.");
  followRenamedRobots(plotGroup);
  ConfigurationNode openWindows;
  writeOpenPlotsTo(openWindows, true);
  // When users have closed the windows by hand, the flag still says shown. Counting such a group
  // as hidden lets this call open it at once.
  togglePlotGroupVisibility(isShown(plotGroup) && !isClosed(plotGroup, openWindows), plotGroup, name);
}

bool Group::isPlotGroupVisible(const std::string& name)
{
  return isShown(findPlotGroup(name, "Plot group " + name + " does not exist."));
}

bool Group::plotGroupNameExists(const std::string& name) const { return mPlotGroupsNode.count(name) > 0; }

std::list<std::string> Group::getPlotGroupNames() const
{
  std::list<std::string> names;
  for (const auto& [name, windows] : mPlotGroupsNode)
    names.push_back(name);
  return names;
}

void Group::setAllPlotGroupsVisibility(bool isVisible)
{
  // Changes the flags alone; the windows stay as they are.
  for (auto& [name, windows] : mPlotGroupsNode)
    setShown(windows, isVisible);
}

void Group::togglePlotGroupVisibility(bool visible, ConfigurationNode& node, const std::string& plotGroupName)
{
  followRenamedRobots(node);
  // A set, so an element with several plots is named once.
  std::set<std::string> missing;
  for (const auto& [key, stored] : node)
  {
    if (key == VISIBLE)
      continue;
    if (key == KINEMATIC_CHAIN_WINDOW)
      toggleKinematicChainWindow(*this, visible, stored);
    else if (isViewerEntry(key, stored))
      toggleViewer(visible, stored);
    else if (!togglePlots(visible, key, stored))
      missing.insert(PlotWidget::getStepNameFromConfiguration(stored));
  }
  // Flipped even if elements are missing. The offer to remove entries has to wait until the loop
  // is over, since it erases from the same node.
  setShown(node, !visible);
  if (!missing.empty() && plotGroupNameExists(plotGroupName)) // not for those of a file
    offerRemoval(node, plotGroupName, missing);
}

void Group::toggleViewer(bool visible, const ConfigurationNode& stored)
{
  const std::string label = stored.get("viewerLabel", "");
  // An empty label matches no window, so viewers without one are not mistaken for each other. If
  // the viewer to be hidden is not open, nothing happens.
  for (const Viewer* viewer : getViewers())
    if (!label.empty() && viewer->getViewerLabel() == label)
      return setShown(viewer->parentWidget(), !visible);
  if (!visible)
    openSceneViewer(stored);
}

bool Group::togglePlots(bool visible, const std::string& label, const ConfigurationNode& stored)
{
  auto* const item =
    dynamic_cast<Connectable*>(mpScene->getElementByFullPath(PlotWidget::getStepNameFromConfiguration(stored)));
  // The result tells whether the element exists, not whether a window changed: hiding plots that
  // are not open still gives true.
  if (!item)
    return false;
  for (QDockWidget* window : item->getChildWidgets())
    if (const auto* const plots = dynamic_cast<PlotWidget*>(window->widget());
        plots && plots->getWidgetLabel() == label)
    {
      setShown(window, !visible);
      return true;
    }
  if (!visible)
    PlotWidget::createAndShowFromConfiguration(stored, item, label);
  return true;
}

/// Users hear of each once.
void Group::keepLostPlots(const ConfigurationNode& windows)
{
  // Built anew from the given entries, so those whose element is back drop out.
  mLostPlots.clear();
  std::set<std::string> news;
  for (const auto& [label, stored] : windows)
  {
    const std::string step = stored.get("step", "");
    const bool isLostArm = label == KINEMATIC_CHAIN_WINDOW && isWaitingForArm(*this, stored);
    // Entries without a step, such as viewers, are passed over unless they are chain windows
    // waiting for their arm.
    if (!isLostArm && (step.empty() || mpScene->getElementByFullPath(step)))
      continue;
    // The mark set below is kept with the entry, so one that comes back with it from a file causes
    // no second warning.
    if (!isLostArm && !stored.count(LOST_WINDOW))
      news.insert("\"" + step + "\"");
    mLostPlots.push_back({label, stored})->second.put(LOST_WINDOW, true);
  }
  if (!news.empty())
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
      "The plots of " + lirka::aux::join(std::vector<std::string>(news.begin(), news.end()), ", ")
        + " stay closed: there is nothing of this name. They are kept until it is back.",
      "lirka::proc::gui::Group::keepLostPlots()");
}

void Group::offerRemoval(ConfigurationNode& windows, const std::string& plotGroupName,
                         const std::set<std::string>& missing) const
{
  QString text = "Some elements of the plot group " + QString::fromStdString(plotGroupName)
                 + " do not exist anymore. These are:\n\n";
  for (const std::string& path : missing)
    text += "  " + QString::fromStdString(path) + "\n";
  if (QMessageBox::question(getMainWindow(), "Missing elements", text + "\nDo you want to remove them?")
      != QMessageBox::Yes)
    return;
  // Erasing returns the following entry, so the loop steps on by itself just where it keeps one.
  // Several windows of a missing element go together.
  for (auto entry = windows.begin(); entry != windows.end();)
    entry = missing.count(entry->second.get("step", "")) ? windows.erase(entry) : std::next(entry);
}
}
