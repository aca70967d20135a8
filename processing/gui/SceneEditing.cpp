/*
 * Carries out the edits of a scene that menus and keys ask for: deletion, context menus, imports
 * from json files, snapping to the grid and export as SVG. Changes end up as commands on the undo
 * stack, and a deletion bundles its commands in one macro. A deletion settles what is chosen,
 * asks, and then starts again with what is still there. An import leads from the choice of a file
 * to that of an entry in it, and its failure is reported after the push. The export alters the
 * look of the scene for a while and restores it before it reports an error.
 */
#include "auxiliaries/DirectoryParameter.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/gui/ConnectableIconView.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/layout/places.h"
#include "processing/gui/showException.h"
#include "processing/undoRedo/commands/AddElement.h"
#include "processing/undoRedo/commands/AssignTrigger.h"
#include "processing/undoRedo/commands/CreateDeleteConnection.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"
#include "processing/undoRedo/commands/DeleteMissingStep.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QClipboard>
#include <QFileDialog>
#include <QGraphicsEffect>
#include <QGraphicsPixmapItem>
#include <QGraphicsProxyWidget>
#include <QGraphicsSceneContextMenuEvent>
#include <QGuiApplication>
#include <QInputDialog>
#include <QMenu>
#include <QMessageBox>
#include <QPainter>
#include <QScrollBar>
#include <QSvgGenerator>
#include <boost/property_tree/json_parser.hpp>
#include <list>

