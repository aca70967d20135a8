/*
 * Copies, pastes and duplicates parts of an architecture, and carries the configuration of one
 * step over to others. Groups can show their contents in containers that lie on the canvas and
 * have scenes of their own, so an edit first has to find its scene: copying looks for the one with
 * a selection, pasting for the one under the mouse. Elements travel as text from copySelection(),
 * through the clipboard or directly, and come back through an undoable Paste. Step configurations
 * bypass the clipboard and wait in mCopiedClass and mCopiedConfiguration.
 */
#include "auxiliaries/PathParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/Ide.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/View.h"
#include "processing/gui/copySelection.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeConnectable.h"
#include "processing/undoRedo/commands/Paste.h"

#include <QClipboard>
#include <QCursor>
#include <QGraphicsProxyWidget>
#include <QGuiApplication>
#include <QMimeData>

namespace lirka::proc::gui
{
namespace
{
const char* const CLIPBOARD_FORMAT = "application/json";

/// Where users have selected something: in the architecture, or in the container of a group
Scene& findSelection(Scene& scene)
{
  // Goes into containers first, so a selection deep inside wins over one in the scenes around it.
  // Without a selection in a container the given scene comes back, even if nothing is selected
  // there, and callers have to cope with that.
  for (QGraphicsItem* item : scene.items())
    if (const auto* const container = dynamic_cast<const GroupContainerItem*>(item))
      if (Scene& inner = findSelection(*container->getGroupWidget()->getGroup()->getScene());
          !inner.selectedItems().isEmpty())
        return inner;
  return scene;
}

/// Where the mouse is. Containers lie on the canvas, of whose zoom the toolkit takes no proper account.
QPoint pointedPixel(const View& view)
{
  // Views inside containers are reached from the outside in: the pixel in the surrounding view
  // becomes a place in its scene, then in the proxy, then in this view. With nested containers the
  // call repeats until a view has no proxy.
  const QGraphicsProxyWidget* const proxy = view.window()->graphicsProxyWidget();
  if (!proxy)
    return view.viewport()->mapFromGlobal(QCursor::pos());
  const View& canvas = *dynamic_cast<Scene&>(*proxy->scene()).getParentView();
  const QPointF place = proxy->mapFromScene(canvas.mapToScene(pointedPixel(canvas)));
  return view.viewport()->mapFrom(view.window(), place.toPoint());
}

/// Where users point to; the middle of the view when that lies elsewhere, as after a choice in a menu.
QPointF pointedPosition(const Scene& scene)
{
  const View& view = *scene.getParentView();
  const QPoint pixel = pointedPixel(view);
  const QRect visible = view.viewport()->rect();
  return view.mapToScene(visible.contains(pixel) ? pixel : visible.center());
}

/// The architecture, or the container of a group there, behind which users would not see what they edit.
Scene& findPointed(Scene& scene)
{
  // The toolkit lists the topmost items first, so the container in front is entered. Containers of
  // groups that are defined elsewhere are passed over, and the search goes on with what lies
  // beneath them.
  for (const QGraphicsItem* item : scene.items(pointedPosition(scene)))
    if (const auto* const container = dynamic_cast<const GroupContainerItem*>(item))
      if (const auto& group = container->getGroupWidget()->getGroup(); !group->getGroup()->isDefinedElsewhere())
        return findPointed(*group->getScene());
  return scene;
}
}

void Ide::copy()
{
  Scene& scene = findSelection(*mpProcessingDrawer->getScene());
  const std::string text = copySelection(scene);
  // With nothing to copy, the clipboard keeps what it had.
  if (text.empty())
    return;
  // The clipboard takes ownership of this object, so it must not be deleted here.
  auto* const data = new QMimeData;
  data->setData(CLIPBOARD_FORMAT, QByteArray::fromStdString(text));
  QGuiApplication::clipboard()->setMimeData(data);
  scene.selectNone();
}

void Ide::paste()
{
  const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
  if (!data || !data->hasFormat(CLIPBOARD_FORMAT))
    return;
  Scene& pointed = findPointed(*mpProcessingDrawer->getScene());
  paste(data->data(CLIPBOARD_FORMAT).toStdString(), pointed.getRootGroup()->getGroup(), pointed);
}

void Ide::paste(const std::string& text, const GroupPtr& group, Scene& shown)
{
  Scene& scene = *mpProcessingDrawer->getScene();
  QPointF position = pointedPosition(shown);
  // The position still counts in the container's own scene, while the command works on that of the
  // architecture, so the group's item there translates it.
  if (&shown != &scene)
    position = scene.getGroupFor(shown.getRootGroup()->getGroup())->mapToScene(position);
  // This has to be a copy made before the push, for the loop below finds the new elements by
  // comparing names: with a and b before and a, b and c after, c gets selected.
  const auto former = group->getElements();
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, group, position, &scene));
  if (&shown == &scene)
    return;
  QList<QGraphicsItem*> pasted; // Users go on in the container, also while the architecture shows the group collapsed.
  for (const auto& [name, element] : group->getElements())
    if (!former.count(name))
      pasted.push_back(shown.getGraphicsItemFor(element));
  shown.selectNone();
  shown.select(pasted);
}

