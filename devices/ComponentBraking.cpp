// How a component is brought to rest, by its user or after a crash.
#include "devices/Component.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/StandbyThread.h"
#include "auxiliaries/describeCurrentException.h"
#include "devices/RunningComponents.h"

#include <future>
#include <iostream>

namespace lirka::dev
{
bool Component::brake(bool (Component::*applyController)())
{
  ++mBrakes;
  {
    const auto hold = holdCommands(); // else an architecture may give another one before it notices
    clearAll();
    mIsBraked = true;
  }
  return (this->*applyController)();
}

void Component::startBrakingNow()
{
  if (brake(&Component::applyBrakeNowController))
    log(aux::LEVEL_MESSAGE, "Braking " + prettifyName() + " hard.", "startBrakingNow()");
  else
    log(aux::LEVEL_WARNING, "Could not brake " + prettifyName() + " (quickly)", "startBrakingNow()");
}

void Component::startBrakingSlowly()
{
  if (brake(&Component::applyBrakeSlowlyController))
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
    catch (...)
    {
      aux::Singleton<aux::Log>::getInstance()->error("Braking " + component->prettifyName()
                                                       + " failed: " + aux::describeCurrentException(),
                                                     "lirka::dev::brakeAll()");
    }
}

constexpr auto PANIC = "[lirka PANIC] crashbrake failed. The shit has hit the fan!";

/// Runs the function on a thread of its own and waits a while, since it may need a lock that the crashed thread holds.
void callAfterCrash(const std::function<void()>& function)
{
  constexpr auto PATIENCE = std::chrono::milliseconds(500);

  std::packaged_task<void()> task(function);
  const std::future<void> end = task.get_future();
  std::thread(std::move(task)).detach();
  end.wait_for(PATIENCE);
}

void brakeAfterCrash(const ComponentPtr& component)
{
  try
  {
    component->crashbrake(); // before anything is written: the console may hang
  }
  catch (...)
  {
    std::cout << PANIC << std::endl;
  }
  std::cout << "crash detection: emergency crash braking for " << component->prettifyName()
            << ", pointer: " << component.get() << std::endl;
}

void brakeAllAfterCrash()
{
  for (const ComponentPtr& component : RunningComponents::getInstance().listAfterCrash())
    if (component->isRunningNolocking())
      callAfterCrash([component] { brakeAfterCrash(component); });
  callAfterCrash([] {
    aux::Singleton<aux::Log>::getInstance()->warning("Handling crash for robotic components",
                                                     "lirka::dev::Component::handleCrash()");
  });
}

std::atomic<aux::StandbyThread*> brakingThread{nullptr};
}

void Component::startBrakingAllComponentsNow() { brakeAll(&Component::startBrakingNow); }

void Component::startBrakingAllComponentsSlowly() { brakeAll(&Component::startBrakingSlowly); }

bool Component::applyCrashbrake()
{
  clearController();
  if (!applyBrakeNowController())
  {
    clearUserSideCommand();
    return false;
  }
  // The user's commands stay, which the brake goes before: whoever gives one may be the thread that crashed, and keeps
  // others out.
  stepCommandCommunication(unit::DEFAULT_TIME_UNIT);
  return true;
}

void Component::crashbrake()
{
  if (!applyCrashbrake())
    std::cout << PANIC << std::endl;
}

void Component::standByForCrash()
{
  static std::once_flag once;
  std::call_once(once, [] { brakingThread = new aux::StandbyThread(&brakeAllAfterCrash); });
}

void Component::handleCrash()
{
  constexpr int PATIENCE = 10; // seconds

  if (aux::StandbyThread* thread = brakingThread)
    thread->work(PATIENCE);
}
}
