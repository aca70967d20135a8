#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Trigger.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/Group.h"
#include "processing/gui/PlotWidget.h"
#include "processing/gui/Scene.h"
#include "processing/gui/View.h"
#include "processing/gui/layout/ForceDirectedLayout.h"

#include <QScrollBar>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;

namespace
{
const ConfigurationNode NOTHING;

const ConfigurationNode& childOf(const ConfigurationNode& node, const std::string& name)
{
  const auto child = node.find(name);
  return child == node.not_found() ? NOTHING : child->second;
}
}

void Group::readConfiguration(const ConfigurationNode& node, bool exactPositions)
{
  const ConfigurationNode& generic = childOf(node, "ui generic");
  if (!generic.empty())
    readGeneric(generic);
  readNotes(childOf(node, "ui"));
  ConfigurationNode copy = node;
  restoreElements(copy, exactPositions);
  updateCollapsedness();
  if (!mGroup->isRoot())
    return;
  readAnchors(childOf(node, "ui"));
  readView(childOf(node, "ui view"));
  readOpenPlots(childOf(generic, "open plots"));
  if (childOf(node, "ui").empty()) // as in a file that no editor has seen
    arrange();
}

void Group::arrange()
{
  layout::ForceDirectedLayout layout;
  layout.setGroup(this);
  layout.arrange();
}

void Group::readGeneric(const ConfigurationNode& generic)
{
  GraphicsBase::readConfiguration(generic);
  std::vector<std::string> color;
  lirka::aux::split(generic.get("background color", ""), ",", color);
  if (color.size() == 3)
    setBackgroundColor(QColor(lirka::aux::fromString<int>(color[0]), lirka::aux::fromString<int>(color[1]),
                              lirka::aux::fromString<int>(color[2])));
}

void Group::readNotes(const ConfigurationNode& ui)
{
  for (const auto& [key, entry] : ui)
    if (entry.get("type", "") == "stickyNote")
      mpScene->addStickyNote(
        entry.get<float>("x"), entry.get<float>("y"), entry.get<float>("width"), entry.get<float>("height"),
        entry.get<std::string>("text"), entry.get("font size", 10),
        QColor(entry.get("color red", 255), entry.get("color green", 255), entry.get("color blue", 110)));
}

void Group::readAnchors(const ConfigurationNode& ui)
{
  const auto isLines = [](const auto& entry) { return entry.second.get("type", "") == "connections"; };
  const auto lines = std::find_if(ui.begin(), ui.end(), isLines);
  if (lines == ui.end())
    return;
  const bool isSmart = getSmartConnection();
  for (const auto& [key, stored] : childOf(lines->second, "connections"))
  {
    Connection* const line = mpScene->findLine(stored.get("group", ""), stored.get<std::string>("source slot"),
                                               stored.get<std::string>("target slot"));
    if (!line || !line->getConnectionAnchorPoints().empty()) // Each line serves one entry.
      continue;
    line->setSmartMode(false); // in which it takes no nodes
    for (const auto& [index, anchor] : childOf(stored, "anchors"))
      line->addConnectionAnchor(QPointF(anchor.get<double>("x"), anchor.get<double>("y")), true);
    line->setSmartMode(isSmart);
  }
}

void Group::readView(const ConfigurationNode& view)
{
  View* const shown = mpScene->getParentView();
  const auto zoom = view.get_optional<double>("Zoom");
  const auto x = view.get_optional<int>("ScrollBarX"), y = view.get_optional<int>("ScrollBarY");
  if (!shown || !zoom || !x || !y)
    return;
  shown->setZoomLevel(static_cast<int>(*zoom * 100));
  shown->horizontalScrollBar()->setValue(*x);
  shown->verticalScrollBar()->setValue(*y);
}

void Group::readOpenPlots(const ConfigurationNode& plots)
{
  for (const auto& [label, stored] : plots)
  {
    if (stored.find("step") == stored.not_found())
      continue;
    const std::string path = PlotWidget::getStepNameFromConfiguration(stored);
    if (auto* const item = dynamic_cast<Connectable*>(mpScene->getElementByFullPath(path)))
      PlotWidget::createAndShowFromConfiguration(stored, item, label);
  }
}

// Elements

void Group::restoreElements(ConfigurationNode& node, bool exactPositions)
{
  for (const auto& [name, element] : mGroup->getElements())
    if (Element* const item = mpScene->getGraphicsItemFor(element))
      restoreElement(node, *item, exactPositions);
}

/// Each entry serves one item and leaves the node then, so that the next search is short.
void Group::restoreElement(ConfigurationNode& node, Element& item, bool exactPositions)
{
  const std::string name = item.getElement()->getName();
  if (auto* const group = dynamic_cast<Group*>(&item))
  {
    const ConfigurationNode& groups = childOf(node, "groups");
    if (const ConfigurationNode& own = childOf(groups.empty() ? childOf(node, "networks") : groups, name); !own.empty())
      group->readConfiguration(own, exactPositions);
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
  if (!exactPositions)
    item.snapToGrid();
}
}
