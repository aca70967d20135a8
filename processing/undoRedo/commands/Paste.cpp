/*
 * Turns JSON text back into steps, groups, lines and notes within one group. The first redo
 * creates them, elements before the lines between them, since mNames, filled as each element is
 * made, translates the copied names into those given here. Undo hands the elements to a
 * CreateDeleteElement command and keeps it, so that a later redo undoes this removal instead of
 * pasting anew. Notes go and come back separately, by their stored looks.
 */
#include "processing/undoRedo/commands/Paste.h"

#include "auxiliaries/Log.h"
#include "processing/DataRole.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/expectSlot.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/missingSteps.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"

#include <boost/property_tree/json_parser.hpp>
#include <sstream>

namespace lirka::proc::undoRedo::commands
{
namespace
{
// A constant with a lifetime of its own, since get_child() returns a reference to the default that
// it is given, and loops run over that.
const lirka::aux::ConfigurationNode NOTHING;

QPointF positionIn(const lirka::aux::ConfigurationNode& node, const char* x, const char* y)
{
  return QPointF(node.get<double>(x), node.get<double>(y));
}

/// A step can have fewer slots than the copied one, for instance when its robot has other parts here.
void connectIfPossible(Group& group, const std::string& source, const std::string& target)
try
{
  expectSlot(group, source, DataRole::OUTPUT);
  expectSlot(group, target, DataRole::INPUT);
  // When keepForLater() takes the line, it is not connected now. An exception from here or from
  // the checks above costs only this one line, and the paste goes on.
  if (!keepForLater(group, source, target) && !group.isConnected(source, target))
    group.connectSlots(source, target);
}
catch (const lirka::aux::ExceptionBase& error)
{
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning("Could not connect \"" + source + "\" to \"" + target
                                                                   + "\": " + error.getMessage(),
                                                                 "lirka::proc::undoRedo::commands::Paste");
}
}

Paste::Paste(const std::string& text, const GroupPtr& group, const QPointF& position, gui::Scene* scene)
  : UndoCommand(scene),
    mGroupPath(gui::Scene::groupPathOf(group)),
    mPosition(position)
{
  std::istringstream stream(text);
  read_json(stream, mCopied);
  setText("Pasted elements");
}

GroupPtr Paste::group() const
{
  gui::Group* const item = scene()->getGroupItemAt(mGroupPath);
  LIRKA_ASSERT(item != nullptr);
  return item->getGroup();
}

/// Whatever fails takes what has been pasted before back with it.
void Paste::redoAction()
try
{
  pasteAll();
}
catch (...)
{
  // mNames holds just the elements made so far, so this also works for a paste that stopped
  // halfway.
  undoAction();
  throw;
}

void Paste::pasteAll()
{
  scene()->selectNone();
  if (mRemoval)
  {
    // mRemoval is null from here on, while the command taken from it lives until its undo has
    // returned. The next undo makes a new one.
    std::exchange(mRemoval, nullptr)->undo();
    exchange(*scene(), {}, mNotes);
  }
  else
  {
    pasteElements();
    pasteNotes();
  }
  selectPasted();
}

void Paste::pasteElements()
{
  // Must come before the first element is made, or the pasted ones would count as lying there
  // already.
  mDistance = findDistance();
  // A step without an entry here gets an empty look from the operator below.
  std::map<std::string, Node> looks = findLooks();
  for (const auto& [classId, step] : mCopied.get_child("steps"))
    paste(classId, step, looks[step.get<std::string>("name")]);
  // The node of a group holds its look, too, so it serves as both.
  for (const auto& [name, group] : mCopied.get_child("groups"))
    paste("lirka.processing.Group", group, group);
  // Order and lines refer to elements by name, so all of them must have been made by now.
  restoreOrder();
  connect();
  letElementsFindOthers();
}

std::vector<std::string> Paste::listPlaced() const
{
  std::vector<std::string> paths;
  for (const auto& [copied, pasted] : mNames)
    paths.push_back(pathOf(copied));
  return paths;
}

/// Of a copied element, or of one inside it
std::string Paste::pathOf(const std::string& copied) const
{
  // Without a dot, the end is the size of the text, and nothing is appended. If "A" was pasted as
  // "A2" into the group "G", "A.B" becomes "G.A2.B".
  const size_t end = std::min(copied.find('.'), copied.size());
  const auto name = mNames.find(copied.substr(0, end)); // which is missing when it could not be made
  const std::string pasted = (name == mNames.end() ? "" : name->second) + copied.substr(end);
  return mGroupPath.empty() ? pasted : mGroupPath + "." + pasted;
}

std::map<std::string, Paste::Node> Paste::findLooks() const
{
  std::map<std::string, Node> looks;
  for (const auto& [key, entry] : mCopied.get_child("ui"))
    if (const auto step = entry.get_optional<std::string>("step"))
      looks.emplace(*step, entry);
  return looks;
}

std::vector<QRectF> Paste::listCopied() const
{
  // Steps and notes count as points, because only groups are read with a width and a height.
  std::vector<QRectF> areas;
  for (const auto& [key, entry] : mCopied.get_child("ui"))
    if (entry.count("positionX"))
      areas.emplace_back(positionIn(entry, "positionX", "positionY"), QSizeF());
    else if (entry.get("type", "") == "stickyNote")
      areas.emplace_back(positionIn(entry, "x", "y"), QSizeF());
  for (const auto& [name, group] : mCopied.get_child("groups"))
  {
    const Node& look = group.get_child("ui generic");
    const QPointF corner = positionIn(look, "positionX", "positionY");
    areas.emplace_back(corner, corner + positionIn(look, "width", "height"));
  }
  return areas;
}

std::vector<QPointF> Paste::listPresent() const
{
  std::vector<QPointF> places;
  for (const auto& [name, element] : group()->getElements())
    if (const gui::Element* const item = scene()->getGraphicsItemFor(element))
      places.push_back(item->scenePos());
  for (const gui::StickyNote* note : scene()->getStickyNotes())
    places.push_back(note->scenePos());
  return places;
}

/// To where users point, or beside what lies there already: of two copies at one place they would see the upper one.
QPointF Paste::findDistance() const
{
  constexpr double OFFSET = 20; // more than the grid may take away
  const std::vector<QRectF> copied = listCopied();
  const std::vector<QPointF> present = listPresent();
  QPointF sum;
  for (const QRectF& area : copied)
    sum += area.center();
  // Brings the mean of the centres to the wanted position: centres at (0, 0) and (100, 0) and a
  // position of (200, 50) give a distance of (150, 50). The lower bound of 1 avoids a division by
  // zero when nothing was copied.
  QPointF distance = mPosition - sum / std::max<double>(copied.size(), 1);
  // Compares top left corners only, so items may still overlap. It captures the distance by
  // reference and thus sees each shift made in the loop below.
  const auto covers = [&](const QRectF& area) {
    return std::any_of(present.begin(), present.end(), [&](const QPointF& place) {
      return (area.topLeft() + distance - place).manhattanLength() < OFFSET;
    });
  };
  // All move together, which keeps their arrangement. A corner exactly on a present place is 40
  // away from it after one round, as both coordinates count, and that is enough.
  while (std::any_of(copied.begin(), copied.end(), covers))
    distance += QPointF(OFFSET, OFFSET);
  return distance;
}

void Paste::paste(const std::string& classId, Node element, Node look)
{
  const std::string name = element.get<std::string>("name");
  const ElementPtr pasted = scene()->createElement(group(), classId, name, QPointF());
  // Without an entry in mNames, the lines of this element are left out later.
  if (!pasted)
    return;
  mNames.emplace(name, pasted->getName());
  // The scene may have chosen another name. Reading the node must not bring the copied one back.
  element.put("name", pasted->getName());
  gui::readWithMissingSteps(pasted, element);
  if (look.count("step"))
    look.put("step", pasted->getName());
  gui::Element* const item = scene()->getGraphicsItemFor(pasted);
  item->readConfiguration(look);
  // The look has put the item where the copied one lay. The sum is a place in the scene, whereas
  // setPos() expects coordinates of the parent, if there is one.
  const QPointF position = item->pos() + mDistance;
  item->setPos(item->parentItem() ? item->parentItem()->mapFromScene(position) : position);
}

std::string Paste::renamed(const std::string& slot) const
{
  const size_t dot = slot.find('.');
  const auto name = mNames.find(slot.substr(0, dot));
  // With "A" pasted as "A2", "A.out" becomes "A2.out". The result is empty for an element that was
  // not pasted or a text without a dot, and connect() then makes no connection.
  return name == mNames.end() || dot == std::string::npos ? "" : name->second + slot.substr(dot);
}

/// Threads drive groups among the steps, as they did where these were copied.
void Paste::restoreOrder() const
{
  for (const auto& [key, copied] : mCopied.get_child("order", NOTHING))
  {
    const auto name = mNames.find(copied.data()); // which is missing when it could not be made
    const auto element = name == mNames.end() ? nullptr : group()->getElementAs<Triggerable>(GroupPath(name->second));
    if (const LoopedTriggerPtr thread = element && element->isLooped() ? element->getLoopedTrigger() : nullptr)
      thread->moveListener(element, thread->getTriggerCount());
  }
}

void Paste::connect() const
{
  const GroupPtr group = this->group();
  for (const auto& [key, entry] : mCopied.get_child("connections", NOTHING))
  {
    const std::string source = renamed(entry.get<std::string>("source"));
    const std::string target = renamed(entry.get<std::string>("target"));
    if (!source.empty() && !target.empty())
      connectIfPossible(*group, source, target);
  }
  for (const auto& [key, entry] : mCopied.get_child("ui"))
  {
    if (entry.get("type", "") != "connections")
      continue;
    // A copy, since selectPasted() still needs the copied names in mCopied.
    Node lines = entry;
    // Lines inside a pasted group keep their slot names and only get the new path of that group.
    // The others get renamed slots and the path of the group pasted into.
    for (auto& [index, line] : lines.get_child("connections"))
      if (const auto inner = line.get_optional<std::string>("group"))
        line.put("group", pathOf(*inner));
      else
      {
        line.put("source slot", renamed(line.get<std::string>("source slot")));
        line.put("target slot", renamed(line.get<std::string>("target slot")));
        line.put("group", mGroupPath);
      }
    restoreLines(*scene(), lines);
  }
}

/// Users drag what they have pasted to its place; only selected nodes go along.
void Paste::selectPasted() const
{
  const GroupPtr group = this->group();
  QList<QGraphicsItem*> items;
  for (const auto& [copied, pasted] : mNames)
    items.push_back(scene()->getGraphicsItemFor(group->getElement(GroupPath(pasted))));
  for (const auto& [key, entry] : mCopied.get_child("ui"))
    if (entry.get("type", "") == "connections")
      for (const auto& [index, stored] : entry.get_child("connections"))
      {
        gui::Connection* const line = scene()->findLine(mGroupPath, renamed(stored.get<std::string>("source slot")),
                                                        renamed(stored.get<std::string>("target slot")));
        if (!line || stored.count("group")) // Those inside groups go along with these.
          continue;
        items.push_back(line);
        for (gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
          items.push_back(node);
      }
  const std::vector<gui::StickyNote*>& notes = scene()->getStickyNotes();
  // Relies on the pasted notes being the last ones in the scene's list.
  std::copy(notes.end() - mNotes.size(), notes.end(), std::back_inserter(items));
  scene()->select(items);
}

void Paste::pasteNotes()
{
  for (const auto& [key, entry] : mCopied.get_child("ui"))
    if (entry.get("type", "") == "stickyNote")
      mNotes.push_back(restoreNote(*scene(), entry, mDistance)->getLook());
}

void Paste::undoAction()
{
  scene()->selectNone(); // else the rest is looked at again with each item that goes
  std::vector<const gui::Element*> items;
  for (const auto& [copied, pasted] : mNames)
    if (const gui::Element* const item = scene()->getGraphicsItemFor(group()->getElement(GroupPath(pasted))))
      items.push_back(item);
  mRemoval = std::make_unique<CreateDeleteElement>(items, scene());
  mRemoval->redo();
  exchange(*scene(), mNotes, {});
}
}
