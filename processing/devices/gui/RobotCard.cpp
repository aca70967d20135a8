/*
 * Shows one robot as a card on which users choose its kind, configuration and name, and connect
 * it. Inputs go to the robot manager or the robot, and signals bring back what became of them, so
 * a new name or a removal takes effect here once the manager reports it. A blank card has its name
 * field disabled; as soon as the robot is found to have a kind, endBlankness() enables the field
 * and asks for another blank card. updateConnectionIcon() derives from the robot and the chosen
 * configuration what can be clicked, chosen or dropped.
 */
#include "processing/devices/gui/RobotCard.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/describeCurrentException.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "devices/Component.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "devices/exceptions.h"
#include "processing/devices/gui/RobotCardIconHolder.h"

namespace lirka::proc::dev::gui
{
namespace
{
const QString ICONS = ":/lirka/dev/gui/icons/";

boost::shared_ptr<lirka::aux::Log> log() { return lirka::aux::Singleton<lirka::aux::Log>::getInstance(); }

QPushButton* makeButton(const QString& icon, int iconSize, int size, const QString& toolTip)
{
  auto* const button = new QPushButton(QIcon(icon), "");
  button->setIconSize(QSize(iconSize, iconSize));
  button->setFixedSize(size, size);
  button->setToolTip(toolTip);
  return button;
}
}

RobotCard::RobotCard(const QString& robotName)
  : mRobot(robotManager()->getRobot(robotName.toStdString())),
    mRobotName(robotName.toStdString()),
    mRemove(makeButton(":/lirka/auxiliaries/gui/trashcan.svg", 16, 24, "Remove this robot")),
    mConnect(makeButton(ICONS + "not_connected.svg", 64, 64, "Click to connect the selected instance")),
    mIcon(new RobotCardIconHolder),
    mConnectOnPlay(new QCheckBox("connect on play?")),
    mConfigurations(new QComboBox),
    mName(new QLineEdit(robotName))
{
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
  setFixedWidth(200);
  setFrameShape(QFrame::StyledPanel);
  setStyleSheet("QFrame { background: rgba(156, 156, 156, 255) }");
  mConnectOnPlay->setToolTip("Disconnection has to be handled manually");
  // Has to come before showTemplate(), which enables what the robot is ready for. The disabled
  // name field also serves as the mark of a blank card.
  for (QWidget* const widget : std::initializer_list<QWidget*>{mRemove, mConfigurations, mName, mConnect})
    widget->setEnabled(false);
  buildLayout();
  showTemplate();
  QTimer::singleShot(0, this, &RobotCard::showTemplate); // Files tell what a robot is after they have added it.
  connectWidgets();
  followManager();
  followComponents();
}

RobotCard::~RobotCard() = default;

void RobotCard::buildLayout()
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(2, 2, 2, 2);
  layout->addWidget(mRemove, 0, Qt::AlignRight);
  // The stretch of 1 gives the icon all the height that the others leave.
  layout->addWidget(mIcon, 1);
  layout->addWidget(mConnect, 0, Qt::AlignHCenter);
  layout->addWidget(mConnectOnPlay);
  layout->addWidget(mConfigurations);
  layout->addWidget(mName);
}

void RobotCard::connectWidgets()
{
  connect(mConnect, &QPushButton::clicked, this, &RobotCard::connectClicked);
  connect(mIcon, &RobotCardIconHolder::robotDropped, this, &RobotCard::robotDropped);
  connect(mConfigurations, qOverload<int>(&QComboBox::currentIndexChanged), this,
          &RobotCard::selectedConfigurationChanged);
  // The name is read at the click, so a robot that was renamed meanwhile is still found.
  connect(mRemove, &QPushButton::clicked, this, [this] { removeRobot(mRobotName, this); });
  connect(mName, &QLineEdit::editingFinished, this, &RobotCard::robotNameEditValueChanged);
  connect(mConnectOnPlay, &QCheckBox::toggled, this, [this](bool isChecked) {
    robotManager()->setAutomaticallyConnect(mRobotName, isChecked);
    Q_EMIT connectOnPlayChanged();
  });
}

void RobotCard::followManager()
{
  // The manager reports each removal to all cards, so each compares the name. The card is deleted
  // later because its own callback is still running.
  mRelay.keep(robotManager()->connectToRobotRemovedSignal(mRelay.each([this](const std::string& name) {
    if (name != mRobotName)
      return;
    mRelay.dropConnections(); // Another robot may get the name before the card is gone.
    hide();
    deleteLater();
  })));
  mRelay.keep(robotManager()->connectToRobotNameChangedSignal(
    mRelay.each([this](const std::string& oldName, const std::string& newName) {
      if (oldName != mRobotName)
        return;
      // Apart from the constructor, this is the one place that sets the name, so a rename made
      // elsewhere arrives here, too.
      mRobotName = newName;
      mName->setText(QString::fromStdString(newName));
    })));
  mRelay.keep(robotManager()->connectToRobotConfigurationChangedSignal(mRelay.each([this](const std::string& name) {
    if (name != mRobotName)
      return;
    // Another configuration brings other components, and the hooks of the former ones would tell
    // nothing about them.
    followComponents();
    QTimer::singleShot(0, this, &RobotCard::showTemplate); // The manager notes the configuration afterwards.
  })));
}

