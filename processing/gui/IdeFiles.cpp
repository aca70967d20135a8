/*
 * Opens, saves, exports and backs up architectures, and asks before unsaved work is lost. Reading
 * goes through open(), which parses the file before replaceArchitecture() ends the former
 * architecture, fills a new root item and hands it to setGroup(). Two members link reading with
 * writing: mWhyAskForName holds the reason why save() must ask for another name, and mKnownContent
 * lets it check the file before replacing it. rememberSaved() sets the state with which later
 * changes are compared. Backups rotate through nine hidden files; they are described in the
 * calling thread and written in another one.
 */
#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/gui/Viewer.h"
#include "auxiliaries/gui/plainMenuText.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/xmlFile.h"
#include "devices/RobotManager.h"
#include "processing/CppScript.h"
#include "processing/Step.h"
#include "processing/architectureFile.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/exceptions.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/ExperimentDialog.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/Settings.h"
#include "processing/gui/View.h"
#include "processing/gui/askToSave.h"
#include "processing/gui/completedFileName.h"
#include "processing/gui/missingSteps.h"
#include "processing/gui/showException.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeConnectable.h"

#include <QApplication>
#include <QDateTime>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QHeaderView>
#include <QListWidget>
#include <QMenu>
#include <QMessageBox>
#include <QSignalBlocker>
#include <QTreeView>

