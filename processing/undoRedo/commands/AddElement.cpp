/*
 * Adds an element through a given function, and takes it back by a nested deletion. The first run
 * adds and places it and notes its path, by which undo finds it. Each later redo undoes that
 * deletion, so the function is not called again.
 */
#include "processing/undoRedo/commands/AddElement.h"

#include "processing/Trigger.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"

namespace lirka::proc::undoRedo::commands
{
AddElement::AddElement(const QString& text, const Add& add, const GroupPtr& group, gui::Scene* scene,
                       const QPointF& position)
  : UndoCommand(scene),
    mText(text),
    mAdd(add),
    mGroupPath(gui::Scene::groupPathOf(group)),
    mPosition(position)
{}

void AddElement::redoAction()
{
  // The exchange empties mRemoval, so that the next undo makes a new deletion.
  if (mRemoval)
    return std::exchange(mRemoval, nullptr)->undo();
  gui::Group* const group = scene()->getGroupItemAt(mGroupPath);
  const ElementPtr element = group ? addTo(group->getGroup()) : nullptr;
  // The undo stack deletes an obsolete command instead of keeping it.
  if (!element)
    return setObsolete(true);
  scene()->place(element, mPosition);
  mPath = element->getFullPath();
  setText(mText + ": " + QString::fromStdString(element->getName()));
}

ElementPtr AddElement::addTo(const GroupPtr& group) const
{
  ElementPtr added;
  const boost::signals2::scoped_connection connection =
    group->connectToNewElementAddedSignal([&](const ElementPtr& element) {
      if (!boost::dynamic_pointer_cast<Trigger>(element)) // as the root makes for its first looped element
        added = element;
    });
  try
  {
    return mAdd(group);
  }
  catch (...)
  {
    // Only when an element has reached the group is the failure stored rather than thrown on.
    if (!added || !group->contains(added))
      throw;
    *mFailure = std::current_exception();
    return added;
  }
}

void AddElement::undoAction()
{
  const gui::Element* const item = scene()->getElementByFullPath(mPath);
  if (!item)
    return;
  mRemoval = std::make_unique<CreateDeleteElement>(std::vector{item}, scene());
  mRemoval->redo();
}
}