void RobotCard::followComponents()
{
  // The former relay goes together with the hooks it kept, so a component that is still present is
  // not followed twice.
  mComponentsRelay = std::make_unique<proc::gui::Relay>();
  // They tell of it while they start and stop, so their state is looked at afterwards.
  const auto update =
    mComponentsRelay->latest([this] { QTimer::singleShot(0, this, [this] { updateConnectionIcon(); }); });
  for (const lirka::dev::ComponentPtr& component : mRobot->getPresentComponents())
  {
    mComponentsRelay->keep(component->registerConnectedHook(update));
    mComponentsRelay->keep(component->registerDisconnectedHook(update));
  }
  // A failure of the former components says nothing about the new ones and would hide their state.
  mConnectingFailure.clear();
  updateConnectionIcon();
}

// The kind of robot

void RobotCard::showTemplate()
{
  try
  {
    // Throws for a robot without a template. That is either a blank one, whose card stays as it
    // is, or one from a file, which gets a generic icon and an empty list.
    const std::string templateName = robotManager()->getRobotTemplateName(mRobotName);
    const QSignalBlocker blocker(mConnectOnPlay);
    mConnectOnPlay->setChecked(robotManager()->isAutomaticallyConnecting(mRobotName));
    setRobotTemplate(templateName); // Those from users' own files have none.
  }
  catch (const lirka::dev::TemplateNotFoundException&)
  {
    if (robotManager()->isBlank(mRobotName))
      return;
    // Clearing a filled list reports index -1, for which selectedConfigurationChanged() would
    // delete the robot's visualization.
    const QSignalBlocker blocker(mConfigurations);
    mConfigurations->clear();
    mIcon->setIcon(ICONS + "generic_hardware_icon.svg");
    endBlankness();
  }
  updateConnectionIcon();
}

void RobotCard::endBlankness()
{
  // Read before the field is enabled, so that later calls, as from each showTemplate(), do not ask
  // for further blank cards.
  const bool wasBlank = !mName->isEnabled();
  mRemove->setEnabled(true);
  mName->setEnabled(true);
  setStyleSheet("");
  if (wasBlank)
    Q_EMIT addBlankCard();
}

void RobotCard::robotDropped(const QString& templateName)
{
  // With a template, the list holds at least its placeholder. The test comes first because asking
  // for the name of a missing template throws.
  const bool hasTemplate = mConfigurations->count() > 0;
  if (hasTemplate && robotManager()->getRobotTemplateName(mRobotName) == templateName.toStdString())
    return; // It would lose its settings.
  robotManager()->setRobotTemplateName(mRobotName, templateName.toStdString());
  // This fills the list with its signals blocked, so what is selected afterwards has to be passed
  // on explicitly.
  setRobotTemplate(templateName.toStdString());
  // Else a robot of the former kind would be shown, connected and saved as one of the new kind.
  if (mConfigurations->currentIndex() > 0)
    selectedConfigurationChanged(mConfigurations->currentIndex());
  else
    robotManager()->unloadRobotConfiguration(mRobotName);
}

void RobotCard::setRobotTemplate(const std::string& templateName)
{
  listConfigurations(templateName);
  mIcon->setIconFromTemplate(templateName);
  mConfigurations->setEnabled(true);
  endBlankness();
}

void RobotCard::listConfigurations(const std::string& templateName)
{
  // Fetched before the list is cleared: if this throws, the list stays as it was.
  const std::vector<std::string> names = robotManager()->getTemplate(templateName).getConfigurationNames();
  const QSignalBlocker blocker(mConfigurations);
  mConfigurations->clear();
  // Takes index 0, so real configurations start at 1, and tests for an index above 0 rely on that.
  mConfigurations->addItem("-- select to instantiate --");
  for (const std::string& name : names)
    mConfigurations->addItem(QString::fromStdString(name));
  const std::string loaded = robotManager()->getRobotTemplateConfiguration(mRobotName);
  // findText() gives -1 for a name that is not in the list, which the maximum turns into the
  // placeholder at 0.
  mConfigurations->setCurrentIndex(std::max(0, mConfigurations->findText(QString::fromStdString(loaded))));
}

