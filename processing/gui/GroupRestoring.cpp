#include "auxiliaries/Log.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Trigger.h"
#include "processing/gui/Group.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/Scene.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/layout/ForceDirectedLayout.h"
#include "processing/gui/layout/moveApart.h"
#include "processing/gui/missingSteps.h"

#include <QScrollBar>
#include <set>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;
using lirka::aux::partOf;

/// What has been read just now may come from another file, such as a template, and tells the look of the whole.
void Group::lastReadConfigurationChanged()
{
  const ConfigurationNode& generic = partOf(mGroup->getLastReadConfiguration(), "ui generic");
  if (generic.empty() || (isRootGroup() && !mGroup->isRoot())) // The item of a container has no look.
    return;
  const QPointF place = pos();
  const bool wasCollapsed = isCollapsed();
  readGeneric(generic);
  updateCollapsedness();
  if (!mGroup->isLinked()) // else users have put it where it is
    return;
  setPos(place);
  setCollapsed(wasCollapsed);
}

void Group::readConfiguration(const ConfigurationNode& node)
{
  const ConfigurationNode& generic = partOf(node, "ui generic");
  if (!generic.empty())
    readGeneric(generic);
  if (mGroup->isDefinedElsewhere()) // where it may have grown since, and users cannot resize it here
  {
    const ConfigurationNode& definition = partOf(mGroup->getLastReadConfiguration(), "ui generic");
    for (const auto& size : {mUncollapsedWidth, mUncollapsedHeight})
      size->setValue(definition.get(size->getName(), size->getValue()));
  }
  ConfigurationNode copy = node;
  restoreElements(copy);
  showMissingSteps();
  updateCollapsedness();
  if (!mGroup->isRoot())
    return;
  readNotesAndLines(partOf(node, "ui"));
  readView(partOf(node, "ui view"));
  mPlotGroupsNode = partOf(generic, "plot groups");
  ConfigurationNode windows = partOf(generic, "open plots");
  togglePlotGroupVisibility(false, windows, "open plots");
  keepLostPlots(windows);
  if (partOf(node, "ui").empty()) // as in a file that no editor has seen
    arrange();
  else if (placeNewElements(node))
    showAllLater();
}

namespace
{
/// In cells that steps fill, or larger ones for groups
void placeInRows(const std::vector<Element*>& items, const QPointF& start)
{
  constexpr int COLUMNS = 5, WIDTH = 160, HEIGHT = 80, GAP = 40;
  QPointF place = start;
  qreal rowHeight = HEIGHT;
  for (size_t i = 0; i < items.size(); ++i)
  {
    if (i > 0 && i % COLUMNS == 0)
    {
      place = QPointF(start.x(), place.y() + rowHeight);
      rowHeight = HEIGHT;
    }
    items[i]->setPos(place);
    const bool isGroup = dynamic_cast<const Group*>(items[i]);
    const QSizeF size = items[i]->boundingRect().size();
    place.rx() += isGroup ? size.width() + GAP : WIDTH;
    rowHeight = std::max(rowHeight, isGroup ? size.height() + GAP : HEIGHT);
  }
}
}

void Group::arrange()
{
  layout::ForceDirectedLayout layout;
  layout.setGroup(this);
  layout.arrange();
  std::vector<Element*> connected;
  std::vector<Element*> unconnected; // which the layout leaves where they are, one upon the other
  for (const auto& [name, element] : mGroup->getElements())
    if (Element* const item = mpScene->getGraphicsItemFor(element))
    {
      const bool isUnconnected = item->pos().isNull();
      if (auto* const group = dynamic_cast<Group*>(item)) // after the layout, since its border moves with its contents
        group->hasPlacesInside() ? group->moveBorder(group->findBorder()) : group->arrangeInside();
      (isUnconnected ? unconnected : connected).push_back(item);
    }
  layout::moveApart(connected);
  QRectF occupied;
  for (const Element* item : connected)
    occupied |= item->sceneBoundingRect();
  placeInRows(unconnected, occupied.bottomLeft() + QPointF(0, 60));
  showAllLater();
}

void Group::showAllLater()
{
  if (View* const view = mpScene->getParentView())
    QMetaObject::invokeMethod(view, &View::showAll, Qt::QueuedConnection); // once it has its size
}

