// How a component is brought to rest, by its user or after a crash.
#include "devices/Component.h"

#include "auxiliaries/Log.h"
#include "devices/RunningComponents.h"

#include <future>
#include <iostream>

namespace lirka::dev
{
void Component::startBrakingNow()
{
  clearAll();
  if (applyBrakeNowController())
    log(aux::LEVEL_MESSAGE, "Braking " + prettifyName() + " hard.", "startBrakingNow()");
  else
    log(aux::LEVEL_WARNING, "Could not brake " + prettifyName() + " (quickly)", "startBrakingNow()");
}

void Component::startBrakingSlowly()
{
  clearAll();
  if (applyBrakeSlowlyController())
    return log(aux::LEVEL_SYSTEM_INFO, "Braking " + prettifyName() + " (slowly)", "startBrakingSlowly()");
  log(aux::LEVEL_WARNING, "Couldn't brake " + prettifyName() + " slowly, braking fast instead.",
      "startBrakingSlowly()");
  startBrakingNow();
}

namespace
{
/// A component that cannot be braked keeps no other from it.
void brakeAll(void (Component::*brake)())
{
  for (const ComponentPtr& component : RunningComponents::getInstance().list())
    try
    {
      ((*component).*brake)();
    }
    catch (const aux::ExceptionBase& error)
    {
      aux::Singleton<aux::Log>::getInstance()->error(
        "Braking " + component->prettifyName() + " failed: " + error.exceptionInfo(), "lirka::dev::brakeAll()");
    }
    catch (const std::exception& error)
    {
      aux::Singleton<aux::Log>::getInstance()->error(
        "Braking " + component->prettifyName() + " failed: " + error.what(), "lirka::dev::brakeAll()");
    }
}

constexpr auto PANIC = "[lirka PANIC] crashbrake failed. The shit has hit the fan!";

/// Runs the function on a thread of its own and waits a while: the thread that crashed may hold any lock.
void callAfterCrash(const std::function<void()>& function)
{
  constexpr auto PATIENCE = std::chrono::milliseconds(500);

  std::packaged_task<void()> task(function);
  const std::future<void> end = task.get_future();
  std::thread(std::move(task)).detach();
  end.wait_for(PATIENCE);
}
}

void Component::startBrakingAllComponentsNow() { brakeAll(&Component::startBrakingNow); }

void Component::startBrakingAllComponentsSlowly() { brakeAll(&Component::startBrakingSlowly); }

bool Component::applyCrashbrake()
{
  clearAll();
  if (!applyBrakeNowController())
    return false;
  stepCommandCommunication(unit::DEFAULT_TIME_UNIT);
  return true;
}

void Component::crashbrake()
{
  if (!applyCrashbrake())
    std::cout << PANIC << std::endl;
}

void Component::handleCrash()
{
  // Robots first: a log may hang.
  for (const ComponentPtr& component : RunningComponents::getInstance().listAfterCrash())
    if (component->isRunningNolocking())
      callAfterCrash([component] {
        std::cout << "crash detection: emergency crash braking for " << component->prettifyName()
                  << ", pointer: " << component.get() << std::endl;
        component->crashbrake();
      });
  callAfterCrash([] {
    aux::Singleton<aux::Log>::getInstance()->warning("Handling crash for robotic components",
                                                     "lirka::dev::Component::handleCrash()");
  });
}
}
