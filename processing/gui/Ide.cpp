#include "processing/gui/Ide.h"

#include "auxiliaries/CommandLineParser.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/gui/ElementList.h"
#include "processing/gui/Group.h"
#include "processing/gui/Settings.h"
#include "processing/gui/View.h"
#include "processing/gui/showException.h"
#include "processing/undoRedo/UndoStack.h"

#include <QCloseEvent>
#include <QFileDialog>
#include <QMenuBar>
#include <QMessageBox>

namespace lirka::proc::gui
{
undoRedo::UndoStack* Ide::pUndoStack = nullptr;

Ide::Ide(const lirka::aux::CommandLineParser&)
  : mpProcessingDrawer(new View(this)),
    mpPropertyTable(new lirka::proc::aux::gui::Configurable)
{
  pUndoStack = new undoRedo::UndoStack(this);
  setCentralWidget(mpProcessingDrawer);
  resize(983, 762);
  mpProcessingDrawer->setMainWindow(this);
  connect(mpProcessingDrawer, &View::fileDropped, this, [this](const QString& path) {
    if (checkSave())
      loadFile(path);
  });
  auto* const settings = new QDockWidget("Settings");
  settings->setObjectName("mpPropertiesWidget");
  settings->setWidget(mpPropertyTable);
  addDockWidget(Qt::RightDockWidgetArea, settings);
  auto* const elements = new QDockWidget("Steps");
  elements->setObjectName("mpItemsWidget");
  elements->setWidget(new ElementList);
  addDockWidget(Qt::TopDockWidgetArea, elements);
  buildMenus();
  setGroup(makeRootItem());
  displayFilename("unnamed file");
}

Ide::~Ide()
{
  mGroup->getGroup()->stopTriggers(true);
  pUndoStack = nullptr;
}

void Ide::addCommandLineOptionsTo(lirka::aux::CommandLineParser& parser)
{
  parser.defineFlag("no-log",
                    "Don't redirect log messages to the user interface. May help debugging if too many log messages "
                    "cause the UI to lock up.",
                    'l', "");
  parser.defineFlag("no-plugins", "Start without loading any plugins.", 'p', "");
}

void Ide::buildMenus()
{
  QMenu* const file = menuBar()->addMenu("File");
  file->addAction("New", this, &Ide::newFile);
  file->addSeparator();
  file->addAction("Save", this, &Ide::save, QKeySequence("Ctrl+S"));
  file->addAction("Save as...", this, &Ide::saveAs, QKeySequence("Ctrl+Shift+S"));
  file->addAction("Open file...", this, &Ide::load, QKeySequence("Ctrl+O"));
  file->addSeparator();
  file->addAction("Exit", this, &QWidget::close);
  QMenu* const edit = menuBar()->addMenu("Edit");
  edit->addAction("Undo", pUndoStack, &QUndoStack::undo, QKeySequence("Ctrl+Z"));
  edit->addAction("Redo", pUndoStack, &QUndoStack::redo, QKeySequence("Ctrl+Y"));
  QMenu* const simulation = menuBar()->addMenu("Simulation");
  simulation->addAction("Start/Pause simulation", this, &Ide::toggleRunning, QKeySequence("Space"));
}

void Ide::toggleRunning()
{
  const GroupPtr group = mGroup->getGroup();
  if (group->isAnyTriggerRunning())
    group->stopTriggers(false);
  else
    group->startTriggers(false);
}

// Architectures

Ide::GroupItemPtr Ide::makeRootItem()
{
  if (mGroup)
    mGroup->getGroup()->stopTriggers(true);
  pUndoStack->clear();
  mpPropertyTable->clear();
  mpProcessingDrawer->resetViewport();
  const auto item = boost::make_shared<Group>(this, mpProcessingDrawer->getScene(), 250, 250, GroupPtr());
  item->getGroup()->setName("root");
  mpProcessingDrawer->getScene()->setGroup(item);
  return item;
}

void Ide::setGroup(const GroupItemPtr& item)
{
  mGroup = item;
  connect(mpProcessingDrawer->getScene(), &Scene::sceneChanged, this, [this] { setWindowModified(true); });
  connect(mpProcessingDrawer->getScene(), &Scene::elementSelected, this, [this](Element* element) {
    if (element)
      mpPropertyTable->display(element->getElement(), element->isReadOnly());
    else
      mpPropertyTable->clear();
  });
  setWindowModified(false);
}

void Ide::displayFilename(const QString& name) { setWindowTitle("lirka - " + name + "[*]"); }

void Ide::newFile()
{
  if (!checkSave())
    return;
  setGroup(makeRootItem());
  displayFilename("unnamed file");
}

void Ide::load()
{
  const QString path = QFileDialog::getOpenFileName(this, "Select which file to load", "", "architecture (*.json)");
  if (!path.isEmpty() && checkSave())
    loadFile(path);
}

void Ide::loadFile(const QString& path)
{
  const GroupItemPtr item = makeRootItem();
  mMayOverwrite = true;
  try
  {
    item->readJson(lirka::aux::Path(path.toStdString()));
  }
  catch (...)
  {
    mMayOverwrite = false; // What was not read must not be lost.
    showCurrentException(this);
  }
  setGroup(item);
  displayFilename(path);
}

bool Ide::save()
{
  if (!mMayOverwrite || mGroup->getFileName().empty())
    return saveAs();
  mGroup->write();
  setWindowModified(false);
  return true;
}

bool Ide::saveAs()
{
  const QString path = QFileDialog::getSaveFileName(this, "Select where to save", "", "architecture (*.json)");
  if (path.isEmpty())
    return false;
  mGroup->writeJson(lirka::aux::Path(path.toStdString()));
  mMayOverwrite = true;
  displayFilename(path);
  setWindowModified(false);
  return true;
}

bool Ide::checkSave()
{
  if (!isWindowModified())
    return true;
  const auto answer =
    QMessageBox::question(this, "Save changes?", "There are unsaved changes. Do you want to close them?",
                          QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel);
  return answer == QMessageBox::Save ? save() : answer == QMessageBox::Discard;
}

void Ide::resizeEvent(QResizeEvent* event)
{
  QMainWindow::resizeEvent(event);
  lirka::aux::Singleton<Settings>::getInstance()->setIdeSize(QPoint(width(), height()));
}

void Ide::closeEvent(QCloseEvent* event) { event->setAccepted(checkSave()); }
}

#include "processing/gui/moc_Ide.cpp"
