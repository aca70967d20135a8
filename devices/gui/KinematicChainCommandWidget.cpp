/*
 * Lets users type joint values and send them to a chain once or ten times a second, brake it, and
 * keep named postures in the chain and in a JSON file. The boxes in mJoints are the shared state:
 * update() fills them with measured values, changeInitialConfig() with a posture, and
 * sendCommand() and saveInitialConfiguration() read them. The index of the working mode decides
 * what their numbers mean. Sending begins with takeOver(), which remembers the number of brakes;
 * timerEvent() compares it before it sends again and gives up when the chain has braked since.
 */
#include "devices/gui/KinematicChainCommandWidget.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/gui/DecimalSpinBox.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/numberText.h"
#include "devices/KinematicChain.h"
#include "devices/gui/jointValue.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QHideEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

namespace lirka::dev::gui
{
namespace
{
const std::string SOURCE = "lirka::dev::gui::KinematicChainCommandWidget::";

aux::Log& log() { return *aux::Singleton<aux::Log>::getInstance(); }

// Chains of the same name share one file. For a chain named "arm" it is
// initial_configurations_arm.json.
aux::Path fileOf(const KinematicChain& chain)
{
  return aux::Path::globalCofigurationBaseDirectory()
         + aux::Path("initial_configurations_" + chain.copyOfName() + ".json");
}

/// A file that cannot be read stays as it is: it may hold postures that somebody wants to rescue.
void editFile(const aux::Path& file, const std::function<void(aux::ConfigurationNode&)>& edit)
{
  aux::ConfigurationNode configurations;
  if (file.exists())
    aux::readJsonFile(file, configurations);
  // A file that does not exist yet starts as an empty tree, so the first posture that is saved
  // creates it.
  edit(configurations);
  file.createDirectories();
  aux::writeJsonFile(file, configurations);
}

// One column with a row for each box, in the order of the joints.
cv::Mat valuesIn(const std::vector<QDoubleSpinBox*>& joints)
{
  cv::Mat values(static_cast<int>(joints.size()), 1, CV_32F);
  for (int i = 0; i < values.rows; ++i)
    values.at<float>(i) = static_cast<float>(joints[i]->value());
  return values;
}
}

KinematicChainCommandWidget::KinematicChainCommandWidget(const KinematicChainPtr& chain, QWidget* parent,
                                                         Qt::WindowFlags flags)
  : QWidget(parent, flags),
    mChain(chain),
    mLayout(new QGridLayout(this)),
    mWorkingMode(new QComboBox),
    mKeepSending(new QCheckBox("keep sending")),
    mInitialConfigurations(new QComboBox),
    mConfigurationName(new QLineEdit("configuration name"))
{
  initWindow();
}

// The joints must exist before update() fills them, and the postures come last because the current
// one may replace the measured values. Commands take the rows 0 to 6 and joints one row each, so
// the postures start at row 7 for up to seven joints and at row 10 for ten.
void KinematicChainCommandWidget::initWindow()
{
  setWindowTitle("Command");
  addCommands();
  addJoints();
  update();
  addInitialConfigurations(std::max(7, static_cast<int>(mJoints.size())));
}

QPushButton* KinematicChainCommandWidget::addButton(const char* text, int row, int column, int columns,
                                                    void (KinematicChainCommandWidget::*slot)())
{
  auto* const button = new QPushButton(text);
  // The slot runs as soon as the button goes down, not when it is let go.
  connect(button, &QPushButton::pressed, this, slot);
  mLayout->addWidget(button, row, column, 1, columns);
  return button;
}

void KinematicChainCommandWidget::addCommands()
{
  mLayout->addWidget(new QLabel("<b>Commands</b>"), 0, 0);
  mLayout->addWidget(new QLabel("operate on:"), 1, 0, Qt::AlignLeft);
  // The order matters too: jointValue() gets the index as its quantity, and changeInitialConfig()
  // relies on 0 being the angles.
  mWorkingMode->addItems({"Joint Angles", "Joint Velocities", "Joint Accelerations"}); // as the chain names its types
  connect(mWorkingMode, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
          &KinematicChainCommandWidget::changeWorkingMode);
  mLayout->addWidget(mWorkingMode, 2, 0);
  addButton("send", 3, 0, 1, &KinematicChainCommandWidget::commandJoints);
  addButton("copy", 4, 0, 1, &KinematicChainCommandWidget::copyJoints);
  addButton("brake now!", 5, 0, 1, &KinematicChainCommandWidget::stopMovement);
  connect(mKeepSending, &QCheckBox::stateChanged, this, &KinematicChainCommandWidget::setKeepSendingState);
  mLayout->addWidget(mKeepSending, 6, 0);
}

void KinematicChainCommandWidget::addJoints()
{
  for (int i = 0; i < static_cast<int>(mChain->getNumberOfJoints()); ++i)
  {
    auto* const joint = new aux::gui::DecimalSpinBox;
    joint->setRange(-999999, 999999);
    joint->setKeyboardTracking(false); // The arm must not follow half a number.
    mLayout->addWidget(new QLabel("Joint " + QString::number(i)), i, 1, Qt::AlignRight);
    mLayout->addWidget(joint, i, 2);
    mJoints.push_back(joint);
  }
  // These two go through mJoints, so they must follow the loop that fills it.
  setDecimals(6);
  setSingleStep(0.01);
}

void KinematicChainCommandWidget::addInitialConfigurations(int row)
{
  auto* const line = new QFrame;
  line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
  mLayout->addWidget(line, row, 0, 1, 3, Qt::AlignTop);
  mLayout->addWidget(new QLabel("<b>Initial Configurations</b>"), row + 1, 0, Qt::AlignLeft);
  mLayout->addWidget(mConfigurationName, row + 2, 0);
  addButton("Save above values as initial configuration", row + 2, 1, 2,
            &KinematicChainCommandWidget::saveInitialConfiguration);
  loadInitialConfigurations();
  // Loading blocks the signals of the box, so the current posture has to be taken over by a call.
  changeInitialConfig();
  connect(mInitialConfigurations, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
          &KinematicChainCommandWidget::changeInitialConfig);
  mLayout->addWidget(mInitialConfigurations, row + 3, 0);
  addButton("apply", row + 3, 1, 1, &KinematicChainCommandWidget::applyInitialConfig)->setFixedWidth(150);
  addButton("delete", row + 3, 2, 1, &KinematicChainCommandWidget::deleteInitialConfig)->setFixedWidth(150);
}

void KinematicChainCommandWidget::setDecimals(unsigned int decimals)
{
  for (QDoubleSpinBox* joint : mJoints)
    joint->setDecimals(static_cast<int>(decimals));
}

void KinematicChainCommandWidget::setSingleStep(double step)
{
  for (QDoubleSpinBox* joint : mJoints)
    joint->setSingleStep(step);
}

// Commands

void KinematicChainCommandWidget::update()
{
  for (unsigned int i = 0; i < mJoints.size(); ++i)
  {
    const QSignalBlocker blocker(mJoints[i]);
    mJoints[i]->setValue(jointValue(*mChain, mWorkingMode->currentIndex(), i));
  }
}

// A pending command is of the former type and must go. The boxes need new values as well: an angle
// of 0.5 left in them would be sent as a velocity of 0.5, by the timer even without a click.
void KinematicChainCommandWidget::changeWorkingMode(int index)
{
  mWorkingMode->setCurrentIndex(index);
  mChain->clearUserSideCommand();
  copyJoints();
}

void KinematicChainCommandWidget::copyJoints()
{
  if (mChain->getSuppressUserSideInteraction())
    mChain->clearUserSideCommand(); // which may date from before it was connected
  mChain->beginUserSideInteraction();
  update();
}

void KinematicChainCommandWidget::remindOfConnecting(const std::string& operation) const
{
  // This is no more than a message. The callers carry on, and their command still reaches the
  // chain.
  if (!mChain->isCommunicating())
    log().message(mChain->prettifyName() + " is not connected, yet. Open the Robot Manager to connect.",
                  SOURCE + operation);
}

void KinematicChainCommandWidget::commandJoints()
{
  remindOfConnecting("commandJoints()");
  takeOver();
  sendCommand();
}

void KinematicChainCommandWidget::takeOver()
{
  // Counted before the controller is ended, so that a brake from here on makes a difference to
  // timerEvent().
  mBrakesBefore = mChain->countBrakes();
  mChain->endController();
}

void KinematicChainCommandWidget::timerEvent(QTimerEvent*)
{
  // If there had been 3 brakes at the takeover, 3 means going on and 4 means that somebody has
  // braked since. The count is not renewed here, or the brake would be overrun by the next
  // command.
  if (mChain->countBrakes() == mBrakesBefore)
    return sendCommand();
  // Unchecking the box calls setKeepSendingState(), which stops the timer.
  mKeepSending->setChecked(false);
  mChain->clearUserSideCommand(); // The last one may have come just after the brake.
}

void KinematicChainCommandWidget::sendCommand()
{
  mChain->setSuppressUserSideInteraction(false);
  const cv::Mat values = valuesIn(mJoints);
  const auto type = mChain->getCommandTypeForName(mWorkingMode->currentText().toStdString());
  // Held until the method returns, so that clearing the old command and setting the new one fall
  // under the same hold.
  const auto hold = mChain->holdCommands();
  mChain->clearUserSideCommand(); // An architecture may have given others.
  mChain->setUserSideCommandBuffer(type, values);
}

void KinematicChainCommandWidget::setKeepSendingState(int state)
{
  if (state == Qt::Unchecked)
    return mSendTimer.stop();
  remindOfConnecting("setKeepSendingState(int)"); // once, not with each command
  // Done once at the start. Taking over with each command would count a brake as seen and send on
  // regardless. The first command follows after one interval, not at once.
  takeOver();
  mSendTimer.start(mUpdateInterval, this);
}

void KinematicChainCommandWidget::stopMovement()
{
  remindOfConnecting("stopMovement()");
  // Stops the timer before the brake begins, rather than leaving it to timerEvent() to notice.
  mKeepSending->setChecked(false);
  mChain->startBrakingSlowly();
  // The boxes now show what was measured, so the next "send" does not repeat the old target by
  // accident.
  update();
}

/// Nobody would look for the robot's commander in a window that is gone. Minimising it is another matter.
void KinematicChainCommandWidget::hideEvent(QHideEvent* event)
{
  if (event->spontaneous())
    return;
  mKeepSending->setChecked(false);
  if (!mChain->getCommander()) // else an architecture drives it
    mChain->clearUserSideCommand();
}

// Initial configurations

std::string KinematicChainCommandWidget::getSelectedConfiguration() const
{
  // Empty when no posture is selected.
  return mInitialConfigurations->currentText().toStdString();
}

bool KinematicChainCommandWidget::checkSelectedConfiguration(const std::string& operation) const
{
  const std::string name = getSelectedConfiguration();
  const bool isKnown = mChain->hasInitialConfiguration(name);
  if (!isKnown)
    log().error("The configuration: " + name + " is not defined for: " + mChain->prettifyName()
                  + ". This is not supposed to happen!",
                SOURCE + operation);
  return isKnown;
}

void KinematicChainCommandWidget::loadInitialConfigurations()
{
  // Without this the first item added to the empty box would become current and call
  // changeInitialConfig(). Merely moving the mouse into the window would then switch the chain to
  // its first posture.
  const QSignalBlocker blocker(mInitialConfigurations);
  mInitialConfigurations->clear();
  for (const std::string& name : mChain->getInitialConfigurationNames())
    mInitialConfigurations->addItem(QString::fromStdString(name));
  // A name that is not in the list gives -1, which selects nothing.
  mInitialConfigurations->setCurrentIndex(
    mInitialConfigurations->findText(QString::fromStdString(mChain->getCurrentInitialConfigurationName())));
}

void KinematicChainCommandWidget::changeInitialConfig()
{
  // An empty selection is normal and passes silently; a name unknown to the chain is reported.
  if (mInitialConfigurations->currentIndex() < 0 || !checkSelectedConfiguration("changeInitialConfig()"))
    return;
  const std::string name = getSelectedConfiguration();
  mChain->setCurrentInitialConfiguration(name);
  mKeepSending->setChecked(false); // Users also choose a posture to delete it. "apply" moves the arm there.
  // Must precede the loop below: leaving another mode runs changeWorkingMode(), which fills the
  // boxes with measured angles and would overwrite the posture.
  mWorkingMode->setCurrentIndex(0);
  const cv::Mat angles = mChain->getInitialConfiguration(name);
  // A posture may have another number of joints. With 6 angles and 7 boxes the last box keeps its
  // value.
  for (int i = 0; i < std::min(angles.rows, static_cast<int>(mJoints.size())); ++i)
    mJoints[i]->setValue(angles.at<float>(i));
  Q_EMIT initialConfigurationsChanged();
}

void KinematicChainCommandWidget::applyInitialConfig()
{
  remindOfConnecting("applyInitialConfig()");
  if (!checkSelectedConfiguration("applyInitialConfig()"))
    return;
  mKeepSending->setChecked(false); // It would take the arm away from there.
  mChain->applyInitialConfiguration(getSelectedConfiguration());
}

void KinematicChainCommandWidget::saveInitialConfiguration()
try
{
  const cv::Mat angles = valuesIn(mJoints);
  aux::ConfigurationNode values;
  for (int i = 0; i < angles.rows; ++i)
    values.push_back({std::to_string(i), aux::ConfigurationNode(aux::numberToText(angles.at<float>(i)))});
  const std::string name = mConfigurationName->text().toStdString();
  // The file comes first: if it cannot be written, the exception leaves the chain without the
  // posture too. Erasing before adding keeps a second save under the same name from leaving two
  // entries.
  editFile(fileOf(*mChain), [&](aux::ConfigurationNode& configurations) {
    configurations.erase(name);
    configurations.push_back({name, values});
  });
  mChain->addInitialConfiguration(name, angles); // The others may be the architecture's own, and not those in the file.
  mChain->setCurrentInitialConfiguration(name);
  loadInitialConfigurations();
  if (mWorkingMode->currentIndex() != 0)
    changeInitialConfig(); // Users see that their velocities are angles there.
  Q_EMIT initialConfigurationsChanged();
}
catch (const std::exception& error)
{
  log().error(std::string("The initial configuration was not saved: ") + error.what(),
              SOURCE + "saveInitialConfiguration()");
}

void KinematicChainCommandWidget::deleteInitialConfig()
{
  // Read before the question, since the dialog runs an event loop in which the list may be loaded
  // again with another selection.
  const std::string name = getSelectedConfiguration();
  if (QMessageBox::question(this, "Please confirm deletion",
                            "Are you sure to delete " + QString::fromStdString(name)
                              + " from the list of initial configurations?")
      != QMessageBox::Yes)
    return;
  try
  {
    mChain->deleteInitialConfiguration(name);
    // Postures need not come from a file, and none is created just to erase a name from it.
    if (const aux::Path file = fileOf(*mChain); file.exists())
      editFile(file, [&](aux::ConfigurationNode& configurations) { configurations.erase(name); });
  }
  catch (const std::exception& error)
  {
    log().error("The initial configuration " + name + " was not deleted: " + error.what(),
                SOURCE + "deleteInitialConfig()");
  }
  // Also after a failure, so that the list shows what the chain really holds now.
  loadInitialConfigurations();
  changeInitialConfig();
}
}

#include "devices/gui/moc_KinematicChainCommandWidget.cpp"
