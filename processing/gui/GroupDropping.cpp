/*
 * Lets users drag entries of the element list onto a group. While the drag goes on, the group
 * decides whether it accepts, chooses between copy and link, and shows this by a hint and a
 * highlight. The drop clears both and then creates the element by a command, at a position in the
 * group's own coordinates.
 */
#include "processing/GroupDeclaration.h"
#include "processing/gui/ElementList.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"
#include "processing/undoRedo/commands/CreateGroupTemplate.h"

#include <QGraphicsSceneDragDropEvent>
#include <QMainWindow>
#include <QStatusBar>

namespace lirka::proc::gui
{
using namespace undoRedo::commands;

void Group::showDropHint(const QString& text)
{
  constexpr int MILLISECONDS = 5000; // since nobody tells when the mouse leaves the window
  if (QMainWindow* const window = getMainWindow())
    window->statusBar()->showMessage(text, MILLISECONDS);
}

void Group::dragEnterEvent(QGraphicsSceneDragDropEvent* event)
{
  const ElementTab::DeclarationPtr dragged = ElementList::declarationFromDrop(*event);
  event->setAccepted(dragged && !mGroup->isDefinedElsewhere());
  if (!event->isAccepted())
    return;
  const bool isTemplate = boost::dynamic_pointer_cast<const GroupDeclaration>(dragged) != nullptr;
  // Ctrl counts for group templates alone; other elements are copied whatever the keys.
  const bool isLinked = isTemplate && event->modifiers() & Qt::ControlModifier;
  event->setDropAction(isLinked ? Qt::LinkAction : Qt::CopyAction);
  showDropHint(isLinked     ? "Inserted element will be added as a link, i.e., unmodifiable, and will be loaded from a "
                              "file every time."
               : isTemplate ? "Inserted element will be copied. Hold ctrl to create a linked element."
                            : "");
  setHighlightMode(HIGHLIGHT_TARGET_GROUP);
}

// The check is repeated at each move, so that pressing or releasing ctrl on the way changes the
// action and the hint.
void Group::dragMoveEvent(QGraphicsSceneDragDropEvent* event) { dragEnterEvent(event); }

void Group::dragLeaveEvent(QGraphicsSceneDragDropEvent*)
{
  showDropHint("");
  setHighlightMode(HIGHLIGHT_NONE);
}

void Group::dropEvent(QGraphicsSceneDragDropEvent* event)
{
  const ElementTab::DeclarationPtr dropped = ElementList::declarationFromDrop(*event);
  if (!dropped)
    return event->ignore();
  event->accept();
  // Qt sends no leave event after a drop, so the hint and the highlight would stay without this
  // call.
  dragLeaveEvent(event);
  // The root takes scene coordinates as they are, while a nested group needs them relative to
  // itself.
  const QPointF position = isRootGroup() ? event->scenePos() : mapFromScene(event->scenePos());
  const auto groupTemplate = boost::dynamic_pointer_cast<const GroupDeclaration>(dropped);
  if (groupTemplate)
    getScene()->runAddition(std::make_unique<CreateGroupTemplate>(groupTemplate->getClassName(), mGroup, getScene(),
                                                                  position, event->modifiers() & Qt::ControlModifier));
  else
    undoRedo::push(std::make_unique<CreateDeleteElement>(dropped->getClassName(), mGroup, getScene(), position));
}
}
