/*
 * Builds the menu bar and the tool bar of the main window and opens the dialogs behind some of the
 * entries. The menu builders run first and keep in members those actions that are needed
 * elsewhere; the tool bar then shows the same action objects, so an entry and its button share
 * icon, tip, check mark and enabled state. Most entries lead straight to a slot, others to a
 * lambda that asks for the group or scene at the moment of the click. The undo stack, the find
 * dialog, the processing drawer and the docks are read while building, so they must exist by then.
 * Some dialogs block until they are closed, some delete themselves on closing, and the experiment
 * dialog is kept for reuse.
 */
#include "auxiliaries/gui/PluginManagerDialog.h"
#include "auxiliaries/systemFunctions.h"
#include "processing/devices/gui/RobotManager.h"
#include "processing/gui/AdvancedParameterLinker.h"
#include "processing/gui/ArchitectureScriptEditor.h"
#include "processing/gui/ExperimentDialog.h"
#include "processing/gui/FindDialog.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/OneTimeMessageDialog.h"
#include "processing/gui/PerformanceOverview.h"
#include "processing/gui/Settings.h"
#include "processing/gui/SettingsDialog.h"
#include "processing/gui/View.h"
#include "processing/gui/fitIntoScreen.h"
#include "processing/gui/sharedIcon.h"
#include "processing/undoRedo/UndoStack.h"

#include <QMenuBar>
#include <QMessageBox>
#include <QToolBar>