namespace lirka::proc::gui
{
using namespace undoRedo::commands;

// Deleting

void Scene::deleteSelectedElements(bool skipConfirmation)
{
  if (!selectedItems().isEmpty())
    deleteElements(selectedItems(), skipConfirmation);
}

// Asks at most once for the whole list, and not at all if no item demands it. "No" is the default
// button, so a hasty Enter keeps the elements, and nothing but an explicit "Yes" returns true from
// the dialog.
bool Scene::confirmDeletion(const Items& items) const
{
  // Items that are no GraphicsBase, such as lines, never cause the question by themselves.
  const auto mustAsk = [](const QGraphicsItem* item) {
    const auto* const base = dynamic_cast<const GraphicsBase*>(item);
    return base && base->manualDeletionRequiresConfirmation();
  };
  return std::none_of(items.begin(), items.end(), mustAsk)
         || QMessageBox::question(mMainWindow, "Really delete the selected elements?",
                                  "Do you really want to delete the selected element(s)? (Hold CTRL when deleting to "
                                  "suppress this dialog)",
                                  QMessageBox::Yes | QMessageBox::No, QMessageBox::No)
              == QMessageBox::Yes;
}

namespace
{
/// Steps may exchange their slots, and so their lines, while users are asked about these.
QList<QGraphicsItem*> listPresent(const QList<QGraphicsItem*>& items, const QGraphicsScene& scene)
{
  // The given pointers may dangle after a dialog, so they are only compared with those the scene
  // still holds and not dereferenced. The order of the given list is kept.
  const QList<QGraphicsItem*> all = scene.items();
  const std::set<QGraphicsItem*> present(all.begin(), all.end());
  QList<QGraphicsItem*> left;
  std::copy_if(items.begin(), items.end(), std::back_inserter(left),
               [&](QGraphicsItem* item) { return present.count(item) > 0; });
  return left;
}

/// Such lines go with the elements.
bool endsAtAny(const Connection& line, const std::set<const QGraphicsItem*>& elements)
{
  // Climbs from both ends through their parents. A line at a slot of a step within a group is thus
  // found when just the group is among the elements: slot, step, group.
  for (const QGraphicsItem* end : {line.getSource(), line.getTarget()})
    for (; end; end = end->parentItem())
      if (elements.count(end))
        return true;
  return false;
}

/// All made before the first one deletes other items
std::vector<std::unique_ptr<undoRedo::UndoCommand>>
makeDeletions(const QList<QGraphicsItem*>& items, const std::vector<const Element*>& elements, Scene* scene)
{
  // Elements arrive in a list of their own, already reduced to the outermost ones. The loop below
  // sorts out the other kinds, and items that fit none of them are passed over without a word.
  const std::set<const QGraphicsItem*> elementItems(elements.begin(), elements.end());
  std::vector<std::unique_ptr<undoRedo::UndoCommand>> commands;
  std::vector<const Connection*> lines;
  Notes notes;
  for (QGraphicsItem* item : items)
    if (const auto* const missing = dynamic_cast<const MissingStepItem*>(item))
      commands.push_back(std::make_unique<DeleteMissingStep>(*missing, scene));
    else if (const auto* const note = dynamic_cast<const StickyNote*>(item))
      notes.push_back(note->getLook());
    else if (const auto* const line = dynamic_cast<const Connection*>(item);
             line && line->isDeleteable() && !endsAtAny(*line, elementItems))
      lines.push_back(line);
  // Notes are deleted by value: the command exchanges their looks for an empty list, so one
  // command covers them all, and undoing needs no pointers to the former items.
  if (!notes.empty())
    commands.push_back(std::make_unique<ExchangeState<Notes>>("Deleted notes", notes, Notes(), scene));
  if (!lines.empty())
    commands.push_back(std::make_unique<CreateDeleteConnection>(lines));
  if (!elements.empty())
    commands.push_back(std::make_unique<CreateDeleteElement>(elements, scene));
  return commands;
}
}

// Drops lines from the selection that touch none of the other selected items. With step A and the
// lines A-B and C-D selected, A-B stays and C-D goes. If nothing but lines and slots is selected,
// everything stays, or users could not select lines on their own.
void Scene::deselectLinesBetweenOthers()
{
  // Gathered completely before the second loop, since a line may come earlier in the selection
  // than the element at its end.
  std::set<const QGraphicsItem*> others;
  for (const QGraphicsItem* item : selectedItems())
    if (dynamic_cast<const GraphicsBase*>(item) && !dynamic_cast<const DataSlotItem*>(item)) // also a note
      others.insert(item);
  for (QGraphicsItem* item : selectedItems())
    if (const auto* const line = dynamic_cast<const Connection*>(item);
        line && !others.empty() && !endsAtAny(*line, others))
      item->setSelected(false);
}

// Runs twice when users are asked: the first round ends after the dialog, and the second, with
// skipConfirmation set, does the deletion.
void Scene::deleteElements(const Items& chosen, bool skipConfirmation)
{
  const Items items = withHidden(chosen);
  if (!skipConfirmation)
  {
    // The dialog runs an event loop in which items can vanish, hence the list is filtered again
    // before it is used.
    if (confirmDeletion(items))
      deleteElements(listPresent(items, *this), true);
    return;
  }
  // The commands are built while the chosen items still exist, as they read them in their
  // constructors. Pushing one at a time while still looking at items could meet some that an
  // earlier command has removed.
  auto commands = makeDeletions(items, listOutermost(items), this);
  if (commands.empty()) // as for a slot, or what another file holds
    return;
  selectNone(); // else the rest is looked at again with each item that goes
  // Ties the pushes below together, so that users undo the deletion in one step.
  const undoRedo::Macro macro("Deleted selected Elements");
  for (auto& command : commands)
    undoRedo::push(std::move(command));
}

// Keeps elements without a chosen ancestor, as a group takes its contents along. If group G and
// its step S are chosen, the result is G alone. Read-only elements are left out.
std::vector<const Element*> Scene::listOutermost(const Items& items)
{
  const std::set<const QGraphicsItem*> chosen(items.begin(), items.end());
  std::vector<const Element*> elements;
  for (const QGraphicsItem* item : items)
  {
    const QGraphicsItem* ancestor = item->parentItem();
    // Ends at null if no ancestor is chosen. A chosen ancestor rules the item out even if that
    // ancestor is itself read-only and so not listed.
    while (ancestor && !chosen.count(ancestor))
      ancestor = ancestor->parentItem();
    if (const auto* const element = dynamic_cast<const Element*>(item); element && !element->isReadOnly() && !ancestor)
      elements.push_back(element);
  }
  return elements;
}

// Menus

void Scene::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  if (auto* const pressed = dynamic_cast<GraphicsBase*>(mouseGrabberItem()))
    pressed->ungrabMouse(); // The menu takes the release, without which the next press would clear the selection.
  const bool isInContainer = getMainScene() != this;
  if (isInContainer && event->reason() == QGraphicsSceneContextMenuEvent::Mouse)
    event->setScreenPos(QCursor::pos()); // Qt takes containers to be elsewhere unless the view shows them at 100%.
  // Has to come before the count below: it may empty the selection, and then the clicked item gets
  // its own menu instead of the one for several items.
  dropSelectionUnlessClicked(event->scenePos());
  if (selectedItems().size() > 1)
    return multiItemContextMenuEvent(event);
  // Begins as refused, so that acceptance further down means that an item has shown its menu. If
  // none does, the menu of the scene itself follows.
  event->ignore();
  if (isInContainer)
    offerMenu(*event);
  else
    QGraphicsScene::contextMenuEvent(event);
  if (event->isAccepted())
    return;
  QMenu menu;
  menu.addAction("import group from file ...", [this] { importGroup(false); });
  menu.addAction("link group from file ...", [this] { importGroup(true); });
  menu.addAction("import step from file ...", [this] { importStep(); });
  // At this point the menu holds just the three imports. Actions added before this loop would be
  // disabled along with them in a linked group.
  for (QAction* import : menu.actions()) // Only its own file tells what a linked group holds.
    import->setEnabled(!mRootGroup->getGroup()->isDefinedElsewhere());
  menu.addSeparator();
  menu.addAction("add sticky note", [this] { addStickyNote(); })
    ->setEnabled(!mMainScene); // Files keep only those of the whole architecture.
  menu.addAction("copy coordinates", [this] {
    QGuiApplication::clipboard()->setText(QString("%1, %2").arg(mLastMousePosition.x()).arg(mLastMousePosition.y()));
  });
  // The same entry switches the mode on and off again.
  if (mIsPositioningSlots)
    menu.addAction("move output data slots",
                   [this] { mMode = mMode == MODE_MOVE_OUTPUT_SLOTS ? MODE_SELECT : MODE_MOVE_OUTPUT_SLOTS; });
  menu.exec(event->screenPos());
  event->accept();
}

