/*
 * Tests a simulated vehicle, from the geometry of its wheels to driving and braking. standOn()
 * builds a configuration from wheel positions and has the vehicle read it, even while it runs.
 * After start() the velocities change in the background, so tests give a command and then poll
 * with rollsAt() or waitFor().
 */
#include "devices/SimulatedVehicle.h"

#include "devices/ComponentDeclaration.h"
#include "devices/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/waitFor.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;

namespace
{
using Values = std::vector<float>;
// Copies the values, as the matrix would otherwise point into a temporary vector.
cv::Mat column(const Values& values) { return cv::Mat(values, true); }
Values valuesOf(const cv::Mat& matrix) { return {matrix.begin<float>(), matrix.end<float>()}; }

struct Vehicle : dev::SimulatedVehicle
{
  Vehicle() { setStepSize(unit::Time::from_value(0.001)); }
  ~Vehicle() override { prepareComponentDestructAbsolutelyRequired(); }

  // Each inner list is the position of one wheel. A list in a property tree is made of children
  // with empty keys, and a wheel is filled before it is added because push_back() copies it.
  void standOn(const std::vector<std::vector<double>>& wheels, double radius = 1)
  {
    aux::ConfigurationNode node;
    node.put("wheelRadius", radius);
    aux::ConfigurationNode& list = node.put_child("wheels", {});
    for (const std::vector<double>& position : wheels)
    {
      aux::ConfigurationNode wheel;
      aux::ConfigurationNode& coordinates = wheel.put_child("position", {});
      for (const double coordinate : position)
        coordinates.push_back({"", aux::ConfigurationNode(std::to_string(coordinate))});
      list.push_back({"lirka.dev.Vehicle.Wheel", wheel});
    }
    readConfiguration(node);
  }
  // Compares exactly, which suits values such as 4 or -1 that a float holds without rounding.
  bool rollsAt(const Values& velocities) const
  {
    return waitFor([&] { return valuesOf(getWheelVelocities()) == velocities; });
  }
};
}

TEST(Vehicle, knowsHowItsWheelsTurnIt)
{
  const auto vehicle = boost::make_shared<Vehicle>();
  // Without a configuration there is one wheel, which turning does not move.
  EXPECT_EQ(valuesOf(vehicle->getWheelRotations(1)), Values{0});
  vehicle->standOn({{0, 0.125, 0}, {0, -0.125, 0}}, 0.0625);
  // 1.5 times the distance 0.125, divided by the radius 0.0625, gives 3; the wheel on the other
  // side turns backwards.
  EXPECT_EQ(valuesOf(vehicle->getWheelRotations(1.5)), (Values{3, -3}));
  vehicle->standOn({{0.235, 0.15, 0}, {0.235, -0.15, 0}, {-0.235, 0.15, 0}, {-0.235, -0.15, 0}});
  const float distance = std::hypot(0.235, 0.15);
  EXPECT_LT(cv::norm(vehicle->getWheelRotations(1), column({distance, -distance, distance, -distance})), 1e-6);
  vehicle->standOn({});
  EXPECT_TRUE(vehicle->getWheelRotations(1).empty());

  // Refused are wheels that do not share one axle direction, two wheels at one place, and a
  // position with two coordinates.
  EXPECT_THROW(vehicle->standOn({{0.1, 0, 0}, {-0.1, 0, 0}, {0, 0.1, 0}}), dev::JointNumberMismatchException);
  EXPECT_THROW(vehicle->standOn({{0.1, 0, 0}, {0.1, 0, 0}}), dev::JointNumberMismatchException);
  EXPECT_THROW(vehicle->standOn({{0.1, 0}}), dev::JointNumberMismatchException);
}

TEST(Vehicle, hasAllWheelsOfAFaultyConfiguration)
{
  const auto vehicle = boost::make_shared<Vehicle>();
  vehicle->standOn({{0, 1, 0}});
  aux::ConfigurationNode node;
  vehicle->writeConfiguration(node);
  // This wheel has no position, so reading throws, yet both wheels have to exist afterwards.
  node.get_child("wheels").push_back({"lirka.dev.Vehicle.Wheel", {}});
  EXPECT_ANY_THROW(vehicle->readConfiguration(node));
  EXPECT_EQ(vehicle->getWheelVelocities().rows, 2);
}

TEST(Vehicle, rollsAsItIsTold)
{
  const LogRecorder log;
  const auto vehicle = boost::make_shared<Vehicle>();
  vehicle->standOn({{0, 1, 0}, {0, -1, 0}});
  vehicle->start();
  vehicle->setWheelVelocities(column({1, -1}));
  EXPECT_TRUE(vehicle->rollsAt({1, -1}));
  // Velocities are still commanded, so an acceleration for a single wheel is refused until
  // clearUserSideCommand() is called.
  EXPECT_THROW(vehicle->setWheelAcceleration(0, 1), dev::Component::CouldNotGuessCommandTypeException);
  // Two values, but as a row and not as a column.
  EXPECT_THROW(vehicle->setWheelVelocities(cv::Mat::ones(1, 2, CV_32F)), dev::JointNumberMismatchException);
  EXPECT_THROW(vehicle->getWheelVelocity(2), dev::JointIndexOutOfRangeException);

  vehicle->clearUserSideCommand();
  vehicle->setWheelAccelerations(column({100, 0}));
  // From 1 to 2 at an acceleration of 100 takes about 0.01 s, while the other wheel keeps its -1
  // exactly.
  EXPECT_TRUE(waitFor([&] { return vehicle->getWheelVelocity(0) > 2; }));
  EXPECT_EQ(vehicle->getWheelVelocity(1), -1);
  EXPECT_TRUE(log.errors().empty());
}

TEST(Vehicle, brakesThoughItsUserDrivesOn)
{
  const LogRecorder log;
  const auto vehicle = boost::make_shared<Vehicle>();
  vehicle->start();
  for (const auto brake : {&dev::Component::startBrakingNow, &dev::Component::startBrakingSlowly})
  {
    vehicle->setWheelVelocity(0, 4);
    EXPECT_TRUE(vehicle->rollsAt({4}));
    ((*vehicle).*brake)();
    // A command given during braking must not win over the brake. Only clearAll() lets the next
    // round drive again.
    vehicle->setWheelVelocity(0, 4);
    EXPECT_TRUE(waitFor([&] { return vehicle->getWheelVelocity(0) < 0.01; }));
    vehicle->clearAll();
  }
  vehicle->setWheelVelocity(0, 4);
  EXPECT_TRUE(vehicle->rollsAt({4}));
  vehicle->clearAll();
  vehicle->crashbrake();
  EXPECT_TRUE(vehicle->rollsAt({0}));

  vehicle->standOn({{0, 1, 0}, {0, -1, 0}});
  vehicle->setWheelVelocities(column({4, 4}));
  EXPECT_TRUE(vehicle->rollsAt({4, 4}));
  vehicle->startBrakingNow();
  EXPECT_TRUE(vehicle->rollsAt({0, 0}));
  vehicle->clearAll();
  vehicle->setWheelVelocity(0, 1);
  // Wheel 1 got no command of its own and stays at rest.
  EXPECT_TRUE(vehicle->rollsAt({1, 0}));
}
