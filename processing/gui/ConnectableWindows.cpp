/*
 * Opens and keeps track of the windows that belong to an item, and fills the context menu that
 * steps and groups share. Plots go from showPlots through addPlotWidget to createDockWidget, which
 * hands the new window to adoptWindows; the properties window joins at createDockWidget. The list
 * of windows holds guarded pointers, because users can close a window at any time. It is kept by
 * the item in the main scene, if there is one for the element. Menu entries run later, so they
 * capture slots and plot definitions by value, and those that alter the element or its look push a
 * command to the history.
 */
#include "auxiliaries/gui/PlotManager.h"
#include "auxiliaries/gui/plainMenuText.h"
#include "processing/Connectable.h"
#include "processing/ElementDeclaration.h"
#include "processing/PlotData.h"
#include "processing/Triggerable.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Group.h"
#include "processing/gui/PlotDockWidget.h"
#include "processing/gui/PlotWidget.h"
#include "processing/gui/Scene.h"
#include "processing/gui/View.h"
#include "processing/gui/showException.h"
#include "processing/undoRedo/commands/AssignTrigger.h"
#include "processing/undoRedo/commands/ChangeConnectable.h"
#include "processing/undoRedo/commands/ChangeLook.h"

#include <QCursor>
#include <QFileDialog>
#include <QMainWindow>
#include <QMenu>