/// To the items at the place in the scene, where Qt looks for those at the place on the screen.
void Scene::offerMenu(QGraphicsSceneContextMenuEvent& event)
{
  // Qt lists the topmost item first. Each one gets the position in its own coordinates, and the
  // event is marked accepted before sending, because items decline by ignoring it. The search then
  // goes on with the item below.
  for (QGraphicsItem* item : items(event.scenePos()))
  {
    event.setPos(item->mapFromScene(event.scenePos()));
    event.accept();
    if (!sendEvent(item, &event) || event.isAccepted())
      return;
  }
}

/// Who opens the menu of an element, a note or a line means that one: "delete" would delete others.
void Scene::dropSelectionUnlessClicked(const QPointF& scenePosition)
{
  // Slots are skipped, so that a click on one counts for the element beneath it. The root group
  // counts as background: a click there leaves the selection as it is.
  const Items under = items(scenePosition);
  const auto clicked = std::find_if(under.begin(), under.end(), [](const QGraphicsItem* item) {
    return (dynamic_cast<const GraphicsBase*>(item) && !dynamic_cast<const DataSlotItem*>(item))
           || dynamic_cast<const Connection*>(item) || dynamic_cast<const ConnectionAnchor*>(item);
  });
  if (clicked != under.end() && *clicked != mRootGroup.get() && !(*clicked)->isSelected())
    selectNone();
}

// Offers what makes sense for several items at once. Elements that are not looped are ignored for
// the assignment, and if none is left the submenu stays visible but disabled.
void Scene::multiItemContextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  std::vector<ConnectablePtr> looped;
  // A set, so its size tells whether the looped elements share one trigger.
  std::set<LoopedTriggerPtr> threads;
  for (QGraphicsItem* item : selectedItems())
    if (auto* const connectable = dynamic_cast<Connectable*>(item))
      if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(connectable->getConnectable());
          triggerable && triggerable->isLooped())
      {
        looped.push_back(connectable->getConnectable());
        threads.insert(triggerable->getLoopedTrigger());
      }
  const auto assign = [this, looped](const TriggerPtr& trigger) {
    undoRedo::push(std::make_unique<undoRedo::commands::AssignTrigger>(looped, trigger, this));
  };
  QMenu menu;
  menu.addAction("delete", [this] { deleteSelectedElements(false); });
  QMenu* const triggers = menu.addMenu("assign to trigger");
  triggers->setEnabled(!looped.empty());
  // The present trigger is passed on only if it is the same for all: two steps on one trigger pass
  // that one, two steps on different triggers pass nothing.
  if (!looped.empty())
    Connectable::buildConnectTriggerMenu(triggers, mRootGroup.get(), assign,
                                         threads.size() == 1 ? std::optional(*threads.begin()) : std::nullopt);
  menu.exec(event->screenPos());
  event->accept();
}

// Imports

QString Scene::chooseFile(const QString& title) const
{
  // The dialog opens in the directory stored in the settings. It yields an empty string when
  // cancelled, which the importing methods test for.
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  return QFileDialog::getOpenFileName(mMainWindow, title,
                                      (settings->lastArchitectureLoadDialogDirectory()->getValue().path()),
                                      "json (*.json)", nullptr, QFileDialog::DontUseNativeDialog);
}

