#pragma once

#include "processing/gui/classes.h"

#include <QLabel>

namespace lirka::proc::dev::gui
{
/// The picture of a robot, onto which users drop the template that it is to be built from.
class RobotCardIconHolder : public QLabel
{
  Q_OBJECT

public:
  RobotCardIconHolder();
  void setIconFromTemplate(const std::string& templateName);
  void setIcon(const QString& path);

Q_SIGNALS:
  void robotDropped(const QString& templateName);

protected:
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;
};
}
