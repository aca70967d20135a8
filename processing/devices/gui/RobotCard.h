#pragma once

#include "devices/pointers.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QFrame>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;

namespace lirka::proc::dev::gui
{
class RobotCardIconHolder;

/// Asks first, since the settings of the robot go with it.
void removeRobot(const std::string& name, QWidget* asking);

/// Shows a robot of the robot manager and lets users choose what it is, connect, rename and remove it. The card stays
/// blank until a template is dropped on it or a file loaded, and ends with its robot.
class RobotCard : public QFrame
{
  Q_OBJECT

public:
  explicit RobotCard(const QString& robotName);
  ~RobotCard() override;

  const std::string& getRobotName() const { return mRobotName; }

Q_SIGNALS:
  /// The card was blank until now.
  void addBlankCard();
  void connectOnPlayChanged();

private:
  void buildLayout();
  void connectWidgets();
  void followManager();
  void followComponents();

  void showTemplate();
  void robotDropped(const QString& templateName);
  void setRobotTemplate(const std::string& templateName);
  void endBlankness();
  void listConfigurations(const std::string& templateName);
  void selectedConfigurationChanged(int index);
  void connectClicked();
  void startOrStop();
  void showState(const QString& icon, const QString& toolTip, const QString& style);
  void updateConnectionIcon();
  void robotNameEditValueChanged();

  const lirka::dev::RobotPtr mRobot;
  std::string mRobotName;
  std::string mConnectingFailure; // empty unless the last attempt failed

  QPushButton *const mRemove, *const mConnect;
  RobotCardIconHolder* const mIcon;
  QCheckBox* const mConnectOnPlay;
  QComboBox* const mConfigurations;
  QLineEdit* const mName;
  std::unique_ptr<proc::gui::Relay> mComponentsRelay; // to the components that the robot has now
  proc::gui::Relay mRelay;
};
}
