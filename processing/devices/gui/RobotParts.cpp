/*
 * Shows the components and channels of one selected robot in a tree, with the parameters of the
 * current part beside it, and loads configuration files into that robot. The selector's text is
 * the only record of which robot is meant, and robots and parts are looked up by name each time
 * they are needed. A change of selection or a configuration signal for the selected robot rebuilds
 * the tree, and a change of the current item fills the property pane. The manager's signals keep
 * the selector in step, so adding and removing robots here does not touch its entries directly.
 */
#include "processing/devices/gui/RobotParts.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/gui/ResourceDialog.h"
#include "auxiliaries/gui/boxAround.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/systemFunctions.h"
#include "devices/Channel.h"
#include "devices/Component.h"
#include "devices/ComponentDeclaration.h"
#include "devices/ComponentSlot.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "devices/exceptions.h"
#include "processing/auxiliaries/gui/PropertyPane.h"
#include "processing/devices/gui/RobotCard.h"

#include <QInputDialog>

namespace lirka::proc::dev::gui
{
namespace
{
// These are headings of the tree and also what showSelectedPart() compares to tell components from
// channels.
const QString COMPONENTS = "components", CHANNELS = "channels";

/// Null for a part that does not exist so far.
lirka::dev::ComponentPtr findComponent(const lirka::dev::Robot& robot, const std::string& slot)
{
  return robot.getComponentSlot(slot)->getPresentComponent();
}
lirka::dev::ChannelPtr findChannel(lirka::dev::Robot& robot, const std::string& name)
{
  return robot.hasChannelInstance(name) ? robot.getChannel(name) : nullptr;
}

// Text for the Info column. The factory manager is chosen by the pointer type, and a part that is
// absent gives "(null)" without the factory being asked.
template<class Part> QString typeOf(const Part& part)
{
  const auto factory = lirka::aux::Singleton<lirka::aux::FactoryManager<Part>>::getInstance();
  return part ? QString::fromStdString(factory->getTypeId(part)) : "(null)";
}

// Adds a heading with one child per name. showSelectedPart() depends on this shape: the name in
// column 0, the title in the parent, and no parent for the heading itself.
template<class Find>
void addParts(QTreeWidget* tree, const QString& title, const std::vector<std::string>& names, const Find& find)
{
  auto* const heading = new QTreeWidgetItem(tree, {title});
  heading->setFlags(Qt::ItemIsEnabled);
  for (const std::string& name : names)
    new QTreeWidgetItem(heading, {QString::fromStdString(name), typeOf(find(name))});
  heading->setExpanded(true);
}
}

RobotParts::RobotParts()
  : mpRobotSelector(new QComboBox),
    mpLoadButton(new QPushButton("load")),
    mpRemoveButton(new QPushButton("remove")),
    mpRobotTree(new QTreeWidget),
    mpPropertyPane(new proc::aux::gui::PropertyPane)
{
  mpLoadButton->setToolTip("Loads a specific configuration for the currently selected robot.");
  auto* const menu = new QMenu(mpLoadButton);
  menu->addAction("configuration ...", this, &RobotParts::loadConfigurationTriggered);
  menu->addAction("configuration from resource ...", this, &RobotParts::loadConfigurationFromResourceTriggered);
  mpLoadButton->setMenu(menu);
  mpRobotTree->setObjectName("parts");
  mpRobotTree->setHeaderLabels({"Part", "Info"});
  buildLayout();

  // The entry is not removed here but by the removal signal, so nothing changes in the selector if
  // the user declines.
  connect(mpRemoveButton, &QPushButton::clicked, this, [this] { removeRobot(getSelectedRobot(), this); });
  connect(mpRobotSelector, qOverload<int>(&QComboBox::currentIndexChanged), this, &RobotParts::showSelectedRobot);
  connect(mpRobotTree, &QTreeWidget::currentItemChanged, this, &RobotParts::showSelectedPart);
  connect(mpPropertyPane, &proc::aux::gui::PropertyPane::settingsChanged, this, &RobotParts::parametersChanged);
  // Steps and windows have an entry for each joint and wheel.
  connect(mpPropertyPane, &proc::aux::gui::PropertyPane::objectsChanged, this,
          [] { robotManager()->emitConfigurationChanged(); });
  // The first entry added to an empty combo box becomes the current one, which runs
  // showSelectedRobot() through the connection made above.
  for (const std::string& name : robotManager()->getRobotNames())
    mpRobotSelector->addItem(QString::fromStdString(name));
  selectRobotWithParts();
  followManager();
}

void RobotParts::buildLayout()
{
  auto* const add = new QPushButton("add robot");
  connect(add, &QPushButton::clicked, this, &RobotParts::addRobotClicked);
  auto* const bar = new QHBoxLayout;
  bar->addWidget(mpRobotSelector, 1);
  for (QPushButton* const button : {add, mpLoadButton, mpRemoveButton})
    bar->addWidget(button);
  auto* const parts = new QHBoxLayout;
  parts->addWidget(mpRobotTree, 1);
  parts->addWidget(lirka::aux::gui::boxAround("Item Configuration", mpPropertyPane), 1);
  auto* const layout = new QVBoxLayout(this);
  layout->addLayout(bar);
  layout->addLayout(parts, 1);
}

void RobotParts::followManager()
{
  // Exact and case-sensitive, so that "arm" does not find the entry of a robot called "Arm".
  const auto entryOf = [this](const std::string& name) {
    return mpRobotSelector->findText(QString::fromStdString(name), Qt::MatchExactly | Qt::MatchCaseSensitive);
  };
  mRelay.keep(robotManager()->connectToRobotNameAddedSignal(
    mRelay.each([this](const std::string& name) { mpRobotSelector->addItem(QString::fromStdString(name)); })));
  // Captures by value, since entryOf is a local that is gone by the time a signal arrives. If the
  // current entry is removed, the combo box moves to another one, or to -1 after the last, and the
  // view follows.
  mRelay.keep(robotManager()->connectToRobotRemovedSignal(
    mRelay.each([=](const std::string& name) { mpRobotSelector->removeItem(entryOf(name)); })));
  // The current index stays the same, so the tree is not rebuilt, and getSelectedRobot() returns
  // the new name from here on.
  mRelay.keep(robotManager()->connectToRobotNameChangedSignal(
    mRelay.each([=](const std::string& oldName, const std::string& newName) {
      mpRobotSelector->setItemText(entryOf(oldName), QString::fromStdString(newName));
    })));
  mRelay.keep(robotManager()->connectToRobotConfigurationChangedSignal(mRelay.each([this](const std::string& name) {
    if (name == getSelectedRobot())
      showSelectedRobot();
  })));
}

// Robots

std::string RobotParts::getSelectedRobot() const { return mpRobotSelector->currentText().toStdString(); }

void RobotParts::selectRobotWithParts()
{
  // Leaves the selection alone if no robot has a component slot.
  for (const std::string& name : robotManager()->getRobotNames())
    if (!robotManager()->getRobot(name)->listComponentSlots().empty())
      return mpRobotSelector->setCurrentText(QString::fromStdString(name));
}

void RobotParts::addRobotClicked()
{
  const QString name = QInputDialog::getText(this, "Adding robot", "Enter name for the new robot");
  // A cancelled dialog gives an empty name as well.
  if (name.isEmpty())
    return;
  try
  {
    robotManager()->addRobotName(name.toStdString());
    // Relies on the added signal having put the name into the selector by now; a combo box that is
    // not editable ignores unknown text.
    mpRobotSelector->setCurrentText(name);
  }
  catch (const lirka::aux::DuplicateNameException& error)
  {
    report("Name already in use.", error, "void lirka::proc::dev::gui::RobotManager::addRobotClicked()");
  }
  catch (const lirka::aux::InvalidNameException& error)
  {
    report("Invalid name.", error, "void lirka::proc::dev::gui::RobotManager::addRobotClicked()");
  }
}

void RobotParts::report(const QString& title, const lirka::aux::ExceptionBase& error, const std::string& source)
{
  // Logged first, as the message box blocks until the user closes it.
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->error(error.exceptionInfo(), source);
  QMessageBox::critical(this, title, QString::fromStdString(error.exceptionInfo()));
}

void RobotParts::loadConfigurationTriggered()
{
  const QString file = QFileDialog::getOpenFileName(this, "Select a configuration file to load.", "", "*");
  if (!file.isEmpty())
    loadConfiguration(file.toStdString());
}

void RobotParts::loadConfigurationFromResourceTriggered()
{
  const lirka::aux::Path path = lirka::aux::gui::ResourceDialog::openResource(this, {".json"});
  if (!path.empty())
    loadConfiguration(path);
}

namespace
{
/// A robot loses all its parts before it reads its files.
void checkFiles(const lirka::aux::Path& path)
try
{
  // Both files are read just to see whether that works, and their contents are dropped again.
  lirka::aux::ConfigurationNode configuration, description;
  lirka::aux::readJsonFile(path, configuration);
  // A missing entry and an empty one are treated alike.
  const std::string descriptionFile = configuration.get("description file", "");
  if (descriptionFile.empty())
    LIRKA_THROW(lirka::aux::MalformedConfigurationTreeException, "No \"description file\" specified for the robot.");
  lirka::aux::readJsonFile(lirka::aux::locateResource(descriptionFile), description);
}
catch (const boost::property_tree::ptree_error& error)
{
  // loadConfiguration() has no handler for errors of the property tree, so they would get past it
  // unreported.
  LIRKA_THROW(lirka::aux::MalformedConfigurationTreeException, error.what());
}
}

void RobotParts::loadConfiguration(const lirka::aux::Path& path)
{
  const std::string source = "void lirka::proc::dev::gui::RobotManager::loadConfigurationFromResourceTriggered()";
  try
  {
    // Throws before anything is changed, so a robot keeps its template name and its parts if one
    // of the files cannot be read.
    checkFiles(path);
    // Its card would go on showing a configuration of the template.
    robotManager()->setRobotTemplateName(getSelectedRobot(), "");
    robotManager()->loadRobotConfiguration(getSelectedRobot(), path);
    return;
  }
  catch (const lirka::aux::ResourceNotFoundException& error)
  {
    // Has to stand before the handler for the base class, which would catch this one too and call
    // the file invalid.
    report("Resource not found.", error, source);
  }
  catch (const lirka::aux::ExceptionBase& error)
  {
    report("Invalid configuration file.", error, source);
  }
  showSelectedRobot(); // with the parts that it has got nevertheless
}

// Parts

void RobotParts::showSelectedRobot()
{
  // The index is -1 once the last robot is gone. The buttons are then disabled and the view is
  // left empty.
  const bool isSelected = mpRobotSelector->currentIndex() != -1;
  mpLoadButton->setEnabled(isSelected);
  mpRemoveButton->setEnabled(isSelected);
  mpRobotTree->clear();
  // Otherwise the pane would go on showing a part of the robot selected before.
  mpPropertyPane->resetContents();
  if (!isSelected)
    return;
  const lirka::dev::RobotPtr robot = robotManager()->getRobot(getSelectedRobot());
  addParts(mpRobotTree, COMPONENTS, robot->listComponentSlots(),
           [&](const std::string& slot) { return findComponent(*robot, slot); });
  addParts(mpRobotTree, CHANNELS, robot->listChannels(),
           [&](const std::string& name) { return findChannel(*robot, name); });
  mpRobotTree->resizeColumnToContents(0);
}

void RobotParts::showSelectedPart()
{
  const QTreeWidgetItem* const item = mpRobotTree->currentItem();
  lirka::aux::ConfigurablePtr part;
  // A heading has no parent and so leaves the part null, as does a listed part that does not exist
  // yet. In both cases the pane is emptied.
  if (item && item->parent())
  {
    const lirka::dev::RobotPtr robot = robotManager()->getRobot(getSelectedRobot());
    const std::string name = item->text(0).toStdString();
    if (item->parent()->text(0) == COMPONENTS)
      part = findComponent(*robot, name);
    else
      part = findChannel(*robot, name);
  }
  if (part)
    mpPropertyPane->display(part);
  else
    mpPropertyPane->resetContents();
}
}

#include "processing/devices/gui/moc_RobotParts.cpp"
