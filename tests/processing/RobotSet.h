#pragma once

#include "devices/RobotManager.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"
#include "tests/processing/StepTester.h"
#include "tests/waitFor.h"

namespace lirka::test
{
/// A robot named "r" while it exists, with a component in each of its slots.
class RobotSet
{
public:
  struct Slot
  {
    std::string name;
    std::string component; // its class and configuration: "'test.Arm': {}"
  };
  using Slots = std::initializer_list<Slot>;

  RobotSet(Slots slots)
  {
    if (mManager->getRobotNames().empty())
      mManager->addRobotName("other"); // The last robot would be replaced by a new one.
    mManager->addRobotName("r");
    load(slots);
  }
  ~RobotSet() { mManager->removeRobot("r"); }

  void load(Slots slots, bool areEmpty = false)
  {
    std::string description, instantiations;
    for (const auto& [name, component] : slots)
    {
      const std::string separator = description.empty() ? "" : ", ";
      description += separator + "'" + name + "': {'available components': {'x': {" + component + "}}}";
      if (!areEmpty)
        instantiations += separator + "'" + name + "': 'x'";
    }
    mManager->loadRobotConfiguration(
      "r", mFiles.writeRobot("robot", "{'component slots': {" + description + "}}", "{" + instantiations + "}"));
    mManager->emitConfigurationChanged();
  }

  template<class C = dev::Component> boost::shared_ptr<C> get(const std::string& slot) const
  {
    return boost::dynamic_pointer_cast<C>(mManager->getRobot("r")->getComponent(slot));
  }
  /// Connects a component, which then makes a step each millisecond.
  template<class C = dev::Component> boost::shared_ptr<C> start(const std::string& slot) const
  {
    const auto component = get<C>(slot);
    component->setCommunicationStepSize(unit::Time::from_value(0.001));
    component->startCommunication(false);
    return component;
  }

private:
  const LogRecorder mLog; // keeps the console quiet
  const robots::Files mFiles;
  const boost::shared_ptr<dev::RobotManager> mManager = aux::Singleton<dev::RobotManager>::getInstance();
};

/// With a wheel on each side.
inline const std::string VEHICLE =
  "'lirka.dev.SimulatedVehicle': {'name': 'base', 'wheelRadius': 0.5, 'wheels': {"
  "'lirka.dev.Vehicle.Wheel': {'position': [0, 1, 0]}, 'lirka.dev.Vehicle.Wheel': {'position': [0, -1, 0]}}}";
}