void RobotCard::selectedConfigurationChanged(int index)
{
  if (index > 0)
    robotManager()->loadRobotTemplateConfiguration(mRobotName, mConfigurations->itemText(index).toStdString());
  else
    lirka::aux::Singleton<lirka::aux::gl::GlobalScene>::getInstance()->deleteObjectVisualization(mRobotName);
  updateConnectionIcon();
}

// Connecting

void RobotCard::connectClicked()
{
  mConnect->setEnabled(false);
  // Keeps the present style, so that just the icon changes until the outcome is known.
  showState(ICONS + "connecting.svg", "", mConnect->styleSheet());
  mConnect->repaint(); // Connecting keeps the window busy.
  mConnectingFailure.clear();
  try
  {
    startOrStop();
  }
  catch (...)
  {
    // Whatever was thrown ends here and becomes the tool tip of the button, so that the code below
    // still runs.
    mConnectingFailure = lirka::aux::describeCurrentException();
    log()->error("Connecting failed: " + mConnectingFailure, "void lirka::dev::gui::RobotCard::connectClicked()");
  }
  // Needed after success and failure alike, since it also enables the button again.
  updateConnectionIcon();
}

void RobotCard::startOrStop()
{
  // A robot that is connected in part is stopped, so completing the connection takes a second
  // click.
  if (mRobot->areSomeComponentsCommunicating())
    mRobot->stopCommunicationOfComponents();
  else
    mRobot->startCommunicationOfComponents(true);
}

void RobotCard::showState(const QString& icon, const QString& toolTip, const QString& style)
{
  mConnect->setIcon(QIcon(icon));
  mConnect->setToolTip(toolTip);
  mConnect->setStyleSheet(style);
}

void RobotCard::updateConnectionIcon()
{
  const bool isConnected = mRobot->areSomeComponentsCommunicating(); // at least in part
  // An empty list has index -1 and thus does not count as a placeholder: robots without a template
  // can be connected, too.
  const bool isPlaceholder = mConfigurations->currentIndex() == 0;
  // A running robot can be stopped in any case, while starting needs a configuration and at least
  // one component.
  mConnect->setEnabled(isConnected || (!isPlaceholder && !mRobot->getPresentComponents().empty()));
  // What the robot is cannot change while it runs.
  mConfigurations->setEnabled(!isConnected && mConfigurations->count() > 0);
  mIcon->setAcceptDrops(!isConnected);
  // The order decides: with 2 of 3 components running after a failed attempt, the error is shown
  // and not the partial connection. Once all run, an old failure no longer matters.
  if (isConnected && mRobot->areAllComponentsCommunicating())
    showState(ICONS + "connected.svg", "Fully connected",
              "QPushButton { background: rgb(222, 10, 244); color: rgb(233, 10, 255); }");
  else if (!mConnectingFailure.empty())
    showState(":/lirka/auxiliaries/gui/error.svg", QString::fromStdString(mConnectingFailure), "");
  else if (isConnected)
    showState(ICONS + "partially_connected.svg", "Partially connected",
              "QPushButton { background: qlineargradient(x1:0, y1:0, x2:1, y2:1, stop:0 white, "
              "stop:0.4 rgba(10, 10, 10, 40), stop:1 rgb(233, 10, 255)); }");
  else
    showState(ICONS + "not_connected.svg", "Not connected", "");
}

// The robot as a whole

void removeRobot(const std::string& name, QWidget* asking)
{
  const QString question = "Are you sure you want to delete the robot \"" + QString::fromStdString(name) + "\"?";
  // The card is left alone here, as it goes when the manager reports the removal.
  if (QMessageBox::question(asking, "Delete robot?", question) == QMessageBox::Yes)
    robotManager()->removeRobot(name);
}

void RobotCard::robotNameEditValueChanged()
{
  // Copies, because a successful rename changes mRobotName while the old name is still needed for
  // the log.
  const std::string oldName = mRobotName, newName = mName->text().toStdString();
  // Leaving the field also ends editing, even if nothing was typed.
  if (newName == oldName)
    return;
  // This also covers a message box that takes the focus and ends editing once more: the text then
  // equals the old name, and no second attempt follows.
  mName->setText(QString::fromStdString(oldName)); // until the manager has accepted the new one
  if (newName.empty())
    return;
  try
  {
    robotManager()->renameRobot(oldName, newName);
    log()->message("\"" + oldName + "\" was renamed to \"" + newName + "\"",
                   "lirka::dev::gui::RobotCard::robotNameEditValueChanged()");
  }
  catch (const lirka::aux::ExceptionBase& error)
  {
    QMessageBox::critical(this, "Renaming failed", QString::fromStdString(error.getMessage()));
  }
}
}

#include "processing/devices/gui/moc_RobotCard.cpp"
