/*
 * Builds the main window of the editor around the view of the architecture, keeps its status and
 * backups going, and takes it down again. The constructor makes pages, docks, menus and status bar
 * before it sets an empty root group and restores the stored layout, which needs them. A selection
 * in the scene ends in the property, comment and recorder panes. One timer drives both the status
 * bar and the backups. Closing asks about the experiment and unsaved changes before it stores the
 * layout, and the destructor cuts signals and stops triggers before it deletes the view.
 */
#include "processing/gui/Ide.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/gui/Log.h"
#include "auxiliaries/gui/SceneControl.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Component.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/experiment/Supervisor.h"
#include "processing/gui/CodeWidget.h"
#include "processing/gui/CommentWidget.h"
#include "processing/gui/ElementList.h"
#include "processing/gui/ExperimentDialog.h"
#include "processing/gui/FindDialog.h"
#include "processing/gui/Group.h"
#include "processing/gui/OneTimeMessageDialog.h"
#include "processing/gui/RecorderWidget.h"
#include "processing/gui/Settings.h"
#include "processing/gui/View.h"
#include "processing/gui/fitIntoScreen.h"
#include "processing/undoRedo/UndoStack.h"

#include <QCloseEvent>
#include <QScrollArea>
#include <QTimer>

namespace lirka::proc::gui
{
undoRedo::UndoStack* Ide::pUndoStack = nullptr;

// The widgets start without a parent and get one when buildPages and buildDocks put them in place.
Ide::Ide(const lirka::aux::CommandLineParser& parser)
  : mpProcessingDrawer(new View),
    mpPropertyTable(new lirka::proc::aux::gui::Configurable),
    mpCommentWidget(new CommentWidget),
    mpRecorderWidget(new RecorderWidget),
    mpLog(new lirka::aux::gui::Log),
    mpSceneControl(new lirka::aux::gui::SceneControl),
    mpFindDialog(new FindDialog(this, mpProcessingDrawer))
{
  pUndoStack = new undoRedo::UndoStack(this);
  resize(983, 762);
  setWindowState(Qt::WindowMaximized); // as on the screen where others have arranged the plots of their files
  // This comes before the plugins are loaded, so that messages from loading them already reach the
  // log.
  if (!parser.hasParsedFlag("no-log"))
    mpLog->installHandlers(true);
  if (!parser.hasParsedFlag("no-plugins"))
    lirka::aux::Singleton<lirka::aux::Settings>::getInstance()->loadDefaultPlugins();
  // The pointers to docks, labels and actions hold no value before these four calls.
  // restoreSettings, for one, uses the docks and the action that locks them.
  buildPages();
  buildDocks();
  buildMenus();
  buildStatusBar();
  mpProcessingDrawer->hideTriggerConnections(); // which cross everything in a large architecture
  setGroup(makeRootItem());
  displayFilename("unnamed file");
  restoreSettings();
  followClock();
  // Connected only after the set-up, so that through these three signals it does not count as an
  // edit.
  connect(pUndoStack, &QUndoStack::indexChanged, this, &Ide::architectureChanged);
  connect(mpPropertyTable, &lirka::proc::aux::gui::Configurable::settingsChanged, this, &Ide::architectureChanged);
  connect(mpRecorderWidget, &RecorderWidget::settingsChanged, this, &Ide::architectureChanged);
  setWindowModified(false);
  connect(lirka::aux::Singleton<experiment::Supervisor>::getInstance().get(),
          &experiment::Supervisor::experimentRunningChanged, this, &Ide::experimentRunningChanged);
  // timerEvent reads this clock, so it must run before the first tick. Ticks come about every 100
  // ms.
  mSinceBackup.start();
  startTimer(100);
}

Ide::~Ide()
{
  mpExperimentDialog.reset(); // with its experiment, which uses the architecture
  // Scene and group still exist here. Their signals are cut first, since stopping the triggers and
  // deleting the view could otherwise call slots of a window that is partly gone.
  mpProcessingDrawer->getScene()->disconnect(this);
  mGroup->getGroup()->disconnect(this);
  if (mSimulationCaller)
    mSimulationCaller->stop();
  mGroup->getGroup()->stopTriggers(true);
  endTools();
  mpLog->uninstallHandlers();
  delete mpPropertyTable; // It may edit an object that ends before it.
  delete mpProcessingDrawer;
  pUndoStack->disconnect(this); // It ends with the window's other children, when this is no main window any more.
  pUndoStack = nullptr;
}

void Ide::showNews()
{
  if (const auto news = lirka::aux::Singleton<Settings>::getInstance()->getUnreadOneTimeMessages(); !news.empty())
    (new OneTimeMessageDialog(news, true, this))->show();
}

void Ide::addCommandLineOptionsTo(lirka::aux::CommandLineParser& parser)
{
  // The constructor asks for these flags by the same names, so a name changed here must change
  // there too.
  parser.defineFlag("no-log",
                    "Don't redirect log messages to the user interface. May help debugging if too many log messages "
                    "cause the UI to lock up.",
                    'l', "");
  parser.defineFlag("no-plugins", "Start without loading any plugins.", 'p', "");
}

// What it consists of

void Ide::buildPages()
{
  mpPages = new QTabWidget;
  mpPages->setDocumentMode(true);
  mpPages->addTab(mpProcessingDrawer, "architecture");
  mpPages->addTab(mpSceneControl, "visualization");
  setCentralWidget(mpPages);
  mpProcessingDrawer->setMainWindow(this);
  connect(mpPages, &QTabWidget::currentChanged, this, [this] {
    if (mpPages->currentWidget() == mpSceneControl)
      mpSceneControl->showTab();
  });
  // A dropped file replaces the open architecture only if canReplaceArchitecture agrees; otherwise
  // the drop has no effect.
  connect(mpProcessingDrawer, &View::fileDropped, this, [this](const QString& path) {
    if (canReplaceArchitecture())
      loadFile(path);
  });
}

namespace
{
/// Some desktops first tell the toolkit that a pane which users detach lies in the corner. Its lists would open there.
void correctPlaceOnceDetached(QDockWidget* dock)
{
  constexpr int MILLISECONDS = 200; // until the desktop has told
  QObject::connect(dock, &QDockWidget::topLevelChanged, dock, [dock] {
    // The place is noted at the moment of detaching. A pane detached at (640, 300) that is found
    // at (0, 0) after the delay goes back to (640, 300), while one at (5, 0) stays, as isNull
    // needs both coordinates to be zero. The timer belongs to the dock and ends with it.
    if (dock->isVisible())
      QTimer::singleShot(MILLISECONDS, dock, [dock, place = dock->pos()] {
        if (dock->isFloating() && dock->pos().isNull())
          dock->move(place);
      });
  });
}
}

// The window owns the dock, and the dock its content. A changed object name would no longer match
// the place stored under the old one.
QDockWidget* Ide::addDock(const QString& title, const QString& objectName, Qt::DockWidgetArea area, QWidget* content)
{
  auto* const dock = new QDockWidget(title, this);
  dock->setObjectName(objectName); // by which its place is stored
  dock->setWidget(content);
  addDockWidget(area, dock);
  correctPlaceOnceDetached(dock);
  return dock;
}

void Ide::buildDocks()
{
  const auto scrolled = [](QWidget* content) {
    auto* const area = new QScrollArea;
    // The content fills the pane and scrolls only where the pane is smaller than its minimum size.
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidget(content);
    return area;
  };
  auto* const properties = new QTabWidget;
  properties->addTab(mpPropertyTable, "Properties");
  auto* const code = new CodeWidget;
  properties->addTab(code, "Code");
  mpProcessingDrawer->setCodeWidget(code, properties);
  properties->addTab(mpCommentWidget, "Comments");
  properties->addTab(scrolled(mpRecorderWidget), "Recorder");
  connect(properties, &QTabWidget::currentChanged, this, [this, properties] {
    QWidget* const focused = focusWidget();
    // Where nothing has the focus, isAncestorOf gets null and returns false, so the pointer is not
    // used.
    if (properties->currentWidget()->isAncestorOf(focused))
      focused->clearFocus(); // else Space would rename the element instead of starting the simulation
  });
  mpItemsWidget = addDock("Steps", "mpItemsWidget", Qt::TopDockWidgetArea, new ElementList);
  mpLogWidget = addDock("Log", "mpLogWidget", Qt::BottomDockWidgetArea, mpLog);
  for (QDockWidget* dock : {mpItemsWidget, mpLogWidget}) // which are wide and low
    dock->setFeatures(dock->features() | QDockWidget::DockWidgetVerticalTitleBar);
  mpPropertiesWidget = addDock("Settings", "mpPropertiesWidget", Qt::RightDockWidgetArea, properties);
  // The side areas get the bottom corners, so the settings pane reaches down to the lower edge and
  // the log ends beside it.
  setCorner(Qt::BottomLeftCorner, Qt::LeftDockWidgetArea);
  setCorner(Qt::BottomRightCorner, Qt::RightDockWidgetArea);
  // These sizes in pixels serve a first start. The constructor calls restoreSettings later, which
  // may replace them.
  resizeDocks({mpItemsWidget, mpLogWidget}, {110, 110}, Qt::Vertical);
  resizeDocks({mpPropertiesWidget}, {380}, Qt::Horizontal);
}

void Ide::buildStatusBar()
{
  // Icons and counts have stretch 0 and keep their own width, while the label of the running
  // robots has 3 and takes what is left. The time is a permanent widget, which messages do not
  // cover.
  const auto add = [this](int stretch) {
    auto* const label = new QLabel;
    statusBar()->addWidget(label, stretch); // Messages take the place of these.
    return label;
  };
  mpWarningStateIcon = add(0);
  mpWarningStateCount = add(0);
  mpWarningStateCount->setToolTip("This counter indicates the number of steps in a warning state.");
  mpErrorStateIcon = add(0);
  mpErrorStateCount = add(0);
  mpErrorStateCount->setToolTip("This counter indicates the number of steps in an error state.");
  mpRunningComponentsLabel = add(3);
  statusBar()->addPermanentWidget(mpGlobalTimeLabel = new QLabel);
}

void Ide::showSelected(Element* item)
{
  // Null without a selection, and also for an element that is no Connectable. The comment and
  // recorder panes get this null as well, so that they do not stay with the step selected before.
  const auto connectable = item ? boost::dynamic_pointer_cast<proc::Connectable>(item->getElement()) : ConnectablePtr();
  if (item)
    mpPropertyTable->display(item->getElement(), item->isReadOnly());
  else
  {
    mpPropertyTable->clear();
    mpProcessingDrawer->hideCodeWidget();
  }
  mpCommentWidget->setConnectable(connectable, item && item->isReadOnly());
  mpRecorderWidget->setConnectable(connectable);
}

// The layout

void Ide::restoreSettings()
{
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  settings->logSettings()->restoreDockWidget(mpLogWidget);
  settings->propertiesSettings()->restoreDockWidget(mpPropertiesWidget);
  settings->stepsSettings()->restoreDockWidget(mpItemsWidget);
  settings->restoreMainWindow(this);
  // The stored geometry may stem from another screen, so this has to follow restoreMainWindow.
  fitIntoScreen(*this);
  mpActionLockUIPositions->setChecked(true);
}

void Ide::storeSettings()
{
  // What is stored here is what restoreSettings reads; a further dock needs its line in both.
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  settings->logSettings()->storeDockWidget(mpLogWidget);
  settings->propertiesSettings()->storeDockWidget(mpPropertiesWidget);
  settings->stepsSettings()->storeDockWidget(mpItemsWidget);
  settings->storeMainWindow(this);
  storeTools();
  settings->save(); // Signals end the editor without the destructor that would.
}

void Ide::lockUI(bool lock)
{
  for (QDockWidget* dock : {mpItemsWidget, mpPropertiesWidget, mpLogWidget})
  {
    QDockWidget::DockWidgetFeatures features = dock->features();
    // Only this flag changes. Closing, detaching and the vertical title bars stay as buildDocks
    // left them.
    features.setFlag(QDockWidget::DockWidgetMovable, !lock);
    dock->setFeatures(features);
  }
  mpToolBar->setMovable(!lock);
}

// Events

void Ide::closeEvent(QCloseEvent* event)
{
  // Ignored at first, so that each early return leaves the window open. Only when the experiment
  // has stopped and both questions about saving are settled is the event accepted.
  event->ignore();
  // A running experiment has changed parameters for its trial, which no file must keep.
  const bool isAskingExperiment = mpExperimentDialog && !mSuppressCloseDialog;
  if (isAskingExperiment && !mpExperimentDialog->stopExperiment())
    return;
  if (!checkSave() || (isAskingExperiment && !mpExperimentDialog->checkSave()))
    return;
  event->accept();
  mpExperimentDialog.reset(); // The editor runs on while a window is open.
  storeSettings();
  mpPropertyTable->clear();
}

void Ide::resizeEvent(QResizeEvent* event)
{
  QMainWindow::resizeEvent(event);
  lirka::aux::Singleton<Settings>::getInstance()->setIdeSize(QPoint(width(), height()));
}

void Ide::showEvent(QShowEvent* event)
{
  QMainWindow::showEvent(event);
  mpPages->setCurrentIndex(0);
  if (event->spontaneous()) // after it was minimised
    return;
  // The timer of 0 ms fires once control is back in the event loop, and so after the main window
  // has been shown. The pane then comes up as the later window.
  for (QDockWidget* dock : {mpItemsWidget, mpPropertiesWidget, mpLogWidget})
    if (dock->isFloating() && dock->isVisible()) // It stays in front only of a window that was there first.
    {
      dock->hide();
      QTimer::singleShot(0, dock, &QWidget::show);
    }
}

void Ide::timerEvent(QTimerEvent*)
{
  showStatus();
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  // The interval counts in seconds: 300 gives 300000 ms. The clock restarts even if there is
  // nothing to back up, so an edit one second after such a check waits for the next one, 299
  // seconds later.
  if (mSinceBackup.elapsed() < 1000ll * settings->getAutoSaveInterval())
    return;
  mSinceBackup.restart();
  if (needsBackup())
    backupSave();
}

/// An editor that nobody uses must not push out the good backups, and one without anything new must not seem to have
/// crashed when its file is opened again.
bool Ide::needsBackup() const
{
  // The learned data are described only when auto-saving is on and no edit is noted, since either
  // test settles the answer before. They need this comparison because they change without an edit.
  return lirka::aux::Singleton<Settings>::getInstance()->isAutoSaving()
         && (mHasChanged || describeLearned() != mBackedUpLearned);
}

void Ide::showStatus()
{
  const auto clock = lirka::aux::globalClock();
  const bool isReal = clock->getLoopMode() == lirka::aux::LoopMode::RealDT;
  mpGlobalTimeLabel->setText((isReal ? "Elapsed real time: " : "Elapsed simulated time ")
                             + QString::fromStdString(lirka::aux::formatDuration(clock->getTime())));
  const QString robots = QString::fromStdString(lirka::dev::Component::describeAllRunningConfigurations());
  // The label shows rich text, so the names are escaped; one with a "<" in it would otherwise be
  // read as markup. An empty text clears the label when no robot runs.
  mpRunningComponentsLabel->setText(
    robots.isEmpty() ? "" : "Robots: <span style='color:rgb(233, 10, 255)'>" + robots.toHtmlEscaped() + "</span>");
}
}

#include "processing/gui/moc_Ide.cpp"
