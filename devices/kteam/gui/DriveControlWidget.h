/*
 * Declares a panel that shares ownership of its drive, so the drive lives at least as long as the
 * panel.
 */
#pragma once

#include "auxiliaries/gui/BaseWidget.h"

#include <boost/smart_ptr/shared_ptr.hpp>
#include <functional>
#include <memory>

class Ui_DriveControlWidget;

namespace lirka::dev::kteam
{
class Drive;
}

namespace lirka::dev::kteam::gui
{
/// Steers a K-Team robot by hand, and shows how its wheels turn.
class DriveControlWidget : public aux::gui::BaseWidget
{
  Q_OBJECT

public:
  explicit DriveControlWidget(const boost::shared_ptr<Drive>& drive, QWidget* parent = nullptr);
  // Must stay out of the header, where the form's type is only declared and mForm could not delete
  // it.
  ~DriveControlWidget() override;

public Q_SLOTS:
  void drive();
  void stop();
  void reset();

private:
  void timerEvent(QTimerEvent* event) override;
  void command(const std::function<void()>& send) const;

  const boost::shared_ptr<Drive> mDrive;
  const std::unique_ptr<Ui_DriveControlWidget> mForm;
};
}