namespace
{
bool tellsPlaces(const ConfigurationNode& group) { return group.count("ui") || group.count("ui generic"); }
}

bool Group::hasPlacesInside() const { return tellsPlaces(mGroup->getLastReadConfiguration()); }

void Group::arrangeInside()
{
  std::vector<Element*> items;
  for (const auto& [name, element] : mGroup->getElements())
    if (Element* const item = mpScene->getGraphicsItemFor(element))
    {
      if (auto* const group = dynamic_cast<Group*>(item))
        group->arrangeInside();
      items.push_back(item);
    }
  constexpr int MARGIN = 50; // for the slots beside the elements
  placeInRows(items, QPointF(MARGIN, MARGIN));
  fitToContents(true);
  setSize(width() + MARGIN, height());
}

namespace
{
std::set<std::string> namesOfPlacedElements(const ConfigurationNode& node, const ConfigurationNode& groups)
{
  std::set<std::string> names;
  for (const auto& [key, entry] : partOf(node, "ui"))
    names.insert(entry.get("step", ""));
  for (const auto& [name, group] : groups)
    if (!partOf(group, "ui generic").empty())
      names.insert(name);
  return names;
}
}

/// They lie one upon the other when a script has added them to a file that an editor saved.
bool Group::placeNewElements(const ConfigurationNode& node)
{
  const ConfigurationNode& groups = partOf(node, partOf(node, "groups").empty() ? "networks" : "groups");
  const std::set<std::string> placed = namesOfPlacedElements(node, groups);
  std::vector<Element*> added;
  QRectF occupied;
  bool hasAddedInside = false;
  for (const auto& [name, element] : mGroup->getElements())
    if (auto* const item = dynamic_cast<Connectable*>(mpScene->getGraphicsItemFor(element)))
    {
      if (auto* const group = dynamic_cast<Group*>(item))
        hasAddedInside |= group->placeNewContents(partOf(groups, name));
      if (!placed.count(name) && item->pos().isNull())
        added.push_back(item);
      else
        occupied |= item->mapRectToParent(item->boundingRect());
    }
  if (added.empty())
    return hasAddedInside;
  placeInRows(added, occupied.bottomLeft() + QPointF(0, 60));
  if (isCollapsed())
    for (const Element* item : added)
      keepSpaceFor(*item);
  fitToContents(true);
  return true;
}

bool Group::placeNewContents(const ConfigurationNode& node)
{
  if (tellsPlaces(node) || hasPlacesInside()) // The file of a linked group may tell none.
    return placeNewElements(node);
  arrangeInside();
  return true;
}

void Group::readGeneric(const ConfigurationNode& generic)
{
  GraphicsBase::readConfiguration(generic);
  if (const auto style = generic.get_optional<std::string>("display style"))
    setDisplayMode(DisplayMode::type().get(*style).id(), false);
  for (const auto& [name, file] : partOf(generic, "architecture widgets"))
    mArchitectureWidgets[name] = lirka::aux::Path(file.data());
  std::vector<std::string> color;
  lirka::aux::split(generic.get("background color", ""), ",", color);
  if (color.size() == 3)
    setBackgroundColor(QColor(lirka::aux::fromString<int>(color[0]), lirka::aux::fromString<int>(color[1]),
                              lirka::aux::fromString<int>(color[2])));
}

namespace
{
/// It may have grown in its own file since, and users could not make it smaller.
void widenGroupsAround(const Group* item)
{
  for (auto* group = item ? dynamic_cast<Group*>(item->parentItem()) : nullptr; group;
       item = group, group = dynamic_cast<Group*>(group->parentItem()))
    if (!QRectF(QPointF(), group->getBorder().size()).contains(item->getBorder()))
      group->moveBorder(group->findBorder());
}

/// Their elements lie where their files tell now, and so do the drag nodes between them.
void restoreLinkedGroups(Scene& scene, const proc::Group& group)
{
  for (const GroupPtr& inner : group.findAll<proc::Group>())
    if (inner->isLinked())
    {
      widenGroupsAround(scene.getGroupFor(inner));
      restoreLinesInside(scene, inner);
    }
    else
      restoreLinkedGroups(scene, *inner);
}
}