namespace lirka::proc::gui
{
using lirka::aux::gui::PlotManager;

namespace
{
void addCaption(QMenu* menu, const lirka::aux::Enum& role)
{
  // A disabled entry in bold serves as the heading, between two separators.
  menu->addSeparator();
  QAction* const caption = menu->addAction(QString::fromStdString(role.prettyString()) + "s");
  QFont font = caption->font();
  font.setBold(true);
  caption->setFont(font);
  caption->setEnabled(false);
  menu->addSeparator();
}

PlotDataPtr plotDataOf(const DataSlot& slot, const std::string& plotClass)
{
  return boost::make_shared<PlotData>(slot.getRole(), slot.getName(), false, plotClass);
}

QString textOf(const DataSlotPtr& slot)
{
  return (slot->getData() ? "" : "[unconnected] ") + lirka::aux::gui::plainMenuText(slot->getText());
}

/// Users may choose any file, so that one which does not do is no fault of the editor.
void useFile(const QString& file, const std::string& failure, const std::function<void(const lirka::aux::Path&)>& use)
{
  // An empty name means that users cancelled the dialog, so nothing happens. Exceptions must end
  // here, since Qt does not let them pass through its event handling.
  try
  {
    if (!file.isEmpty())
      use(lirka::aux::Path(file.toStdString()));
  }
  catch (...)
  {
    showCurrentException(failure);
  }
}
}

// Windows

namespace
{
/// What users open in the container of a group stays when they close that, and comes back with the file.
Connectable& findOwnerOfWindows(Connectable& item)
{
  // An item without a scene, or whose element has no item in the main scene, owns its windows
  // itself.
  auto* const scene = dynamic_cast<Scene*>(item.scene());
  Element* const owner = scene ? scene->getMainScene()->getGraphicsItemFor(item.getElement()) : nullptr;
  return owner ? dynamic_cast<Connectable&>(*owner) : item;
}
}

QWidget* Connectable::createDockWidget(const QString& title, QWidget* content)
{
  // Handed over before anything is built, so that the list of windows and the jump button belong
  // to the owner.
  if (Connectable& owner = findOwnerOfWindows(*this); &owner != this)
    return owner.createDockWidget(title, content);
  auto* const window = new PlotDockWidget(title, mMainWindow);
  // Closing deletes the window, which turns its entry in mChildWidgets into null.
  window->setAttribute(Qt::WA_DeleteOnClose);
  // With no area allowed, the window cannot be docked into the main window.
  window->setAllowedAreas(Qt::NoDockWidgetArea);
  // The dock widget takes ownership of the content.
  window->setWidget(content);
  window->getJumpButton()->setVisible(scene() != nullptr); // The root group has no place to jump to.
  adoptWindows({window});
  return window;
}

void Connectable::adoptWindows(const std::vector<QPointer<QDockWidget>>& windows)
{
  for (const QPointer<QDockWidget>& window : windows)
    if (window)
    {
      // The cast relies on all windows in the list coming from createDockWidget, which makes no
      // other type.
      connect(static_cast<const PlotDockWidget*>(window.data())->getJumpButton(), &QAbstractButton::clicked, this,
              &Connectable::jumpToSource);
      mChildWidgets.push_back(window);
    }
  updatePlotTitles();
}

std::vector<QPointer<QDockWidget>> Connectable::releaseWindows()
{
  // Cuts only the connections to this item. Otherwise the button would still lead here after
  // another item has adopted the window.
  for (const QDockWidget* window : getChildWidgets())
    static_cast<const PlotDockWidget*>(window)->getJumpButton()->disconnect(this);
  // Entries of closed windows may be among them; adoptWindows skips these.
  return std::exchange(mChildWidgets, {});
}

std::vector<QDockWidget*> Connectable::getChildWidgets() const
{
  std::vector<QDockWidget*> open;
  for (const QPointer<QDockWidget>& window : mChildWidgets)
    if (window)
      open.push_back(window);
  return open;
}

void Connectable::updatePlotTitles()
{
  // Other contents keep their title, such as the properties window.
  for (QDockWidget* window : getChildWidgets())
    if (dynamic_cast<const PlotWidget*>(window->widget()))
      static_cast<PlotDockWidget*>(window)->setTitleLabelText(QString::fromStdString(getNameForTitle()));
}

void Connectable::closeAllPlots()
{
  // Runs over a copy of the list, so that deleting a window does not disturb the loop.
  for (QDockWidget* window : getChildWidgets())
    delete window;
  mChildWidgets.clear();
}

void Connectable::toggleVisibilityOfPlots(bool isVisible)
{
  for (QDockWidget* window : getChildWidgets())
  {
    window->setVisible(isVisible);
    if (!isVisible)
      continue;
    window->raise(); // Some window managers tell only then where it is, which the file keeps.
    window->activateWindow();
  }
}

void Connectable::jumpToSource()
{
  Scene* const scene = getArchitectureScene();
  if (!scene)
    return;
  scene->selectNone();
  // When the item is hidden, this can be another one that stands for it, so that one is selected
  // and centred.
  QGraphicsItem* const item = findVisible();
  item->setSelected(true);
  scene->getParentView()->centerOn(item);
}

void Connectable::openProperties()
{
  auto* const pane = new lirka::proc::aux::gui::Configurable;
  pane->display(mConnectable, isReadOnly());
  if (Scene* const scene = getArchitectureScene()) // Not all edits have a place in the history.
    connect(pane, &lirka::proc::aux::gui::Configurable::settingsChanged, scene->getMainScene(),
            &Scene::emitSceneChanged);
  QWidget* const window = createDockWidget("Properties", pane);
  window->resize(380, 500);
  window->show();
}

// Plots

void Connectable::showPlots(const std::vector<PlotDataPtr>& plotData)
{
  // Pixels for each plot: three columns and two rows open a window of 600 by 400 at the mouse
  // pointer.
  constexpr int SIZE = 200;
  auto* const plots = new PlotWidget(mConnectable, plotData);
  addPlotWidget(plots, QRect(QCursor::pos(), QSize(SIZE * plots->getColumnCount(), SIZE * plots->getRowCount())), true);
  emitChangedEventToScene(false);
}

void Connectable::addPlotWidget(PlotWidget* plots, const QRect& geometry, bool fitsTitle)
{
  auto* const window = static_cast<QDockWidget*>(createDockWidget(QString::fromStdString(getNameForTitle()), plots));
  window->setGeometry(geometry);
  // Only enlarges: a window of 200 by 200 with a title bar that wants 320 by 24 becomes 320 by
  // 200.
  if (fitsTitle)
    window->resize(window->size().expandedTo(window->titleBarWidget()->sizeHint()));
  window->show();
}

void Connectable::plotAll()
{
  std::vector<PlotDataPtr> all;
  // Slots without data are not left out here, although their single entries in the plot menu are
  // disabled.
  for (const lirka::aux::Enum& role : DataRole::type().list())
    for (const DataSlotPtr& slot : slotsOf(role))
      all.push_back(plotDataOf(*slot, ""));
  showPlots(all);
}

void Connectable::fillPlotMenu(QMenu* menu)
{
  QMenu* const plot = menu->addMenu(QIcon(":/menus/data.svg"), "plot");
  menu->addSeparator();
  fillDefinedPlots(menu);
  QMenu* const advanced = menu->addMenu(QIcon(":/menus/plot_advanced.svg"), "advanced plotting");
  // Sent to the owner, since the list of this item may be empty while plots of the element are
  // open.
  menu->addAction(QIcon(":/menus/close_all_plots.svg"), "close all plots", &findOwnerOfWindows(*this),
                  &Connectable::closeAllPlots);
  bool hasAny = false;
  for (const lirka::aux::Enum& role : DataRole::type().list())
  {
    addCaption(plot, role);
    addCaption(advanced, role);
    for (const DataSlotPtr& slot : slotsOf(role))
    {
      // The captured pointer keeps the slot alive as long as the entry exists.
      plot->addAction(textOf(slot), [this, slot] { showPlots({plotDataOf(*slot, "")}); })
        ->setEnabled(slot->getData() != nullptr);
      fillPlotClasses(advanced->addMenu(textOf(slot)), slot);
      hasAny = true;
    }
  }
  if (!hasAny)
    plot->addAction("no data")->setEnabled(false);
}

void Connectable::fillPlotClasses(QMenu* menu, const DataSlotPtr& slot)
{
  const auto data = slot->getData();
  // The classes on offer depend on the data, so without it the submenu stays empty and disabled.
  menu->setEnabled(data != nullptr);
  if (!data)
    return;
  const auto manager = lirka::aux::Singleton<PlotManager>::getInstance();
  PlotManager::Declarations declarations;
  manager->getPlotClassesFor(data, declarations);
  // The set drops class names that were declared more than once and sorts the rest.
  std::set<std::string> names;
  for (const auto& declaration : declarations)
    names.insert(declaration->getClassName());
  for (const std::string& name : names)
  {
    QAction* const action =
      menu->addAction(QString::fromStdString(name), [this, slot, name] { showPlots({plotDataOf(*slot, name)}); });
    // Asked for only within the loop, thus not for data that no plot class can show.
    if (name == manager->getDefaultDeclarationFor(data)->getClassName())
      menu->setDefaultAction(action);
  }
  if (names.empty())
    menu->addAction("no plots available")->setEnabled(false);
}

void Connectable::fillDefinedPlots(QMenu* menu)
{
  const auto add = [this](QMenu* target, const ElementDeclaration::PlotDefinition& plot) {
    // The definition is copied into the action, which may run long after the reference has gone.
    target->addAction(QIcon(QString::fromStdString(plot.getIconPath())), QString::fromStdString(plot.getName()),
                      [this, plot] { showPlots(plot.getData()); });
  };
  const auto addAll = [this](QMenu* target) {
    target->addAction(QIcon(":/menus/plot_all.svg"), "plot all", this, &Connectable::plotAll);
  };
  const auto& plots = mDeclaration->definedPlots();
  const auto standard = std::find_if(plots.begin(), plots.end(), [&](const ElementDeclaration::PlotDefinition& plot) {
    return plot.getName() == mDeclaration->getDefaultPlot();
  });
  // The entry at the top level is the default plot of the declaration, or all slots when no
  // defined plot has that name.
  if (standard == plots.end())
    addAll(menu);
  else
    add(menu, *standard);
  QMenu* const defined = menu->addMenu(QIcon(":/menus/plot.svg"), "defined plots");
  defined->setEnabled(standard != plots.end());
  addAll(defined);
  defined->addSeparator();
  for (const ElementDeclaration::PlotDefinition& plot : plots)
    add(defined, plot);
}

// The menu that steps and groups share

void Connectable::fillConnectableMenu(QMenu* menu)
{
  fillPlotMenu(menu);
  menu->addSeparator();
  QMenu* const threads = menu->addMenu("assign to thread");
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(mConnectable);
  // Only a looped element inside a group can be given a thread; the calls below rely on both.
  const bool canChoose = triggerable && triggerable->isLooped() && getGuiGroup() && !isReadOnly();
  threads->setEnabled(canChoose);
  if (canChoose)
    buildConnectTriggerMenu(
      threads, getGuiGroup(),
      [this](const TriggerPtr& trigger) {
        // The element changes through a command, so that the choice can be undone.
        undoRedo::push(std::make_unique<undoRedo::commands::AssignTrigger>(std::vector{mConnectable}, trigger,
                                                                           getArchitectureScene()));
      },
      triggerable->getLoopedTrigger());
  menu->addSeparator();
  menu->addAction(QIcon(":/menus/properties.svg"), "open properties widget", this, &Connectable::openProperties);
  menu->addSeparator();
  fillDataSerialization(menu->addMenu(QIcon(":/menus/save.svg"), "save/load data"));
  menu->addSeparator();
  fillDisplayStyleMenu(menu->addMenu(QIcon(":/menus/display_style.svg"), "display style"));
}

void Connectable::fillDataSerialization(QMenu* menu)
{
  for (const unsigned int role : {DataRole::OUTPUT, DataRole::BUFFER})
  {
    addCaption(menu, DataRole::type().get(role));
    // Counted for each role, so that one without serializable slots gets its own note even if the
    // other has some.
    bool hasAny = false;
    for (const DataSlotPtr& slot : slotsOf(role))
    {
      if (!slot->isSerializable())
        continue;
      hasAny = true;
      QMenu* const choices = menu->addMenu(lirka::aux::gui::plainMenuText(slot->getText()));
      choices->addAction("save ...", [this, slot] {
        useFile(QFileDialog::getSaveFileName(mMainWindow, "Select a file for saving"),
                "Could not save \"" + slot->getText() + "\" there.",
                [&](const lirka::aux::Path& path) { slot->writeDataToFile(path); });
      });
      choices->addAction("load ...", [this, slot] {
        useFile(QFileDialog::getOpenFileName(mMainWindow, "Select a file to load"),
                "This file was not saved from \"" + slot->getText() + "\", which keeps its values.",
                [&](const lirka::aux::Path& path) {
                  // Loading alters the element and therefore goes through the history, unlike
                  // saving. The push lies within useFile, which shows an exception that leaves it.
                  undoRedo::push(std::make_unique<undoRedo::commands::ChangeConnectable>(
                    *mConnectable, "Loaded data", [&](proc::Connectable&) { slot->readDataFromFile(path); },
                    getArchitectureScene()));
                });
      });
    }
    if (!hasAny)
      menu->addAction("No serializable slots.")->setEnabled(false);
  }
}

void Connectable::fillDisplayStyleMenu(QMenu* menu)
{
  menu->setEnabled(!isReadOnly());
  // Hiding in connections is not offered in this menu.
  for (const unsigned int mode : {DisplayMode::ICON_AND_TEXT, DisplayMode::ICON_ONLY})
  {
    QAction* const action =
      menu->addAction(QString::fromStdString(DisplayMode::type().get(mode).prettyString()), [this, mode = mode] {
        // The former mode is read when the entry is chosen, not when the menu is built. From
        // ICON_AND_TEXT to ICON_ONLY, the function sets 1 when isNew is true and 0 otherwise. It
        // works on the item passed to it, not on the captured one.
        undoRedo::push(std::make_unique<undoRedo::commands::ChangeLook>(
          *this, "Changed display style", [mode, former = getDisplayMode()](Element& item, bool isNew) {
            dynamic_cast<Connectable&>(item).setDisplayMode(isNew ? mode : former, true);
          }));
      });
    action->setCheckable(true);
    action->setEnabled(supportsDisplayMode(mode));
    // A mode that the item does not support is not ticked either, even if it is the current one.
    action->setChecked(supportsDisplayMode(mode) && mDisplayMode == mode);
  }
}
}
