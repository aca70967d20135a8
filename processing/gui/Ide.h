#pragma once

#include "auxiliaries/Path.h"
#include "processing/gui/KnownContent.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"
#include "processing/gui/sharedIcon.h"

#include <QDir>
#include <QElapsedTimer>
#include <QMainWindow>
#include <boost/property_tree/ptree.hpp>

class QCheckBox;
class QComboBox;
class QDoubleSpinBox;
class QLabel;
class QSlider;
class QTabWidget;

namespace lirka::aux
{
class CallFunctionInThread;
class CommandLineParser;
class DirectoryParameter;
}

namespace lirka::aux::gui
{
class Log;
class SceneControl;
}

namespace lirka::proc::undoRedo
{
class UndoStack;
}

namespace lirka::proc::gui
{
class ExperimentDialog;
class FindDialog;

/// The main window of the editor. Only its own sources and the application include this header. The sources are split
/// by theme: Ide.cpp (the window), IdeMenus, IdeFiles (architectures), IdeEditing (the clipboard), IdeRunning
/// (simulation and recording), IdeViews (plot groups and switches).
class Ide : public QMainWindow
{
  Q_OBJECT

public:
  explicit Ide(const lirka::aux::CommandLineParser& parser);
  ~Ide() override;

  static void addCommandLineOptionsTo(lirka::aux::CommandLineParser& parser);
  static undoRedo::UndoStack* pUndoStack; // null without a main window

  View* getArchitectureView() const { return mpProcessingDrawer; }
  boost::shared_ptr<const Group> getGroup() const { return mGroup; }
  lirka::aux::gui::Log* getLog() const { return mpLog; }
  /// For tests and scripts: nobody is asked about unsaved changes.
  void suppressCloseDialog(bool suppress) { mSuppressCloseDialog = suppress; }

public Q_SLOTS:
  // Files
  void newFile();
  void load();
  void loadFile(const QString& path);
  /// Tells of what a crash has left of an architecture that was never saved.
  void tellOfUnnamedBackup() const;
  /// After a file has been opened: its plots would lie over this dialog, which lets nobody move them.
  void showNews();
  void importXML();
  void importXMLFile(const QString& path);
  /// These return whether the file was written.
  bool save();
  bool saveAs();
  bool exportXML();
  /// Writes one of nine hidden files beside the architecture's own, in a thread.
  void backupSave();
  /// Returns once it is written.
  void backUpUnsaved();
  void storeSettings();
  void exportSvg();
  void loadSerializableData();
  void saveSerializableDataAs();

  // Editing
  void copy();
  void paste();
  void duplicateSelected();
  void selectAll();
  void copyStepConfiguration();
  void pasteStepConfiguration();

  // Running
  void startPauseSimulationClicked();
  void resetSimulationClicked();
  void stepThreads();
  /// Ends a running experiment, whose next reset would let them go.
  void brakeAllRobots();
  void toggleRecorder(bool isRecording);

