/*
 * Connects the buttons of a panel to a drive and shows its wheel speeds and encoders. The start
 * and stop buttons send their commands through command(), which logs exceptions of the library.
 * The display is independent of them: a timer reads the drive ten times a second.
 */
#include "devices/kteam/gui/DriveControlWidget.h"

#include "auxiliaries/Log.h"
#include "devices/kteam/Drive.h"
#include "ui_DriveControlWidget.h"

namespace lirka::dev::kteam::gui
{
DriveControlWidget::DriveControlWidget(const boost::shared_ptr<Drive>& drive, QWidget* parent)
  : BaseWidget("DriveControlWidget", parent),
    mDrive(drive),
    mForm(new Ui_DriveControlWidget)
{
  constexpr int REFRESH_INTERVAL = 100; // milliseconds

  mForm->setupUi(this);
  // The fields begin with the drive's present values, so pressing start at once does not bring in
  // unrelated numbers.
  mForm->spinBoxForwardVelocity->setValue(mDrive->getForwardVelocity() / unit::DEFAULT_VELOCITY_UNIT);
  mForm->spinBoxTurningRate->setValue(mDrive->getTurningRate() / unit::DEFAULT_ANGULAR_VELOCITY_UNIT);
  connect(mForm->pushButtonStart, &QPushButton::pressed, this, &DriveControlWidget::drive);
  connect(mForm->pushButtonStop, &QPushButton::pressed, this, &DriveControlWidget::stop);
  connect(mForm->pushButtonReset, &QPushButton::pressed, this, &DriveControlWidget::reset);
  startTimer(REFRESH_INTERVAL);
}

// Defined here because the unique_ptr can delete the form only where its type is complete.
DriveControlWidget::~DriveControlWidget() = default;

void DriveControlWidget::drive()
{
  // The order matters: the controller ends and user commands are let through before the new
  // velocity is set. If one step throws, the later ones are skipped.
  command([this] {
    mDrive->endController(); // a brake, by which the wheels would stand still
    mDrive->setSuppressUserSideInteraction(false);
    mDrive->setForwardVelocityAndTurningRate(mForm->spinBoxForwardVelocity->value() * unit::DEFAULT_VELOCITY_UNIT,
                                             mForm->spinBoxTurningRate->value() * unit::DEFAULT_ANGULAR_VELOCITY_UNIT);
  });
}

void DriveControlWidget::stop()
{
  command([this] { mDrive->stop(); });
}

void DriveControlWidget::reset() { mDrive->reset(); }

/// An architecture may be driving the robot by commands of another type, which the drive does not mix.
void DriveControlWidget::command(const std::function<void()>& send) const
try
{
  send();
}
catch (const aux::ExceptionBase& exception)
{
  // The exception ends here, since it must not travel on through Qt's event handling.
  aux::Singleton<aux::Log>::getInstance()->error(exception.getMessage(),
                                                 "lirka::dev::kteam::gui::DriveControlWidget::command()");
}

void DriveControlWidget::timerEvent(QTimerEvent*)
{
  const Drive::WheelSpeeds speeds = mDrive->getWheelSpeed();
  mForm->valueLeftWheelSpeed->display(speeds[0] / unit::DEFAULT_VELOCITY_UNIT);
  mForm->valueRightWheelSpeed->display(speeds[1] / unit::DEFAULT_VELOCITY_UNIT);
  // These come from the measurement buffer, so refreshing the display sends nothing to the robot.
  const std::vector<int> encoders = mDrive->getEncoders();
  mForm->valueLeftEncoder->display(encoders[0]);
  mForm->valueRightEncoder->display(encoders[1]);
}
}

#include "moc_DriveControlWidget.cpp"