void Ide::duplicateSelected()
{
  // Passes the text straight on, so that what users have in the clipboard survives.
  Scene& scene = findSelection(*mpProcessingDrawer->getScene());
  std::set<GroupPtr> groups;
  for (const QGraphicsItem* item : scene.getSelectedParents())
    if (const auto* const element = dynamic_cast<const Element*>(item))
      groups.insert(element->getElement()->getGroup());
  const std::string text = copySelection(scene);
  // A set holds each group once: three elements of one group give size 1, and the copies go into
  // that group. With elements from two groups, or none found, they go into the root group of the
  // scene.
  if (!text.empty())
    paste(text, groups.size() == 1 ? *groups.begin() : scene.getRootGroup()->getGroup(), scene);
}

void Ide::selectAll() { findPointed(*mpProcessingDrawer->getScene()).selectAll(); }

void Ide::copyStepConfiguration()
{
  // A configuration can come from one step only, so with two selected items, or one that is no
  // step, the former copy stays.
  const QList<QGraphicsItem*> selected = findSelection(*mpProcessingDrawer->getScene()).selectedItems();
  const auto* const step = selected.size() == 1 ? dynamic_cast<const StepItem*>(selected.first()) : nullptr;
  if (!step)
    return;
  const lirka::aux::Configurable::CopyingScope copying; // What users have changed is still in no file.
  const lirka::aux::WritingForOthers writing;
  mCopiedClass = getElementTypeId(step->getStep());
  mCopiedConfiguration.clear();
  step->getStep()->writeConfiguration(mCopiedConfiguration);
  // Relative paths would point elsewhere once the configuration is pasted into an architecture in
  // another folder.
  lirka::aux::makePathsAbsolute(mCopiedConfiguration, lirka::aux::getCurrentArchitectureDirectory());
}

void Ide::pasteStepConfiguration()
{
  std::vector<StepPtr> steps;
  for (QGraphicsItem* item : findSelection(*mpProcessingDrawer->getScene()).selectedItems())
    if (const auto* const step = dynamic_cast<const StepItem*>(item))
      if (!step->isReadOnly() && getElementTypeId(step->getStep()) == mCopiedClass) // Users may select more.
        steps.push_back(step->getStep());
  // Leaves before the macro begins, so that no empty entry gets into the undo history.
  if (steps.empty())
    return;
  using undoRedo::commands::ChangeConnectable;
  // While this lives, the pushes below are gathered, so that one undo takes the configuration back
  // from all the steps.
  const undoRedo::Macro macro("Pasted step configuration");
  for (const StepPtr& step : steps)
    undoRedo::push(std::make_unique<ChangeConnectable>(*step, "Configuration pasted",
                                                       ChangeConnectable::toConfiguration(mCopiedConfiguration),
                                                       mpProcessingDrawer->getScene()));
}
}
