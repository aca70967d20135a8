#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Settings.h"
#include "processing/gui/ArchitectureConsistencyCheck.h"
#include "processing/gui/AutoPositionStepsDialog.h"
#include "processing/gui/BoostControl.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/Settings.h"
#include "processing/gui/SimulationControl.h"
#include "processing/undoRedo/UndoStack.h"

#include <QAbstractButton>
#include <QDockWidget>
#include <QMenu>
#include <QProcess>
#include <QToolBar>
#include <QUndoView>

namespace lirka::proc::gui
{
struct Ide::OpenableDialog
{
  QString name;
  const char* settingsName; // of the record that keeps its place
  const char* icon;
  QKeySequence shortcut;
  bool isInToolBar;
  std::function<QWidget*()> create;
  std::function<void(QWidget*, const GroupItemPtr&)> setGroup = {}; // gets every architecture that is opened
  QDockWidget* dock = nullptr;                                      // null until it is first used
};

namespace
{
template<class Widget> QWidget* make() { return new Widget; }

template<class Widget> void give(QWidget* tool, const boost::shared_ptr<Group>& group)
{
  static_cast<Widget*>(tool)->setGroup(group);
}
}

/// A new tool is a widget with setGroup() and one line here.
void Ide::buildTools(QMenu* menu)
{
  const auto add = [&](const OpenableDialog& description) {
    const auto tool = std::make_shared<OpenableDialog>(description);
    mOpenableDialogs.push_back(tool);
    QAction* const action = menu->addAction(
      QIcon(tool->icon), tool->name + "...", this, [this, tool] { showTool(*tool); }, tool->shortcut);
    if (tool->isInToolBar)
      mToolBarTools.push_back(action);
  };
  add({"Thread control", "thread control", ":/toolbaricons/simulation_control.svg", QKeySequence("Shift+T"), true,
       &make<SimulationControl>, &give<SimulationControl>});
  add({"Auto-position steps",
       "auto position steps",
       ":/toolbaricons/auto_position_steps.svg",
       {},
       true,
       &make<AutoPositionStepsDialog>,
       &give<AutoPositionStepsDialog>});
  add({"Boost control", "boost control", ":/steps/boost.svg", QKeySequence("Ctrl+B"), true,
       [this] { return new BoostControl(mpProcessingDrawer); }, &give<BoostControl>});
  add({"Architecture consistency check",
       "architecture consistency check",
       ":/menus/consistency_check.svg",
       {},
       false,
       [this] { return new ArchitectureConsistencyCheck(mpProcessingDrawer); },
       &give<ArchitectureConsistencyCheck>});
  add({"Undo History", "undo redo stack", ":/menus/undo.svg", {}, false, [this] {
         auto* const history = new QUndoView(pUndoStack);
         const auto update = [=] { history->setEnabled(mpActionUndo->isEnabled()); }; // not while an experiment runs
         connect(mpActionUndo, &QAction::changed, history, update);
         update();
         return history;
       }});
}

void Ide::showTool(OpenableDialog& tool)
{
  if (!tool.dock)
  {
    tool.dock = new QDockWidget(tool.name, this);
    tool.dock->setAllowedAreas(Qt::NoDockWidgetArea);
    tool.dock->setWidget(tool.create());
    tool.dock->setFloating(true);
    if (tool.setGroup)
      tool.setGroup(tool.dock->widget(), mGroup);
    tool.dock->adjustSize(); // which it would get only when it is shown
    const QPoint center = mapToGlobal(rect().center() - tool.dock->rect().center());
    tool.dock->move(center);
    lirka::aux::Singleton<Settings>::getInstance()
      ->getNamedDockSettings(tool.settingsName)
      ->restoreDockWidget(tool.dock);
    // Else the desktop would choose the place when the screen is another one now, and may cover the menus.
    if (!tool.dock->testAttribute(Qt::WA_Moved))
      tool.dock->move(center);
    // The button does nothing. Without the feature behind it, Qt would not lay out this window after the tool has
    // moved.
    tool.dock->findChild<QAbstractButton*>("qt_dockwidget_floatbutton")->hide();
  }
  tool.dock->show();
  tool.dock->raise();
}

void Ide::showGroupInTools()
{
  for (const auto& tool : mOpenableDialogs)
    if (tool->dock && tool->setGroup)
      tool->setGroup(tool->dock->widget(), mGroup);
}

/// Before the architecture, which tells them of its end.
void Ide::endTools()
{
  for (const auto& tool : mOpenableDialogs)
    delete std::exchange(tool->dock, nullptr);
}

/// Shows the newest recording. The window stays usable, whatever the tool waits for.
void Ide::showPlotRecordingTool()
{
  const auto settings = lirka::aux::Singleton<lirka::aux::Settings>::getInstance();
  const std::string python = settings->getPythonInterpreterPathParameter()->getPath(true);
  auto* const process = new QProcess(this);
  connect(process, QOverload<int, QProcess::ExitStatus>::of(&QProcess::finished), this, [process] {
    process->deleteLater();
    if (const QByteArray problem = process->readAllStandardError(); !problem.isEmpty())
      LIRKA_THROW(lirka::aux::NotFoundException, problem.toStdString());
  });
  process->start(QString::fromStdString(python),
                 {QCoreApplication::applicationDirPath() + "/../tools/plot_recording.py",
                  QString::fromStdString(settings->getRecorderOutputDirectory())});
  if (process->waitForStarted())
    return;
  process->deleteLater();
  LIRKA_THROW(lirka::aux::NotFoundException,
              "Could not start \"" + python + "\": " + process->errorString().toStdString());
}

void Ide::storeTools() const
{
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  for (const auto& tool : mOpenableDialogs)
    if (tool->dock)
      settings->getNamedDockSettings(tool->settingsName)->storeDockWidget(tool->dock);
}
}