namespace lirka::proc::gui
{
namespace
{
boost::shared_ptr<Settings> settings() { return lirka::aux::Singleton<Settings>::getInstance(); }

void log(lirka::aux::LOG_LEVEL level, const std::string& text, const char* source)
{
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->log(level, text, source);
}

/// Users may have renamed the folder since they chose it, or taken along the disk on which it lies.
QDir existing(const lirka::aux::DirectoryParameter& folder)
{
  return folder.getValue().exists() ? folder.getValue() : QDir::home();
}

/// What backups call an architecture that was never saved.
QString unnamedFile()
{
  return existing(*settings()->lastArchitectureLoadDialogDirectory()).absoluteFilePath("unnamed.json");
}

/// An architecture names other files by their way from its own, wherever that is written.
void writeAt(const std::string& path, const std::function<void()>& write)
{
  // Has to live until write() returns, since paths are put down relative to this file during that
  // call.
  const lirka::aux::WritingForOthers writing(path);
  write();
}

/// Those of the next architecture get their places, but open before these end.
void hideCameras()
{
  for (QWidget* const window : QApplication::topLevelWidgets())
    if (dynamic_cast<lirka::aux::gui::Viewer*>(window))
      window->hide();
}
}

// Architectures

Ide::GroupItemPtr Ide::makeRootItem()
{
  // There is nothing to end when the first architecture is made.
  if (mGroup)
  {
    // Comes first, so that signals which the group sends while it is being stopped no longer reach
    // the editor.
    mGroup->getGroup()->disconnect(this);
    mpActionRecord->setChecked(false);
    // These keep the architecture, and with it the cameras and ports that the next one may need.
    mSimulationCaller.reset();
    // Waits for a backup that is still being written, whose function holds a pointer to the former
    // group.
    mBackupSaveThread.reset();
    for (const CppScriptPtr& script : mGroup->getGroup()->getScripts())
      script->requestStop();
    mGroup->getGroup()->stopTriggers(true);
    hideCameras();
    lirka::dev::robotManager()->removeRobotsOfArchitecture();
    lirka::aux::globalClock()->stop();
    lirka::aux::globalClock()->reset(); // Signals over time begin anew, as in an editor that has just started.
  }
  pUndoStack->clear();
  showSelected(nullptr);
  mpProcessingDrawer->resetViewport();
  const auto item = boost::make_shared<Group>(this, mpProcessingDrawer->getScene(), 250, 250, GroupPtr());
  item->getGroup()->setName("root");
  // From here until setGroup() the scene has another root group than mGroup. backupSave()
  // recognises by this that an architecture is being opened, and writes nothing.
  mpProcessingDrawer->getScene()->setGroup(item);
  return item;
}

void Ide::setGroup(const GroupItemPtr& item)
{
  // Lets go of the former item and makes scene and mGroup agree again, so that backups are
  // possible from here on.
  mGroup = item;
  const Scene* const scene = mpProcessingDrawer->getScene();
  connect(scene, &Scene::sceneChanged, this, [this] {
    if (!lirka::aux::Configurable::CopyingScope::exists()) // such as for lines that come back after a trial
      architectureChanged();
  });
  connect(scene, &Scene::elementSelected, this, &Ide::showSelected);
  connect(scene, &Scene::collectionSelected, mpPropertyTable, [this](const CouplingCollection* collection) {
    mpPropertyTable->display(collection->getContentsAsConfigurables(), collection->isReadOnly());
  });
  item->toggleTriggerColors(mpActionToggleTriggerColor->isChecked());
  mpActionShowHideGrid->setChecked(scene->getSnapToGrid());
  mpActionAutoSnapAll->setEnabled(scene->getSnapToGrid());
  // Setting the check marks would otherwise emit their signals, as if users had clicked, and
  // change the architecture that has just been read.
  const QSignalBlocker smart(mpActionToggleSmartConnections), hidden(mpActionToggleVisibilityOfPlots);
  mpActionToggleSmartConnections->setChecked(item->getSmartConnection());
  mpActionToggleVisibilityOfPlots->setChecked(false); // Those of the file are shown.
  item->getGroup()->applyPace();
  followGroup();
  showGroupInTools();
  if (mpExperimentDialog)
    mpExperimentDialog->updateGroup();
  loadPlotGroupsIntoComboBox();
  // Stays last, so that whatever the steps above have changed counts as part of the saved state
  // and not as an edit.
  rememberSaved();
}

// The toolkit replaces "[*]" by an asterisk while the window is marked as modified, and by nothing
// otherwise.
void Ide::displayFilename(const QString& name) { setWindowTitle("lirka - " + name + "[*]"); }

bool Ide::canReplaceArchitecture()
{
  // A running experiment is refused before anyone is asked about saving, since the answer would be
  // of no use.
  if (!mIsExperimentRunning)
    return checkSave();
  QMessageBox::information(this, "Notification", "Stop the experiment before you open another architecture.");
  return false;
}

void Ide::beginArchitecture(const QString& path)
{
  QDir::setCurrent(mStartFolder); // The former one may have left the program in its own, where others have other files.
  nameArchitecture(path);
}

// Changes the name alone and leaves the working folder as it is, which suits saveAs(). Opening
// goes through beginArchitecture() instead.
void Ide::nameArchitecture(const QString& path)
{
  const auto name = [&] {
    lirka::aux::Singleton<lirka::aux::Settings>::getInstance()->setCurrentArchitectureFileName(path.toStdString());
  };
  mpExperimentDialog ? mpExperimentDialog->followArchitecture(name) : name();
}

void Ide::newFile()
{
  if (!canReplaceArchitecture())
    return;
  // The reason belonged to the former file. save() will ask for a name anyway, as the path is
  // empty now.
  mWhyAskForName.clear();
  beginArchitecture("");
  setGroup(makeRootItem());
  displayFilename("unnamed file");
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  if (!recorder->isRunning())
    recorder->setRecordedProjectName("unnamed file"); // so that nothing gets among the recordings of the former one
}

// Returns whether the present architecture may be given up. Learned data is compared separately,
// since steps change it while they run, without an edit that would mark the window.
bool Ide::checkSave()
{
  // Learned data is described only if the window is unmodified; otherwise the question is due
  // anyway.
  if (mSuppressCloseDialog || (!isWindowModified() && describeLearned() == mKnownLearned))
    return true;
  const char* const question = isWindowModified()
                                 ? "There are unsaved changes. Do you want to close them?"
                                 : "What steps have learned is not saved. Do you want to close the architecture?";
  return askToSave(this, question, [this] { return save(); });
}

// Collects what steps have learned into a tree that can be compared. checkSave() holds it against
// the state at the last save, and an empty tree means that there is nothing to save.
Ide::Node Ide::describeLearned() const
{
  Node data;
  mGroup->getGroup()->writeData(data);
  return data;
}

// Reading

void Ide::load()
{
  if (!canReplaceArchitecture())
    return;
  const QString path =
    chooseFile(false, "Select which file to load", "architecture (*.json);;backup (*.json.bak*)", "");
  if (!path.isEmpty())
    loadFile(path);
}

void Ide::importXML()
{
  if (!canReplaceArchitecture())
    return;
  const QString path = chooseFile(false, "Select which file to load", "architecture (*.xml)", "");
  if (!path.isEmpty())
    importXMLFile(path);
}

// open() takes a plain function pointer, to which this lambda converts because it captures
// nothing.
void Ide::importXMLFile(const QString& path)
{
  const auto parse = [](const lirka::aux::Path& file, Node& content) {
    lirka::aux::readXmlFile(file.toString(), content);
  };
  // Set after open(), which clears the reason on its way. With it save() asks for a name, and does
  // not write to the path of the XML file.
  if (open(path, parse, &Group::importArchitecture))
    mWhyAskForName = ": XML files are only imported";
}

namespace
{
/// What a crash has left behind.
void tellOfNewerBackup(const QFileInfo& file, const QDateTime& saved, const std::string& whatWasSaved)
{
  // For "arm.json" this finds ".arm.json.bak.3", but not ".arm.json.bak.3.data", since the
  // question mark stands for one character. The names begin with a dot, so hidden files must be
  // included, and sorting by time puts the newest in front.
  const QFileInfoList backups =
    file.dir().entryInfoList({"." + file.fileName() + ".bak.?"}, QDir::Files | QDir::Hidden, QDir::Time);
  constexpr int COPYING = 10; // seconds: files of a copied folder are all about as old
  // For a file saved at 12:00:00, a backup from 12:00:08 is passed over and one from 12:00:11 is
  // reported.
  if (!backups.isEmpty() && backups.front().lastModified() > saved.addSecs(COPYING))
    log(lirka::aux::LEVEL_WARNING,
        "The backup " + backups.front().fileName().toStdString() + " is newer than " + whatWasSaved
          + ". \"Open file...\" offers it under \"backup\".",
        "void lirka::proc::gui::Ide::loadFile(QString)");
}
}

void Ide::tellOfUnnamedBackup() const
{
  // Starts at the epoch, so that a backup is reported also when no file of the history exists any
  // more. Otherwise the latest change among the known files counts: an older backup comes from
  // work that was probably saved since.
  QDateTime saved = QDateTime::fromSecsSinceEpoch(0);
  for (const std::string& file : settings()->getArchitectureFileHistory()->getValue())
    if (const QFileInfo known(QString::fromStdString(file)); known.exists())
      saved = std::max(saved, known.lastModified());
  tellOfNewerBackup(QFileInfo(unnamedFile()), saved, "all files that were saved");
}

void Ide::loadFile(const QString& path)
{
  log(lirka::aux::LEVEL_MESSAGE, "Loading file: " + path.toStdString(),
      "void lirka::proc::gui::Ide::loadFile(QString)");
  // Asked before anything is replaced, so that users who decline keep the present architecture.
  if (!checkRequiredPlugins(path))
    return;
  const QFileInfo file(QFileInfo(path).absoluteFilePath()); // since steps that name files change the working folder
  if (!open(path, &readArchitectureFile, &Group::readArchitecture))
    return;
  // Must be read before the next lines, which may set the same member for another reason.
  const bool isReadInPart = !mWhyAskForName.isEmpty();
  // A backup opened as a file would be overwritten when its turn comes again, so saving it asks
  // for a lasting name.
  if (path.contains(".json.bak."))
    mWhyAskForName = ": later backups replace the opened one";
  else
    tellOfNewerBackup(file, file.lastModified(), "the file");
  if (isReadInPart) // What users change then is backed up like what has no file.
    tellOfUnnamedBackup();
}

// Returns false only if users decide against opening. Plugins that cannot be found can merely be
// accepted as missing, while those found but not loaded can be loaded here, before the file is
// read.
bool Ide::checkRequiredPlugins(const QString& path)
{
  using lirka::aux::PluginProxy;
  QStringList missing, unloaded;
  for (const std::string& name : proc::Group::getRequiredPlugins(path.toStdString()))
    if (!PluginProxy::canFindPlugin(name))
      missing.push_back(QString::fromStdString(name));
    else if (!PluginProxy::getPlugin(name)->isDeclared())
      unloaded.push_back(QString::fromStdString(name));
  const auto ask = [this](const char* title, const char* text, const QStringList& names,
                          QMessageBox::StandardButtons buttons) {
    QMessageBox box(QMessageBox::Question, title, text, buttons, this);
    box.setDetailedText("The plugins not found are:\n" + names.join("\n"));
    return box.exec();
  };
  if (!missing.isEmpty()
      && ask("Missing plugins", "Some plugins required for this architecture were not found. Continue?", missing,
             QMessageBox::Yes | QMessageBox::No)
           != QMessageBox::Yes)
    return false;
  // With nothing to load the answer counts as No, which goes on without loading. Yes loads first,
  // and Cancel gives up opening.
  const int answer = unloaded.isEmpty() ? static_cast<int>(QMessageBox::No)
                                        : ask("Unloaded plugins",
                                              "Some plugins required for this architecture were not loaded. Load them?",
                                              unloaded, QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
  // Each plugin is tried by itself, so one that fails does not keep the others from loading.
  if (answer == QMessageBox::Yes)
    for (const QString& name : unloaded)
      try
      {
        PluginProxy::getPlugin(name.toStdString())->declare();
      }
      catch (...) // The architecture can be opened without it, as when it is missing.
      {
        showCurrentException("The steps of this plugin will be missing.");
      }
  return answer != QMessageBox::Cancel;
}

// Returns false if the file cannot be parsed, and the present architecture is then untouched.
// Errors that come later, while elements are made from the content, still count as opened.
bool Ide::open(const QString& fileName, void (*parse)(const lirka::aux::Path&, Node&),
               void (Group::*read)(const lirka::aux::Path&, const Node&))
{
  const QString path = QFileInfo(fileName).absoluteFilePath(); // since steps that name files change the working folder
  const lirka::aux::Path file(path.toStdString());
  // Taken before parsing, so that it cannot describe a state which the file got only after it was
  // read.
  const KnownContent known(path);
  Node content;
  try
  {
    parse(file, content);
  }
  catch (...)
  {
    showCurrentException("Could not load architecture.");
    return false;
  }
  replaceArchitecture(path, [&](Group& item) { (item.*read)(file, content); });
  // Kept only now that the new architecture is in place; until then the member belongs to the
  // former one. save() consults it before it writes.
  mKnownContent = known;
  return true;
}

// There is no way back after the first line: the former architecture has ended, and when reading
// fails, what could be read is shown all the same. Each sign of a loss sets mWhyAskForName, so
// that a plain save does not replace the complete file by the incomplete architecture.
void Ide::replaceArchitecture(const QString& path, const std::function<void(Group&)>& read)
{
  // The former architecture ends while its own name and working folder are still in force, as the
  // next line changes both.
  const GroupItemPtr item = makeRootItem();
  beginArchitecture(path);
  mWhyAskForName.clear();
  const char* const readInPart = ": parts of the opened file could not be read and would be lost in it";
  // Has to exist before reading starts, to notice losses that throw no exception.
  const lirka::aux::LossWhileReading loss;
  try
  {
    read(*item);
  }
  catch (const ArchitectureLoadingException& error) // What could be read is shown.
  {
    // Messages matched by what countWaiting() finds cost nothing when saving. With five messages
    // and a count of five the file may be saved under its own name; a sixth means that something
    // was lost.
    if (error.getMessages().size() > countWaiting(*item->getGroup()))
      mWhyAskForName = readInPart;
    showLoadingErrors(error.getMessages());
  }
  catch (...)
  {
    mWhyAskForName = readInPart;
    showCurrentException("The exception occurred during loading of the architecture. Your architecture has probably "
                         "not been loaded correctly!");
  }
  if (loss.hasOccurred())
    mWhyAskForName = readInPart;
  settings()->appendArchitectureFileToHistory(path.toStdString());
  settings()->lastArchitectureLoadDialogDirectory()->setValue(QFileInfo(path).path().toStdString());
  // Cleared again after makeRootItem(), so that nothing recorded during reading can be undone.
  pUndoStack->clear();
  setGroup(item);
  displayFilename(path);
}

void Ide::showLoadingErrors(const std::vector<std::string>& messages)
{
  showProblems(
    "Errors while Loading Architecture",
    "There were one or more errors while loading the specified file. Please review them below. <b>Note, that "
    "this means that at least parts of your architecture have not been loaded correctly!</b>",
    messages);
}

void Ide::showProblems(const QString& title, const QString& explanation, const std::vector<std::string>& problems)
{
  QDialog dialog(this);
  dialog.setWindowTitle(title);
  dialog.setMinimumWidth(500);
  // The label, the list and the buttons get the dialog as their parent when the layout takes them
  // in, and are deleted with it at the end of this method.
  auto* const text = new QLabel(explanation);
  text->setWordWrap(true);
  auto* const list = new QListWidget; // since large architectures have more of them than a screen has lines
  list->setWordWrap(true);
  for (const std::string& problem : problems) // The toolkit centers some in more room than they get.
    (new QListWidgetItem(QString::fromStdString(problem), list))->setTextAlignment(Qt::AlignTop);
  auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
  connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  auto* const layout = new QVBoxLayout(&dialog);
  layout->addWidget(text);
  layout->addWidget(list);
  layout->addWidget(buttons);
  dialog.exec();
}

void Ide::fillRecentFilesList()
{
  QMenu* const menu = mpRecentFiles->menu();
  menu->clear();
  const std::vector<std::string> files = settings()->getArchitectureFileHistory()->getValue();
  // Goes backwards, so that the last entry of the history heads the menu. Each action keeps its
  // own copy of the path, since the list of files ends with this method.
  for (auto file = files.rbegin(); file != files.rend(); ++file)
    menu->addAction(lirka::aux::gui::plainMenuText(*file),
                    [this, path = QString::fromStdString(*file)] { openRecentFile(path); });
  if (files.empty())
    menu->addAction("none")->setEnabled(false);
}

void Ide::openRecentFile(const QString& path)
{
  if (!canReplaceArchitecture())
    return;
  // An ending such as ".XML" counts too. Everything else goes to loadFile(), backups included.
  if (QFileInfo::exists(path))
    return path.endsWith(".xml", Qt::CaseInsensitive) ? importXMLFile(path) : loadFile(path);
  const auto history = settings()->getArchitectureFileHistory();
  std::vector<std::string> files = history->getValue();
  // Removes every entry equal to the path, and the shortened list is then stored.
  files.erase(std::remove(files.begin(), files.end(), path.toStdString()), files.end());
  history->setValue(files);
  QMessageBox::critical(this, "Notification",
                        "File " + path
                          + " does not seem to exist. It was therefore removed from the list of recent architectures.");
}

// Writing

QString Ide::chooseFile(bool isSaved, const QString& title, const QString& kind, const QString& suffix)
{
  return chooseFile(isSaved, title, kind, suffix, *settings()->lastArchitectureLoadDialogDirectory());
}

// Returns an empty string when users cancel, which callers must check before they read or write.
// The folder is remembered after a choice, so that the next dialog starts there.
QString Ide::chooseFile(bool isSaved, const QString& title, const QString& kind, const QString& suffix,
                        lirka::aux::DirectoryParameter& folder)
{
  QFileDialog dialog(this, title, existing(folder).path(), kind);
  // The search for the tree view below needs the toolkit's own dialog; a native one has no such
  // widget.
  dialog.setOption(QFileDialog::DontUseNativeDialog);
  dialog.resize(dialog.size().expandedTo(QSize(900, 500)));
  if (auto* const files = dialog.findChild<QTreeView*>()) // Backups differ only in their times, in the last column.
    files->header()->setStretchLastSection(true);
  dialog.setAcceptMode(isSaved ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
  dialog.setFileMode(isSaved ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
  dialog.setFilter(QDir::Files | QDir::AllDirs | QDir::Hidden | QDir::NoDot); // Backups are hidden.
  dialog.setDefaultSuffix(suffix);
  if (dialog.exec() != QDialog::Accepted || dialog.selectedFiles().isEmpty())
    return "";
  const QString path = QDir::cleanPath(dialog.selectedFiles().first()); // Users may type "../model".
  folder.setValue(QFileInfo(path).absolutePath().toStdString());
  return isSaved ? completedFileName(this, path, "." + suffix) : path; // The dialog takes "v1.2" for complete.
}

// Returns whether the architecture was written, so that checkSave() can pass this on as the answer
// to its question. Without a name, or with a reason to ask for one, saveAs() takes over.
bool Ide::save()
{
  const QString path = QString::fromStdString(mGroup->getFileName());
  if (!mWhyAskForName.isEmpty() || path.isEmpty())
    return saveAs();
  // Refuses when the content on the disk is not the known one and may not be replaced. Nothing has
  // been written by then, and the changes still count as unsaved.
  if (!mKnownContent.mayReplace(this, path))
    return false;
  mGroup->write();
  // Taken anew after writing, or the next save would compare the file with what it held before
  // this one.
  mKnownContent = KnownContent(path);
  settings()->appendArchitectureFileToHistory(QFileInfo(path).absoluteFilePath().toStdString());
  displayFilename(path); // since an export may have shown its own
  rememberSaved();
  return true;
}

/// An edit made after this is not merged with one before, so that undoing it brings back what was saved.
void Ide::rememberSaved()
{
  pUndoStack->setClean();
  setWindowModified(false);
  // What is saved needs no backup either, so the marks that backupSave() sets are set here too.
  mHasChanged = false;
  mBackedUpLearned = mKnownLearned = describeLearned();
}

bool Ide::saveAs()
{
  // The reason completes the title, as in "Select where to save: XML files are only imported".
  const QString path = chooseFile(true, "Select where to save" + mWhyAskForName, "architecture (*.json)", "json");
  if (path.isEmpty())
    return false;
  // Writing comes before all changes of state: if it throws, the architecture keeps its name, its
  // reason to ask and its unsaved changes.
  writeAt(path.toStdString(), [&] { mGroup->writeJson(lirka::aux::Path(path.toStdString())); });
  mWhyAskForName.clear();
  mKnownContent = KnownContent(path);
  settings()->appendArchitectureFileToHistory(path.toStdString());
  nameArchitecture(path);
  displayFilename(path);
  rememberSaved();
  return true;
}

// Looks at all steps before asking for a file, so that users see the whole list of obstacles at
// once and no incomplete file is written.
bool Ide::exportXML()
{
  std::vector<std::string> problems;
  for (const auto& step : mGroup->getGroup()->findAll<Step>())
    if (std::string reason; !step->isXMLExportable(reason))
      problems.push_back(step->getFullPath() + (reason.empty() ? "" : ": " + reason));
  if (!problems.empty())
  {
    const std::string text = "The following steps are not XML exportable: ";
    log(lirka::aux::LEVEL_ERROR, text + "\n" + lirka::aux::join(problems, "\n"), "lirka::proc::gui::Ide::exportXML()");
    showProblems("XML export error", QString::fromStdString(text), problems);
    return false;
  }
  const QString path = chooseFile(true, "Select where to save", "architecture (*.xml)", "xml");
  if (path.isEmpty())
    return false;
  writeAt(path.toStdString(), [&] { mGroup->writeXML(lirka::aux::Path(path.toStdString())); });
  settings()->appendArchitectureFileToHistory(path.toStdString());
  // Only the title changes. The architecture keeps its own file, and its changes still count as
  // unsaved, since rememberSaved() is not called.
  displayFilename(path);
  return true;
}

void Ide::exportSvg()
{
  const QString path = chooseFile(true, "Select where to export", "svg (*.svg)", "svg",
                                  *settings()->lastArchitectureExportDialogDirectory());
  if (!path.isEmpty())
    mpProcessingDrawer->getScene()->exportSvg(path);
}

void Ide::loadSerializableData()
{
  const QString path = chooseFile(false, "Select which data file to load", "data (*.data)", "");
  if (path.isEmpty())
    return;
  Node data;
  lirka::aux::readJsonFile(lirka::aux::Path(path.toStdString()), data);
  // Unknown names are merely reported; the data of the elements that exist is loaded nevertheless.
  if (const std::string strangers = listStrangers(*mGroup->getGroup(), data); !strangers.empty())
    log(lirka::aux::LEVEL_WARNING,
        "The architecture has no elements of these names, whose data is in \"" + path.toStdString()
          + "\": " + strangers,
        "lirka::proc::gui::Ide::loadSerializableData()");
  // Goes through a command, so that users can get back what the steps had learned before.
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeConnectable>(
    *mGroup->getGroup(), "Loaded data", [&](proc::Connectable& root) { root.readData(data); },
    mpProcessingDrawer->getScene()));
}

void Ide::saveSerializableDataAs()
{
  if (describeLearned().empty()) // No file would be written.
  {
    QMessageBox::information(this, "Notification", "No step of this architecture has data that can be saved.");
    return;
  }
  const QString path = chooseFile(true, "Select where to save serializable data", "data (*.data)", "data");
  if (!path.isEmpty())
    mGroup->getGroup()->writeDataFile(lirka::aux::Path(path.toStdString()));
}

// Backups

std::string Ide::findBackupFile() const
{
  const QString name = QString::fromStdString(mGroup->getFileName());
  // What was read in part must not push out the good backups.
  const bool isBesideFile = mWhyAskForName.isEmpty() && !name.isEmpty() && QFileInfo(name).dir().exists();
  // For "/models/arm.json" the first backup is "/models/.arm.json.bak.1". An unnamed or partly
  // read architecture, or one whose folder has gone, uses the common name for unnamed ones.
  const QFileInfo own(isBesideFile ? name : unnamedFile());
  QFileInfo oldest;
  for (int number = 1; number <= 9; ++number)
  {
    const QFileInfo file(own.absolutePath() + "/." + own.fileName() + ".bak." + QString::number(number));
    // The first free number is taken, also in a gap: with 1, 2 and 4 present it is 3. Only when
    // all nine exist does the search fall through to the oldest.
    if (!file.exists())
      return file.filePath().toStdString();
    // The first file is taken without comparing, as there is no time to compare with yet. Of two
    // equally old files the one with the lower number stays.
    if (number == 1 || file.lastModified() < oldest.lastModified())
      oldest = file;
  }
  return oldest.filePath().toStdString();
}

namespace
{
/// Nobody has asked for a backup, so that nobody is interrupted when it fails.
void tryToWrite(const std::string& backup, const std::function<void()>& write)
try
{
  write();
}
catch (const std::exception& error)
{
  log(lirka::aux::LEVEL_WARNING, "Could not write the backup \"" + backup + "\": " + error.what(),
      "lirka::proc::gui::Ide::backupSave()");
}
}

// Works in two parts: the architecture is described here, where nothing edits it meanwhile, and
// the slow writing is left to a thread that needs only the finished description.
void Ide::backupSave()
{
  if (mpProcessingDrawer->getScene()->getRootGroup() != mGroup) // while another architecture is being opened
    return;
  const std::string file = findBackupFile();
  // A backup still being written is left to finish. The marks of change stay as they are, so the
  // new edits remain due for a later backup.
  if (mBackupSaveThread && mBackupSaveThread->isRunning())
    return;
  Node architecture;
  // While this exists, the handler in setGroup() ignores signals of the scene, so that describing
  // the architecture does not count as an edit.
  const lirka::aux::Configurable::CopyingScope copying;
  tryToWrite(file, [&] { writeAt(file, [&] { architecture = mGroup->describeArchitecture(); }); });
  // The description stays empty when it has failed, which tryToWrite() has logged. Leaving before
  // the marks are reset keeps the changes due.
  if (architecture.empty())
    return;
  // Reset before the thread starts, so that an edit made while it writes sets the mark again.
  mHasChanged = false;
  mBackedUpLearned = describeLearned();
  mBackupSaveThread = boost::make_shared<lirka::aux::CallFunctionInThread>(
    [file, architecture = std::move(architecture), group = mGroup->getGroup()] {
      tryToWrite(file, [&] {
        // The new backup may have no learned data and so write no such file; the old one would
        // then be taken for its own.
        QFile::remove(QString::fromStdString(file + ".data")); // of the backup that this one replaces
        Group::writeFiles(lirka::aux::Path(file), architecture, group);
      });
    });
  mBackupSaveThread->start();
}

// Returns only when the backup has been written, for callers that end the program right
// afterwards.
void Ide::backUpUnsaved()
{
  mBackupSaveThread.reset(); // waits, since the last one may lack what is new
  if (needsBackup())
    backupSave();
  // Waits for the thread that backupSave() may have started, which would otherwise be cut off when
  // the process ends.
  mBackupSaveThread.reset();
}
}