// Lists the entries below the given kind and lets users pick one. The empty result stands both for
// a file without such entries, after a warning, and for a cancelled dialog. An unreadable file
// throws, which the callers catch.
std::string Scene::chooseElement(const QString& fileName, const std::string& kind) const
{
  lirka::aux::ConfigurationNode file;
  boost::property_tree::read_json(fileName.toStdString(), file);
  QStringList names;
  // get_child returns a reference to this default if the kind is missing, so it must outlive the
  // loop; a temporary would not.
  static const lirka::aux::ConfigurationNode nothing;
  // Groups are stored under their names as keys, while other entries carry the name in a child. An
  // entry without that child throws.
  for (const auto& [key, element] : file.get_child(kind, nothing))
    names.push_back(QString::fromStdString(kind == "groups" ? key : element.get<std::string>("name")));
  if (names.isEmpty())
  {
    const QString what = QString::fromStdString(kind);
    QMessageBox::warning(mMainWindow, "No " + what + " found", "Could not find any " + what + " in file " + fileName);
    return "";
  }
  // The returned text alone does not tell a cancelled dialog from a choice, but this flag does.
  bool isChosen = false;
  const QString request = "Select an element to add to your architecture."; // too long for the title of a small window
  const QString name = QInputDialog::getItem(mMainWindow, request, request, names, 0, false, &isChosen);
  return isChosen ? name.toStdString() : "";
}

// The element goes into the group this scene shows, at the place where the mouse was last seen.
void Scene::importElement(const QString& text, const std::function<ElementPtr(const GroupPtr&)>& add)
{
  runAddition(std::make_unique<AddElement>(text, add, mRootGroup->getGroup(), this, mLastMousePosition));
}

// Pushes the command and then reports what went wrong in it. A failure does not take the command
// back, as the message says.
void Scene::runAddition(std::unique_ptr<AddElement> edit)
{
  // Must be fetched before the push, which takes the command away and leaves the pointer null.
  const auto failure = edit->getFailure();
  undoRedo::push(std::move(edit));
  // Thrown anew just to make it the current exception, which is what the message shows.
  try
  {
    if (*failure)
      std::rethrow_exception(*failure);
  }
  catch (...)
  {
    showCurrentException("The rest has been added.");
  }
}

// The try block spans the whole body, so that errors in reading the file are shown as well and do
// not escape into the event handling of Qt.
void Scene::importGroup(bool link)
try
{
  // A cancelled file dialog skips the second dialog, and both ways of cancelling end in an empty
  // name.
  const QString file = chooseFile("Select from which file to load a group");
  const std::string name = file.isEmpty() ? "" : chooseElement(file, "groups");
  if (name.empty())
    return;
  // Name and file are captured by copy, so the function does not depend on the locals of this
  // call.
  importElement(link ? "Linked group" : "Imported group", [=](const GroupPtr& root) {
    return link ? root->createLinkedGroup(name, file.toStdString())
                : root->importGroupFromFile(name, lirka::aux::Path(file.toStdString()));
  });
}
catch (...)
{
  showCurrentException("Could not import the group.");
}

void Scene::importStep()
try
{
  const QString file = chooseFile("Select from which file to load a step");
  const std::string name = file.isEmpty() ? "" : chooseElement(file, "steps");
  if (!name.empty())
    importElement("Imported step",
                  [=](const GroupPtr& root) { return root->importStepFromFile(name, file.toStdString()); });
}
catch (...)
{
  showCurrentException("Could not import the step.");
}

// The whole scene

void Scene::snapAllItemsToGrid()
{
  if (!lirka::aux::Singleton<Settings>::getInstance()->snapToGrid())
    return;
  // Taken before anything moves; the command needs the places from before and after, and turns the
  // whole snapping into one step of undo.
  const layout::Arrangement former(*this);
  for (QGraphicsItem* item : items()) // Other files tell where the contents of linked groups lie.
    if (auto* const base = dynamic_cast<GraphicsBase*>(item);
        base && !base->isReadOnly() && !dynamic_cast<DataSlotItem*>(item))
      base->snapToGrid();
  // Drag nodes belong to their lines and are not covered by the loop above. The source decides
  // whether a line may be changed.
  for (const Connection* line : listLines(*this))
    if (!line->getSource()->isReadOnly())
      for (ConnectionAnchor* anchor : line->getConnectionAnchorPoints())
        anchor->snapToGrid();
  undoRedo::commands::changeState("Snapped everything to the grid", former, layout::Arrangement(*this), this);
}