  // Views
  void closePlots();
  void toggleVisibilityOfPlots(bool hidden);
  void toggleGrid(bool isShown);
  void lockUI(bool lock);
  void showRobotManager();

protected:
  void closeEvent(QCloseEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

private:
  using GroupItemPtr = boost::shared_ptr<Group>;
  using Node = boost::property_tree::ptree;

  // The window
  void buildPages();
  void buildDocks();
  QDockWidget* addDock(const QString& title, const QString& objectName, Qt::DockWidgetArea area, QWidget* content);
  void buildStatusBar();
  void restoreSettings();
  void showSelected(Element* item);
  void showStatus();

  // Menus
  void buildMenus();
  void buildFileMenu();
  void buildEditMenu();
  void buildViewMenu();
  void buildSimulationMenu();
  void buildRobotsMenu();
  void buildToolsMenu();
  void buildScriptingMenu();
  void buildWindowsMenu();
  void buildHelpMenu();
  void buildToolBar();
  void showExperimentDialog();
  void showSettingsDialog();
  void showPlotRecordingTool();
  void showAboutDialog();
  void showRecentNotifications();

  // Tools, which have windows of their own
  struct OpenableDialog;
  void buildTools(QMenu* menu);
  void showTool(OpenableDialog& tool);
  void showGroupInTools();
  void endTools();
  void storeTools() const;

  // Files
  GroupItemPtr makeRootItem();
  void setGroup(const GroupItemPtr& item);
  void displayFilename(const QString& name);
  void architectureChanged()
  {
    if (!isWindowModified()) // else the desktop would get the title anew for each of a thousand items that move
      setWindowModified(true);
    mHasChanged = true;
  }
  bool checkSave();
  /// What files keep beside the architecture. It changes without an edit.
  Node describeLearned() const;
  bool needsBackup() const;
  void rememberSaved();
  /// No experiment may lose its architecture.
  bool canReplaceArchitecture();
  void beginArchitecture(const QString& path);
  void nameArchitecture(const QString& path);
  bool checkRequiredPlugins(const QString& path);
  /// Returns false, and keeps the open architecture, when the file cannot be parsed.
  bool open(const QString& fileName, void (*parse)(const lirka::aux::Path&, Node&),
            void (Group::*read)(const lirka::aux::Path&, const Node&));
  /// Reads into a new architecture, and reports what cannot be read.
  void replaceArchitecture(const QString& path, const std::function<void(Group&)>& read);
  void showLoadingErrors(const std::vector<std::string>& messages);
  void showProblems(const QString& title, const QString& explanation, const std::vector<std::string>& problems);
  void fillRecentFilesList();
  void openRecentFile(const QString& path);
  /// In the folder that users chose last, which is another one for pictures.
  QString chooseFile(bool isSaved, const QString& title, const QString& kind, const QString& suffix);
  QString chooseFile(bool isSaved, const QString& title, const QString& kind, const QString& suffix,
                     lirka::aux::DirectoryParameter& folder);
  std::string findBackupFile() const;

  /// Where users point to in the shown scene, which may be that of a container.
  void paste(const std::string& text, const GroupPtr& group, Scene& shown);

  // Running
  void buildSimulationControls(QToolBar* bar);
  void followGroup();
  void followClock();
  void setRunning(bool isRunning);
  void setSimulationControlsEnabled(bool isEnabled);
  void experimentRunningChanged(bool isRunning);
  void updateControls();
  void setTimeStep(double milliseconds);
  void updateTimeStepSpinBoxColor();
  void triggerableStateCountsChanged();
  void recorderDataAddedOrRemoved();

  // Views
  void updateArchitectureWidgetsMenu();
  void buildPlotGroupControls(QToolBar* bar);
  void togglePlotGroupActions();
  void loadPlotGroupsIntoComboBox();
  void addPlotGroup();
  void renamePlotGroup();
  void deletePlotGroup();
  void changePlotGroup(void (Group::*change)(const std::string&));
  bool checkPlotGroupName(const QString& name);
  QString askPlotGroupName(const QString& suggestion);

  GroupItemPtr mGroup;
  QString mWhyAskForName; // what keeps "Save" from replacing the file, as users read it in the title of the dialog
  KnownContent mKnownContent;
  const QString mStartFolder = QDir::currentPath();
  Node mKnownLearned;    // as it was read or written here
  Node mBackedUpLearned; // the same, or what a backup holds by now
  bool mSuppressCloseDialog = false;
  std::string mCopiedClass; // with the configuration of a step, which itself might keep its camera open
  Node mCopiedConfiguration;

  View* const mpProcessingDrawer;
  lirka::proc::aux::gui::Configurable* const mpPropertyTable;
  CommentWidget* const mpCommentWidget;
  RecorderWidget* const mpRecorderWidget;
  lirka::aux::gui::Log* const mpLog;
  lirka::aux::gui::SceneControl* const mpSceneControl;
  FindDialog* const mpFindDialog;
  QTabWidget* mpPages;
  QDockWidget *mpItemsWidget, *mpPropertiesWidget, *mpLogWidget;
  QToolBar* mpToolBar;

  std::vector<std::shared_ptr<OpenableDialog>> mOpenableDialogs;
  QList<QAction*> mToolBarTools;

  // Actions whose state changes
  QAction *mpActionSave, *mpActionSaveAs, *mpActionLoad, *mpRecentFiles, *mpActionUndo, *mpActionRedo;
  QAction *mpActionShowHideGrid, *mpActionAutoSnapAll, *mpActionToggleSmartConnections, *mpActionToggleTriggerColor;
  QAction *mpActionStartPauseSimulation, *mpActionResetSimulation, *mpThreadsSingleStep;
  QAction *mpActionRecord, *mpActionSnapshot, *mpActionClosePlots, *mpActionToggleVisibilityOfPlots;
  QMenu* mpMenuArchitecturePlots;
  QAction *mpActionShowRobotManager, *mpActionBrakeAllRobots, *mpActionLockUIPositions;
  QAction *mpActionDisplayPlotGroup, *mpActionRenamePlotGroup, *mpActionEditPlotGroup, *mpActionDeletePlotGroup;

  QComboBox *mpSimulationModeComboBox, *mpPlotGroupsComboBox;
  QCheckBox* mpSimulationModeCheckBox;
  QSlider* mpSimulatedTimeStepSlider;
  QDoubleSpinBox* mpSimulatedTimeStepSpinBox;
  // Kept, since states change often, and a new icon would be read and drawn anew each time.
  const QIcon mWarningIcon = sharedIcon("warning"), mErrorIcon = sharedIcon("error");
  QLabel *mpWarningStateIcon, *mpWarningStateCount, *mpErrorStateIcon, *mpErrorStateCount;
  QLabel *mpRunningComponentsLabel, *mpGlobalTimeLabel;

  // What takes time runs in threads, one at a time.
  boost::shared_ptr<lirka::aux::CallFunctionInThread> mSimulationCaller;
  bool mSimulationRunning = false;
  bool mAreControlsEnabled = true;
  bool mIsExperimentRunning = false;
  std::unique_ptr<ExperimentDialog> mpExperimentDialog; // null until it is first used
  boost::shared_ptr<lirka::aux::CallFunctionInThread> mBackupSaveThread;
  QElapsedTimer mSinceBackup;
  bool mHasChanged = false; // since the last backup, or since the file was written
  Relay mRelay;
};
}
