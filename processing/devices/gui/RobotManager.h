#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QHBoxLayout;

namespace lirka::proc::dev::gui
{
/// The editor's window for the robots of the process. There is always a blank robot, onto which users drop a template.
class RobotManager : public QWidget
{
  Q_OBJECT

public:
  RobotManager();

Q_SIGNALS:
  void closeRobotManager();
  /// What architectures store of their robots has changed.
  void robotsChanged();

protected:
  void keyPressEvent(QKeyEvent* event) override;

private:
  QWidget* buildVisualTab();
  void followManager();
  void addRobotName(const std::string& name);
  void addBlankRobotIfNeeded();

  QHBoxLayout* const mCards;
  proc::gui::Relay mRelay;
};
}
