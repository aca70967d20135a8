/*
 * Operates the control widget of a drive as a user would and compares it with a drive whose hooks
 * replace the hardware. Commands go from the spin boxes through the start button to the drive and
 * end in mSent; measurements go from the encoder hook to the displays, which the tests read while
 * events are processed.
 */
#include "devices/kteam/gui/DriveControlWidget.h"

#include "devices/kteam/Drive.h"
#include "tests/LogRecorder.h"
#include "tests/waitFor.h"

#include <QApplication>
#include <QDoubleSpinBox>
#include <QElapsedTimer>
#include <QLCDNumber>
#include <QPushButton>
#include <gtest/gtest.h>

using namespace lirka;

namespace
{
/// Its wheels, 0.1 m apart, have counted something.
class Robot : public dev::kteam::Drive
{
public:
  Robot()
  {
    registerCommandHook(WHEEL_SPEED, [this](const cv::Mat& speeds) { mSent = speeds.at<float>(0); });
    registerMeasurementHook(ENCODERS, [] { return cv::Mat(cv::Mat_<float>({2, 1}, {-42, 12345})); });
    setStepSize(unit::Time::from_value(0.001));
  }
  ~Robot() override { prepareComponentDestructAbsolutelyRequired(); }
  bool hasBeenSent(float speed) const { return std::abs(mSent - speed) < 1e-6; }

private:
  // Atomic, since the drive's communication writes it while the test polls it.
  std::atomic<float> mSent{0}; // to the left wheel
};

class DriveControlWidgetTest : public testing::Test
{
protected:
  template<class W> W* part(const char* name) { return widget.findChild<W*>(name); }
  void press(const char* button) { Q_EMIT part<QPushButton>(button)->pressed(); }
  double speedOf(int wheel) const { return robot->getWheelSpeed()[wheel].value(); }
  // Keeps the event loop going for up to 20 s, so that the widget can refresh itself. The
  // comparison is exact, so it suits values such as -0.5 that binary numbers hold exactly.
  bool shows(const char* display, double value)
  {
    QElapsedTimer timer;
    timer.start();
    while (part<QLCDNumber>(display)->value() != value && timer.elapsed() < 20000)
      qApp->processEvents(QEventLoop::AllEvents, 10);
    return part<QLCDNumber>(display)->value() == value;
  }

  const boost::shared_ptr<Robot> robot = boost::make_shared<Robot>();
  dev::kteam::gui::DriveControlWidget widget{robot};
};
}

TEST_F(DriveControlWidgetTest, drivesAndStops)
{
  part<QDoubleSpinBox>("spinBoxForwardVelocity")->setValue(-0.1);
  part<QDoubleSpinBox>("spinBoxTurningRate")->setValue(1.25);
  EXPECT_EQ(speedOf(0), 0);
  press("pushButtonStart");
  // Turning at 1.25 rad/s moves each wheel by 1.25 * 0.05 m = 0.0625 m/s, taken from the left
  // wheel's -0.1 and added to the right one's.
  EXPECT_NEAR(speedOf(0), -0.1625, 1e-6);
  EXPECT_NEAR(speedOf(1), -0.0375, 1e-6);
  press("pushButtonStop");
  EXPECT_EQ(speedOf(0), 0);
  EXPECT_EQ(part<QDoubleSpinBox>("spinBoxForwardVelocity")->value(), -0.1);

  const LogRecorder log;
  robot->startCommunication(false);
  // The start button has to lift both the brake and the suppression, otherwise the speed never
  // reaches the hook.
  robot->startBrakingNow();
  robot->setSuppressUserSideInteraction(true); // as after connecting in the editor
  press("pushButtonStart");
  EXPECT_TRUE(waitFor([&] { return robot->hasBeenSent(-0.1625f); })) << "Users may move a braked robot by hand.";
  robot->stopCommunication();
  robot->clearAll();
  // This leaves a command of another type pending, so the start button's command is refused with
  // one logged error.
  robot->setEncoders({0, 0});
  press("pushButtonStart");
  EXPECT_EQ(log.errors().size(), 1u) << "The drive takes commands of one type at a time.";
}

TEST_F(DriveControlWidgetTest, showsWhatTheWheelsDo)
{
  robot->startCommunication(false);
  robot->setWheelSpeed({unit::Velocity::from_value(0.0125), unit::Velocity::from_value(-0.5)});
  widget.show();
  EXPECT_TRUE(shows("valueLeftEncoder", -42));
  EXPECT_TRUE(shows("valueRightEncoder", 12345));
  EXPECT_TRUE(shows("valueRightWheelSpeed", -0.5));
}
