#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QComboBox;
class QPushButton;
class QTreeWidget;

namespace lirka::proc::aux::gui
{
class PropertyPane;
}

namespace lirka::aux
{
class ExceptionBase;
class Path;
}

namespace lirka::proc::dev::gui
{
/// Lets users load configuration files into robots, and edit the parameters of their components and channels.
class RobotParts : public QWidget
{
  Q_OBJECT

public:
  RobotParts();
  /// Into the selected robot. What is wrong with the file is shown to the user.
  void loadConfiguration(const lirka::aux::Path& path);

Q_SIGNALS:
  /// Somebody has changed a parameter of the selected part.
  void parametersChanged();

private:
  void buildLayout();
  void followManager();
  void addRobotClicked();
  void loadConfigurationTriggered();
  void loadConfigurationFromResourceTriggered();
  void report(const QString& title, const lirka::aux::ExceptionBase& error, const std::string& source);

  std::string getSelectedRobot() const;
  /// The first one, if there is any: blank ones have nothing to show.
  void selectRobotWithParts();
  void showSelectedRobot();
  void showSelectedPart();

  QComboBox* const mpRobotSelector;
  QPushButton *const mpLoadButton, *const mpRemoveButton;
  QTreeWidget* const mpRobotTree;
  proc::aux::gui::PropertyPane* const mpPropertyPane;
  proc::gui::Relay mRelay;
};
}