namespace
{
/// Shadows would draw everything as pictures of the screen, too coarse for paper.
void showShadows(const QGraphicsScene& scene, bool show)
{
  for (const QGraphicsItem* item : scene.items())
    if (QGraphicsEffect* const shadow = item->graphicsEffect())
      shadow->setEnabled(show);
}

/// As the text of a full note and the group in a container
bool showsOnlyAPart(const QGraphicsProxyWidget& window)
{
  // A bar with the range 0 to 0 has nothing to scroll, one with 0 to 40 hides something. Proxies
  // without a widget have no bars and so count as fully shown.
  const auto bars = window.widget() ? window.widget()->findChildren<QScrollBar*>() : QList<QScrollBar*>();
  return std::any_of(bars.begin(), bars.end(), [](const QScrollBar* bar) { return bar->maximum() > bar->minimum(); });
}

/// Stands for a window in files that can cut off nothing, and so would also show what lies outside of it.
class PictureOfWindow
{
public:
  // Draws the widget into a pixmap that takes its place beside it: same parent, position and
  // depth. The window is only made transparent, and the destructor shows it again.
  explicit PictureOfWindow(QGraphicsProxyWidget* window) : mWindow(window), mPicture(window->parentItem())
  {
    // A widget of 200 x 100 gives a pixmap of 800 x 400, which the scale of 1/4 below brings back
    // to 200 x 100, but with four times the detail.
    constexpr int SHARPNESS = 4;
    QPixmap pixmap(window->widget()->size() * SHARPNESS);
    pixmap.setDevicePixelRatio(SHARPNESS);
    window->widget()->render(&pixmap);
    // The ratio is needed while the widget is rendered, so that it fills the larger pixmap. Left
    // at 4, it would shrink the picture a second time along with the scale.
    pixmap.setDevicePixelRatio(1);
    mPicture.setPixmap(pixmap);
    mPicture.setScale(1. / SHARPNESS);
    mPicture.setPos(window->pos());
    mPicture.setZValue(window->zValue());
    window->setOpacity(0);
  }
  ~PictureOfWindow() { mWindow->setOpacity(1); }

private:
  QGraphicsProxyWidget* const mWindow;
  QGraphicsPixmapItem mPicture;
};
}

// Saves the selection, strips the scene of what is meant for the screen, writes, and restores
// both. The exception comes last, so the scene looks as before even if the file could not be
// written.
void Scene::exportSvg(const QString& fileName)
{
  const Items selected = selectedItems();
  deselectFor(nullptr); // Its frames, handles and thick lines would only puzzle those who see the picture.
  showShadows(*this, false);
  const bool isWritable = writeSvg(fileName);
  showShadows(*this, true);
  if (!selected.isEmpty()) // else a container's contents may be
    select(selected);
  if (!isWritable)
    LIRKA_THROW(lirka::aux::InvalidPathException, "Could not write the file \"" + fileName.toStdString() + "\".");
}

// Returns false if the painter cannot start on the file. The preparations are reverted either way:
// the icons explicitly, the windows as the list of pictures is destroyed.
bool Scene::writeSvg(const QString& fileName)
{
  std::vector<ConnectableIconView*> icons;
  // A list, because its elements stay where they are. Pictures can be neither copied nor moved,
  // which a growing vector would require.
  std::list<PictureOfWindow> pictures;
  // Goes through a copy of the list of items, so pictures added to the scene on the way are not
  // visited.
  for (QGraphicsItem* item : items())
    if (auto* const icon = dynamic_cast<ConnectableIconView*>(item))
      icons.push_back(icon);
    else if (auto* const window = dynamic_cast<QGraphicsProxyWidget*>(item); window && showsOnlyAPart(*window))
      pictures.emplace_back(window);
  for (ConnectableIconView* icon : icons)
    icon->prepareSvgExport();
  constexpr int MARGIN = 5; // for the pens
  // Rounded outwards to whole numbers first: bounds from 0.5 to 99.2 become 0 to 100 and, with the
  // margin, -5 to 105.
  const QRect area = getVisibleBounds().toAlignedRect().adjusted(-MARGIN, -MARGIN, MARGIN, MARGIN);
  QSvgGenerator generator;
  generator.setFileName(fileName);
  generator.setSize(area.size());
  generator.setViewBox(area);
  generator.setResolution(mView->logicalDpiX()); // else texts would be smaller than in the view
  QPainter painter;
  const bool isWritable = painter.begin(&generator);
  if (isWritable)
    render(&painter, area, area); // where the file's view box looks
  painter.end();
  for (ConnectableIconView* icon : icons)
    icon->unprepareSvgExport();
  return isWritable;
}
}