namespace lirka::proc::gui
{
namespace
{
/// Where the icons of actions are, of which some have one for each state.
QIcon icon(const QString& name, const QString& nameWhenOn = "")
{
  QIcon icon(":/toolbaricons/" + name + ".svg");
  // Without a second name, the same picture serves both states. With one, Qt picks the file by the
  // check mark of the action, so no slot has to swap icons.
  if (!nameWhenOn.isEmpty())
    icon.addFile(":/toolbaricons/" + nameWhenOn + ".svg", QSize(), QIcon::Normal, QIcon::On);
  return icon;
}

// Hands back the action that it got, so that a call can be wrapped around addAction or addSwitch
// and the result still be assigned to a member.
QAction* withTip(QAction* action, const QString& toolTip)
{
  action->setToolTip(toolTip);
  return action;
}

/// An action that is on or off.
template<class Receiver, class Slot>
QAction* addSwitch(QMenu* menu, const QIcon& icon, const QString& text, const Receiver* receiver, Slot slot,
                   const QKeySequence& shortcut = {})
{
  QAction* const action = menu->addAction(icon, text);
  action->setCheckable(true);
  action->setShortcut(shortcut);
  // The signal is toggled, not triggered, so the slot also runs when code changes the check mark,
  // not just on a click. Passing the receiver ends the connection when that object is destroyed,
  // which matters for lambdas that capture it.
  QObject::connect(action, &QAction::toggled, receiver, slot);
  return action;
}
}

// The order of the calls is the order of the menus in the bar. The tool bar has to come last,
// since it reads action pointers that the file, edit, view, simulation, robots and windows menus
// set.
void Ide::buildMenus()
{
  buildFileMenu();
  buildEditMenu();
  buildViewMenu();
  buildSimulationMenu();
  buildRobotsMenu();
  buildToolsMenu();
  buildScriptingMenu();
  buildWindowsMenu();
  buildHelpMenu();
  buildToolBar();
}

void Ide::buildFileMenu()
{
  QMenu* const menu = menuBar()->addMenu("File");
  menu->addAction("New", this, &Ide::newFile);
  menu->addSeparator();
  mpActionSave = menu->addAction(icon("save"), "Save", this, &Ide::save, QKeySequence("Ctrl+S"));
  mpActionSaveAs = menu->addAction("Save as...", this, &Ide::saveAs, QKeySequence("Ctrl+Shift+S"));
  menu->addAction("Export as XML..", this, &Ide::exportXML);
  menu->addAction("Import from XML..", this, &Ide::importXML);
  mpActionLoad = withTip(menu->addAction(icon("open"), "Open file...", this, &Ide::load, QKeySequence("Ctrl+O")),
                         "Load an architecture file");
  QMenu* const recent = menu->addMenu("Recent files");
  // The action that stands for the whole submenu is kept, since disabling it locks all recent
  // files at once while an experiment runs.
  mpRecentFiles = recent->menuAction();
  // Filled each time just before it opens, so the list need not be kept up to date in between.
  connect(recent, &QMenu::aboutToShow, this, &Ide::fillRecentFilesList);
  menu->addSeparator();
  menu->addAction("Save serializable data...", this, &Ide::saveSerializableDataAs);
  menu->addAction("Load serializable data...", this, &Ide::loadSerializableData);
  menu->addSeparator();
  menu->addAction("Save canvas...", this, &Ide::exportSvg);
  menu->addSeparator();
  // Takes the same way as the close button of the window, so a close event can still refuse it.
  menu->addAction("Exit", this, &QWidget::close);
}

void Ide::buildEditMenu()
{
  QMenu* const menu = menuBar()->addMenu("Edit");
  // The stack itself is the receiver of undo and redo, without a detour through the window.
  // Whether both can be clicked is decided in updateControls, together with start and reset.
  mpActionUndo = menu->addAction(icon("undo"), "Undo", pUndoStack, &QUndoStack::undo, QKeySequence("Ctrl+Z"));
  mpActionRedo = menu->addAction(icon("redo"), "Redo", pUndoStack, &QUndoStack::redo, QKeySequence("Ctrl+Y"));
  menu->addSeparator();
  menu->addAction("Copy", this, &Ide::copy, QKeySequence("Ctrl+C"));
  // The lambda calls paste without arguments, so the checked flag that a triggered action sends
  // along does not reach it.
  menu->addAction(
    "Paste", this, [this] { paste(); }, QKeySequence("Ctrl+V"));
  menu->addAction("Copy step configuration", this, &Ide::copyStepConfiguration, QKeySequence("Ctrl+Shift+C"));
  menu->addAction("Paste step configuration", this, &Ide::pasteStepConfiguration, QKeySequence("Ctrl+Shift+V"));
  menu->addAction("Duplicate", this, &Ide::duplicateSelected, QKeySequence("Ctrl+D"));
  menu->addAction("Select All", this, &Ide::selectAll, QKeySequence("Ctrl+A"));
  menu->addSeparator();
  withTip(menu->addAction("Find", mpFindDialog, &FindDialog::ask, QKeySequence("Ctrl+F")), "Find a step");
}

void Ide::buildViewMenu()
{
  QMenu* const menu = menuBar()->addMenu("View");
  mpActionShowHideGrid = withTip(addSwitch(menu, icon("grid"), "Toggle grid", this, &Ide::toggleGrid),
                                 "Toggles the grid in the architecture pane. Steps will align to this grid.");
  // The scene is fetched on the click rather than captured here, so the entry acts on whichever
  // scene the drawer has by then.
  mpActionAutoSnapAll = withTip(menu->addAction(icon("snap_to_grid"), "Snap everything to the grid", this,
                                                [this] { mpProcessingDrawer->getScene()->snapAllItemsToGrid(); }),
                                "Automatically snaps all steps and drag-nodes to the current grid.");
  mpActionToggleSmartConnections =
    withTip(addSwitch(menu, icon("standard_connections", "smart_connections"), "Toggle smart connections", this,
                      [this](bool isSmart) { mGroup->toggleSmartConnectionMode(isSmart); }),
            "toggle smart connections");
  mpActionToggleTriggerColor =
    withTip(addSwitch(
              menu, icon("show_trigger_colors"), "Colorize steps by thread", this,
              [this](bool isShown) { mGroup->toggleTriggerColors(isShown); }, QKeySequence("Ctrl+Shift+T")),
            "Hide/show thread association via colors");
  withTip(addSwitch(
            menu, QIcon(), "Toggle threads", this,
            [this](bool isShown) {
              isShown ? mpProcessingDrawer->showTriggerConnections() : mpProcessingDrawer->hideTriggerConnections();
            },
            QKeySequence("Ctrl+T")),
          "Hide/show threads with lines to the elements that they drive");
}

void Ide::buildRobotsMenu()
{
  QMenu* const menu = menuBar()->addMenu("Robots");
  mpActionShowRobotManager = withTip(
    menu->addAction(icon("robot_manager"), "Robot manager...", this, &Ide::showRobotManager, QKeySequence("Ctrl+M")),
    "Open the Robot Manager");
  mpActionBrakeAllRobots = withTip(menu->addAction(icon("brakeall"), "Brake all robots", this, &Ide::brakeAllRobots),
                                   "Brake all connected robotic components (slowly)");
}

void Ide::buildToolsMenu()
{
  QMenu* const menu = menuBar()->addMenu("Tools");
  // One overview is created along with the menu, and a click merely shows it. The drawer is handed
  // over right here, so it must have been created before the menus.
  menu->addAction("Performance overview...", new PerformanceOverview(this, mpProcessingDrawer), &QWidget::show);
  menu->addAction("Parameter linking...", this, [this] {
    AdvancedParameterLinker linker(mGroup->getGroup(), this);
    linker.exec();
    // Read after exec has returned, when the dialog is closed but still alive on the stack.
    // Closing it without a modification leaves the architecture unmarked.
    if (linker.isWindowModified())
      architectureChanged();
  });
  addSwitch(menu, QIcon(), "Enable data slot positioning (experimental)", this,
            [this](bool isOn) { mpProcessingDrawer->getScene()->setDataSlotPositioningEnabled(isOn); });
  menu->addSeparator();
  // The temporary dialog lives until exec returns, hence until the user closes it.
  menu->addAction("Manage plugins...", this, [this] { lirka::aux::gui::PluginManagerDialog(this).exec(); });
  menu->addSeparator();
  menu->addAction("Plot Recording Tool", this, &Ide::showPlotRecordingTool);
  menu->addSeparator();
  // Called at this point so that what it adds stands between the separator and the settings.
  buildTools(menu);
  menu->addAction(icon("settings"), "Settings...", this, &Ide::showSettingsDialog);
}

void Ide::buildScriptingMenu()
{
  QMenu* const menu = menuBar()->addMenu("Scripting");
  withTip(menu->addAction("Experiments...", this, &Ide::showExperimentDialog), "Framwork for starting experiments");
  menu->addAction("C++ scripts...", this, [this] {
    auto* const editor = new ArchitectureScriptEditor(mGroup, this);
    // Each click opens another editor that does not block the window, so several can be open at
    // once. Nothing here keeps a pointer to them; closing one also frees it.
    editor->setAttribute(Qt::WA_DeleteOnClose);
    connect(mpProcessingDrawer->getScene(), &QObject::destroyed, editor, &QWidget::close); // with its architecture
    editor->show();
  });
}

void Ide::buildWindowsMenu()
{
  QMenu* const menu = menuBar()->addMenu("Windows");
  mpActionClosePlots =
    withTip(menu->addAction(icon("close_all_plots"), "Close all plots", this, &Ide::closePlots, QKeySequence("Ctrl+P")),
            "Closes all plots");
  mpActionToggleVisibilityOfPlots =
    withTip(addSwitch(menu, icon("toggle_visibility_of_plots"), "Toggle visibility of plots", this,
                      &Ide::toggleVisibilityOfPlots, QKeySequence("Ctrl+H")),
            "Hide/show all open plots");
  menu->addSeparator();
  menu->addAction("Add a camera of the scene visualisation...", this, [this] { mGroup->openSceneViewer(); });
  mpMenuArchitecturePlots = menu->addMenu("Architecture widgets");
  // Rebuilt on opening, since the widgets of an architecture can come and go while the menu
  // exists.
  connect(mpMenuArchitecturePlots, &QMenu::aboutToShow, this, &Ide::updateArchitectureWidgetsMenu);
  menu->addSeparator();
  mpActionLockUIPositions =
    withTip(addSwitch(menu, sharedIcon("lock_unlocked", "lock_locked"), "Lock UI positions", this, &Ide::lockUI),
            "Locks/unlocks the position of UI elements such as the log, the elements tab and so on.");
  menu->addSeparator();
  // Each dock brings its own checkable action, which Qt keeps in step with the dock even when it
  // is closed by its own button. No slot or stored pointer is needed.
  for (const QDockWidget* dock : {mpItemsWidget, mpPropertiesWidget, mpLogWidget})
    menu->addAction(dock->toggleViewAction());
}

void Ide::buildHelpMenu()
{
  QMenu* const menu = menuBar()->addMenu("Help");
  menu->addAction("Recent major changes...", this, &Ide::showRecentNotifications);
  menu->addSeparator();
  menu->addAction("About...", this, &Ide::showAboutDialog);
}

void Ide::buildToolBar()
{
  mpToolBar = addToolBar("Tools");
  // QMainWindow recognises tool bars by their object name when it saves and restores its layout,
  // so a changed name would no longer match a stored state.
  mpToolBar->setObjectName("mpToolBar");
  mpToolBar->setIconSize(QSize(20, 20));
  mpToolBar->addActions({mpActionLoad, mpActionSave, mpActionUndo, mpActionRedo});
  mpToolBar->addSeparator();
  mpToolBar->addActions({mpActionStartPauseSimulation, mpActionResetSimulation, mpThreadsSingleStep});
  mpToolBar->addSeparator();
  // Creates the mode box, the batch check box, the slider and the spin box. updateControls uses
  // most of them unchecked, so it must not run before this call.
  buildSimulationControls(mpToolBar);
  mpToolBar->addSeparator();
  mpToolBar->addActions({mpActionRecord, mpActionSnapshot});
  mpToolBar->addSeparator();
  mpToolBar->addActions({mpActionToggleTriggerColor});
  mpToolBar->addSeparator();
  // The list is read once, here. A tool that is appended to it later would not get a button.
  mpToolBar->addActions(mToolBarTools);
  mpToolBar->addSeparator();
  mpToolBar->addActions({mpActionToggleVisibilityOfPlots, mpActionClosePlots});
  mpToolBar->addSeparator();
  buildPlotGroupControls(mpToolBar);
  mpToolBar->addSeparator();
  mpToolBar->addActions({mpActionShowRobotManager, mpActionBrakeAllRobots});
}

// Dialogs

void Ide::showExperimentDialog()
{
  // Created on first use and kept afterwards, so closing and reopening shows the same dialog
  // again.
  if (!mpExperimentDialog)
    mpExperimentDialog = std::make_unique<ExperimentDialog>(this);
  mpExperimentDialog->updateGroup(); // Steps may have got another dimension.
  // Clears just the minimized bit and keeps the others: a dialog that was maximized and then
  // minimized has 2 | 1 = 3, which becomes 2, so it comes back maximized.
  mpExperimentDialog->setWindowState(mpExperimentDialog->windowState() & ~Qt::WindowMinimized);
  mpExperimentDialog->show();
  // Showing a dialog that is already visible has no effect, so it is also raised and activated in
  // case it lies behind other windows.
  mpExperimentDialog->raise();
  mpExperimentDialog->activateWindow();
}

void Ide::showRobotManager()
{
  auto* const dialog = new QDialog(this);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle("lirka - robot manager");
  // Created without a parent. The layout of the dialog makes it a child of the dialog, so it is
  // deleted along with it on closing.
  auto* const manager = new lirka::proc::dev::gui::RobotManager;
  (new QVBoxLayout(dialog))->addWidget(manager);
  connect(manager, &lirka::proc::dev::gui::RobotManager::closeRobotManager, dialog, &QWidget::close);
  connect(manager, &lirka::proc::dev::gui::RobotManager::robotsChanged, this, &Ide::architectureChanged);
  // The wanted height is set first and then fitted to the screen, both before showing, so the
  // dialog does not visibly jump.
  dialog->resize(dialog->sizeHint().width(), 800);
  fitIntoScreen(*dialog);
  dialog->show();
}

void Ide::showSettingsDialog()
{
  auto* const dialog = new SettingsDialog(this);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->show();
}

void Ide::showAboutDialog()
{
  // Both arguments are HTML, as are the tags around the text, because the message box recognises
  // rich text by itself and would ignore plain line breaks in it.
  const std::string text = lirka::aux::getLirkaConfigurationInfo("<hr />", "<br />");
  QMessageBox::about(this, "About", "<center>" + QString::fromStdString(text) + "</center>");
}

void Ide::showRecentNotifications()
{
  const auto messages = lirka::aux::Singleton<Settings>::getInstance()->getRecentOneTimeMessages();
  OneTimeMessageDialog(messages, false, this).exec();
}
}
