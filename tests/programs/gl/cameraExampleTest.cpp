/*
 * Loads the camera example, connects its robot and steps the architecture by hand until the robot
 * has moved towards the ball, then changes the target place and expects the drive to fade. One
 * helper copies a step's output, another repeats a cycle of events, triggers and robot
 * communication until a condition holds. The robot manager is a singleton, so the robot is taken
 * out again at the end.
 */
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/jsonFile.h"
#include "devices/Component.h"
#include "devices/ComponentSlot.h"
#include "devices/RobotManager.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"
#include "tests/waitFor.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::proc;

TEST(CameraExample, drivesToTheRedBallAndStopsWhenItIsGone)
{
  const std::string path = std::getenv("LIRKA_SOURCE_DIR") + std::string("/examples/camera.json");
  aux::ConfigurationNode file;
  aux::readJsonFile(path, file);
  const auto robots = aux::Singleton<dev::RobotManager>::getInstance();
  robots->readRobotConfigurations(file.get_child("ui generic.robots"));
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  group->readJson(path);
  group->setLoopMode(aux::LoopMode::FakeDT);
  robots->connectRobotsAutomatically();
  const dev::ComponentPtr base = robots->findComponentSlot("youbot.base")->getComponent();
  base->setCommunicationStepSize(unit::Time::from_value(0.001));
  aux::globalClock()->reset();

  const auto output = [&](const char* step, const char* slot) {
    const auto data =
      boost::dynamic_pointer_cast<const aux::MatData>(group->getElementAs<Step>(GroupPath(step))->getOutput(slot));
    // The lock is held until the clone is made, so the caller gets a matrix of its own that later
    // steps cannot change.
    const QReadLocker locker(&data->getLock());
    return cv::Mat_<float>(data->getData().clone());
  };
  const auto run = [&](const std::function<bool()>& condition) {
    return waitFor([&] {
      QCoreApplication::processEvents(); // The camera films.
      group->stepTriggers();
      base->waitUntilCommunicated();
      return condition();
    });
  };
  const auto turn = [&] { // to the left, seen from the left front wheel and the right one
    const cv::Mat_<float> wheels = output("vehicle", "Wheel Velocities");
    // As long as the output does not have four entries, 0 keeps the first condition below from
    // being met.
    return wheels.total() == 4 ? wheels(1) - wheels(0) : 0;
  };
  ASSERT_TRUE(run([&] { return std::abs(turn()) > 1; }));
  EXPECT_GT(turn(), 0) << "A real robot would turn away from the ball.";
  const auto place = [&] { return output("path.all ways", "integration result"); };
  // The size is tested first, so that no entry is read from an empty matrix.
  ASSERT_TRUE(run([&] { return place().total() == 3 && place()(0) > 1; }));
  // On a straight way to the ball the ratio is 0.9 / 3 = 0.3; 0.2 to 0.4 will do.
  EXPECT_NEAR(0.3, place()(1) / place()(0), 0.1) << "The ball lies at 3, 0.9.";
  boost::dynamic_pointer_cast<aux::DoubleVectorParameter>(
    group->getElement(GroupPath("target place"))->getParameter("entries"))
    ->setValue(std::vector<double>{-3, 0, 0});
  EXPECT_TRUE(run([&] { return cv::norm(output("drive", "product")) < 0.1; }));
  robots->removeRobot("youbot");
}
