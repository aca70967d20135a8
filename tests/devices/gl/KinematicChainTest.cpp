/*
 * Draws a two-jointed arm as sticks and compares the measured box with its geometry. The fixture
 * writes a robot description to a file, reads it back and takes the chain from the robot. Tests
 * then change the chain or the figure and measure again, which shows whether the drawing follows.
 */
#include "devices/gl/KinematicChain.h"

#include "auxiliaries/ObjectListParameter.h"
#include "devices/ComponentSlot.h"
#include "devices/RobotManager.h"
#include "tests/DrawnScene.h"
#include "tests/devices/RobotFiles.h"

using namespace lirka;

namespace
{
// At rest this is an upright stick at x = -1, with joints at heights 0 and 0.5 and its end
// effector at height 1. Both joints turn about y, so the arm leans along x.
const char* const DESCRIPTION = R"({
  'component slots': {'arm': {'available components': {'x': {'test.Arm': {
    'joints': {
      'lirka.dev.KinematicChain.Joint': {'position': [0, 0, 0], 'axis': [0, 1, 0]},
      'lirka.dev.KinematicChain.Joint': {'position': [0, 0, 0.5], 'axis': [0, 1, 0]}
    },
    'root coordinate frame': {'initial translation': [-1, 0, 0]},
    'end-effector coordinate frame': {'initial translation': [0, 0, 1]}
  }}}}},
  'GL visualisation class': 'lirka.dev.gl.StickFigure'
})";

class KinematicChainTest : public DrawnScene
{
protected:
  KinematicChainTest()
  {
    robot->postConstructor();
    robot->readJson(files.writeRobot("robot", DESCRIPTION, "{'arm': 'x'}"));
    // The component comes out of the configuration, so it can be fetched only after reading.
    chain = boost::dynamic_pointer_cast<dev::KinematicChain>(robot->getComponent("arm"));
    chain->updatedUserSideMeasurementSlot();
  }

  const robots::Files files;
  const dev::RobotPtr robot{new dev::Robot};
  dev::KinematicChainPtr chain;
};
}

TEST_F(KinematicChainTest, reachesFromItsBaseToItsEndEffector)
{
  const auto figure = boost::make_shared<dev::gl::KinematicChain>(chain);
  figure->setResolution(20);
  mScene.addObjectVisualization(figure);
  // The base reaches 0.115 to either side of x = -1. Without it, the stick's 0.05 remains.
  expectBox({-1.115, -.115, -.05}, {-.885, .115, 1.05}, measure());
  figure->setDisplayBase(false);
  expectBox({-1.05, -.05, -.05}, {-.95, .05, 1.05}, measure());
  figure->setVisibility(false);
  // The arm stands at x = -1, so an upper bound below -2 can only be that of an empty box.
  EXPECT_LT(measure().to[0], -2) << "Something was drawn.";
}

TEST_F(KinematicChainTest, showsHowTheEndEffectorMoves)
{
  const auto figure = boost::make_shared<dev::gl::KinematicChain>(chain);
  figure->setDisplayBase(false);
  mScene.addObjectVisualization(figure);
  chain->setStepSize(unit::Time::from_value(.001));
  chain->startCommunication(false);
  chain->setJointVelocities(std::vector<float>{.5f, 0});
  while (chain->getJointAngle(0) < .1)
    chain->waitUntilCommunicated();
  chain->stopCommunication();
  chain->updatedUserSideMeasurementSlot();
  // The velocity is drawn from the tip, as far as it would move in one second. At an angle of 0.1
  // the tip is at about -0.9 and moves at about 0.5, so the drawing ends near -0.4.
  const cv::Mat tip = chain->calculateEndEffectorPosition() + chain->calculateEndEffectorVelocity();
  EXPECT_NEAR(tip.at<float>(0), measure().to[0], .01);
}

TEST_F(KinematicChainTest, showsTheChainsThatARobotHasNow)
{
  mScene.addObjectVisualization(robot->getVisualisationPtr());
  EXPECT_NEAR(1.05, measure().to[2], .01);
  chain->getRootCoordinateFrame()->setTranslation(std::vector<float>{0, 0, .5f});
  // The root rose by 0.5, and the figure already in the scene has to show it.
  EXPECT_NEAR(1.55, measure().to[2], .01);
}

TEST_F(KinematicChainTest, followsUsersWhoAddAndRemoveJoints)
{
  mScene.addObjectVisualization(boost::make_shared<dev::gl::KinematicChain>(chain));
  const auto joints = chain->getParameterAs<aux::ObjectListParameter>("joints");
  joints->pushBack("lirka.dev.KinematicChain.Joint");
  EXPECT_NO_THROW(measure());
  EXPECT_EQ(3, chain->getJointAngles().rows);
  // Removing the first joint moves the others up, so index 0 is valid until none is left. The
  // figure was made for two joints and must cope with none.
  while (joints->size() > 0)
    joints->removeObject(0);
  EXPECT_NO_THROW(measure());
}