void Group::readNotesAndLines(const ConfigurationNode& ui)
{
  restoreLinkedGroups(*mpScene, *mGroup);
  for (const auto& [key, entry] : ui)
    if (entry.get("type", "") == "stickyNote")
      restoreNote(*mpScene, entry, QPointF());
    else if (entry.get("type", "") == "connections")
    {
      restoreLines(*mpScene, entry);
      for (const auto& [index, line] : entry.get_child("connections"))
        mpScene->getNodesOfFormerLines().keep(line);
    }
}

void Group::readView(const ConfigurationNode& view)
{
  View* const shown = mpScene->getParentView();
  if (!shown)
    return;
  const auto zoom = view.get_optional<double>("Zoom");
  const auto x = view.get_optional<int>("ScrollBarX"), y = view.get_optional<int>("ScrollBarY");
  const auto scroll = [=] {
    if (!zoom || !x || !y)
      return shown->showAll();
    shown->setZoomLevel(qRound(*zoom * 100));
    shown->horizontalScrollBar()->setValue(*x);
    shown->verticalScrollBar()->setValue(*y);
    shown->showItems();
  };
  QMetaObject::invokeMethod(shown, scroll, Qt::QueuedConnection); // once it has its size
}

// Elements

void Group::showMissingSteps()
{
  for (MissingStepItem* item : std::exchange(mMissingStepItems, {}))
    delete item;
  if (mpScene->getMainScene() != mpScene)
    return;
  const ConfigurationNode& places = partOf(mGroup->getLastReadConfiguration(), "ui");
  for (const auto& [classId, step] : getMissingSteps(*mGroup))
  {
    const auto name = step.get<std::string>("name");
    auto* const item = new MissingStepItem(mGroup, name, classId);
    mMissingStepItems.emplace_back(item);
    if (isRootGroup())
      mpScene->addItem(item);
    else
      item->setParentItem(this);
    for (const auto& [key, entry] : places)
      if (entry.get("step", "") == name)
        item->setPos(entry.get("positionX", 0.0), entry.get("positionY", 0.0));
  }
}

void Group::restoreElements(ConfigurationNode& node)
{
  // In the order of the elements, each finds its entry at once. Files have them in the order of classes.
  const auto nameIn = [](const auto& entry) { return entry.second.get("step", entry.second.get("trigger", "")); };
  if (const auto ui = node.find("ui"); ui != node.not_found())
    ui->second.sort([&](const auto& left, const auto& right) { return nameIn(left) < nameIn(right); });
  for (const auto& [name, element] : mGroup->getElements())
    if (Element* const item = mpScene->getGraphicsItemFor(element))
    {
      const QPointF place = item->pos();
      restoreElement(node, *item);
      if (mGroup->isDefinedElsewhere() && !place.isNull()) // which the definition tells
        item->setStoredPos(place);
      else if (mGroup->isDefinedElsewhere()) // The size in the definition does not count with it.
        keepSpaceFor(*item);
    }
}

/// Each entry serves one item and leaves the node then, so that the next search is short.
void Group::restoreElement(ConfigurationNode& node, Element& item)
{
  const std::string name = item.getElement()->getName();
  if (auto* const group = dynamic_cast<Group*>(&item))
  {
    const auto groups = node.find(partOf(node, "groups").empty() ? "networks" : "groups");
    const auto own = groups == node.not_found() ? groups : groups->second.find(name);
    if (groups == node.not_found() || own == groups->second.not_found())
      return;
    group->readConfiguration(own->second);
    for (const char* const look : {"ui", "ui generic"})
      own->second.erase(look);
    return;
  }
  const auto ui = node.find("ui");
  if (ui == node.not_found())
    return;
  const std::string kind = dynamic_cast<const Connectable*>(&item) ? "step" : "trigger";
  ConfigurationNode& entries = ui->second;
  const auto entry = std::find_if(entries.begin(), entries.end(), [&](const auto& other) {
    return other.second.get("type", "") == kind && other.second.get(kind, "") == name;
  });
  if (entry == entries.end())
    return;
  item.readConfiguration(entry->second);
  entries.erase(entry);
}
}
