#include "processing/GroupDeclaration.h"
#include "processing/gui/ElementList.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"
#include "processing/undoRedo/commands/CreateGroupTemplate.h"

#include <QGraphicsSceneDragDropEvent>

namespace lirka::proc::gui
{
using namespace undoRedo::commands;

void Group::dragEnterEvent(QGraphicsSceneDragDropEvent* event)
{
  event->setAccepted(!mGroup->isLinked() && ElementList::declarationFromDrop(*event));
}

void Group::dragMoveEvent(QGraphicsSceneDragDropEvent* event) { dragEnterEvent(event); }

void Group::dropEvent(QGraphicsSceneDragDropEvent* event)
{
  const ElementTab::DeclarationPtr dropped = ElementList::declarationFromDrop(*event);
  if (!dropped)
    return event->ignore();
  event->accept();
  const QPointF position = isRootGroup() ? event->scenePos() : mapFromScene(event->scenePos());
  const auto groupTemplate = boost::dynamic_pointer_cast<const GroupDeclaration>(dropped);
  if (groupTemplate)
    undoRedo::push(std::make_unique<CreateGroupTemplate>(groupTemplate->getClassName(), mGroup, getScene(), position,
                                                         event->modifiers() & Qt::ControlModifier));
  else
    undoRedo::push(std::make_unique<CreateDeleteElement>(dropped->getClassName(), mGroup, getScene(), position));
}
}
