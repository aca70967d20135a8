/*
 * Keeps an entry for each component between add() and remove(), and a thread that calls watch()
 * periodically while there are entries. The loops of the components call renew() to set their last
 * sign of life, and watch() compares it with the clock and logs those that are silent for too
 * long. Whoever needs both mutexes takes mWatchdogMutex first. mLock guards the entries and is not
 * held while the thread is started or stopped.
 */
#include "devices/RunningComponents.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/LoopFunctionInThread.h"
#include "devices/Channel.h"
#include "devices/Component.h"
#include "devices/Throttle.h"

namespace lirka::dev
{
using namespace std::chrono_literals;

namespace
{
constexpr auto SILENCE_ALLOWED = 500ms;
constexpr auto INITIALISATION_NOTICED = 2s;
// The span from 2 s to 2.25 s is a little longer than the watchdog's step of 0.2 s, so a silent
// component is normally announced once or twice. From then until 4 s nothing is said.
constexpr auto INITIALISATION_REPORTED = 2250ms;
constexpr auto INITIALISATION_ALLOWED = 4s;
constexpr unsigned int STEPS_BETWEEN_REPORTS = 5000;
constexpr auto SILENCE_BETWEEN_FAULTS = 10s; // Slow components show signs of life now and then.

const unit::Time WATCHDOG_STEP = unit::Time::from_value(0.2);
constexpr auto PATIENCE_AFTER_CRASH = 100ms;
constexpr auto SOURCE = "lirka::dev::Component::stepStaticWatchDog()";
}

RunningComponents& RunningComponents::getInstance()
{
  static auto* const instance = new RunningComponents;
  return *instance;
}

RunningComponents::RunningComponents() : mWatchdog(new aux::LoopFunctionInThread([this](unit::Time) { watch(); }))
{
  mWatchdog->setStepSize(WATCHDOG_STEP);
}

void RunningComponents::add(const Component& component)
{
  Entry entry;
  // The entry holds the component weakly, so being listed here does not keep it alive.
  entry.component = boost::const_pointer_cast<Component>(
    boost::dynamic_pointer_cast<const Component>(component.weak_from_this().lock()));
  entry.channel = component.getChannel();
  entry.name = component.prettifyName();
  entry.configuration = component.prettifyConfiguration();
  entry.start = entry.lastSignOfLife = Clock::now();
  entry.hangingCounter.reset(new Throttle(1, STEPS_BETWEEN_REPORTS, SILENCE_BETWEEN_FAULTS));

  const std::lock_guard<std::mutex> deciding(mWatchdogMutex);
  {
    const std::lock_guard locker(mLock);
    mEntries[&component] = entry;
  }
  if (!mWatchdog->isRunning())
    mWatchdog->start();
}

void RunningComponents::remove(const Component& component)
{
  const std::lock_guard<std::mutex> deciding(mWatchdogMutex);
  {
    const std::lock_guard locker(mLock);
    // Removing a component that is not here changes nothing, and the thread goes on while others
    // remain.
    if (mEntries.erase(&component) == 0 || !mEntries.empty())
      return;
  }
  // mLock is free again by now. watch() needs it, so waiting for the thread's end while holding it
  // could block for ever.
  mWatchdog->stop();
}

void RunningComponents::renew(const Component& component)
{
  const ChannelPtr channel = component.getChannel();
  const std::lock_guard locker(mLock);
  // The check for null matters: without it, components that have no channel would renew one
  // another, as their empty pointers are equal.
  for (auto& [other, entry] : mEntries)
    if (other == &component || (channel && entry.channel.lock() == channel)) // which waits for its turn
      entry.lastSignOfLife = Clock::now();
}

bool RunningComponents::isEmpty() const
{
  const std::shared_lock locker(mLock);
  return mEntries.empty();
}

bool RunningComponents::isUsedByOthers(const ChannelPtr& channel, const Component& component) const
{
  const std::shared_lock locker(mLock);
  return std::any_of(mEntries.begin(), mEntries.end(), [&](const auto& entry) {
    return entry.first != &component && entry.second.channel.lock() == channel;
  });
}

// Takes no lock itself, so that the callers can choose how long they wait for it. Components that
// are already being destroyed are left out.
std::vector<ComponentPtr> RunningComponents::copyOfComponents() const
{
  std::vector<ComponentPtr> components;
  for (const auto& entry : mEntries)
    if (const ComponentPtr component = entry.second.component.lock())
      components.push_back(component);
  return components;
}

std::vector<ComponentPtr> RunningComponents::list() const
{
  const std::shared_lock locker(mLock);
  return copyOfComponents();
}

std::vector<ComponentPtr> RunningComponents::listAfterCrash() const
{
  // After 100 ms without success the constructor gives up, and the list is copied all the same.
  const std::shared_lock locker(mLock, PATIENCE_AFTER_CRASH);
  return copyOfComponents(); // also unlocked: a robot moves
}

std::vector<std::string> RunningComponents::listNames() const
{
  const std::shared_lock locker(mLock);
  std::vector<std::string> names;
  for (const auto& entry : mEntries)
    names.push_back(entry.second.name);
  return names;
}

std::vector<std::string> RunningComponents::listConfigurations() const
{
  const std::shared_lock locker(mLock);
  std::vector<std::string> configurations;
  for (const auto& entry : mEntries)
    configurations.push_back(entry.second.configuration);
  return configurations;
}

void RunningComponents::watch()
{
  std::vector<std::string> initialising, hanging;
  {
    const std::shared_lock locker(mLock);
    const Clock::time_point now = Clock::now();
    // If 3 s have passed since the last round, now counts as the end of a pause. Silence is then
    // measured from there, and nobody is blamed for those 3 s.
    if (now - std::exchange(mLastWatch, now) > SILENCE_ALLOWED) // All have been silent, as when Ctrl-Z pauses them.
      mLastPause = now;
    for (const auto& [component, entry] : mEntries)
    {
      const auto age = now - entry.start;
      std::string text =
        "Watchdog says: thread of " + entry.name + " is hanging. You are advised to stop the the component manually.";
      if (now - std::max(entry.lastSignOfLife, mLastPause) <= SILENCE_ALLOWED || age <= INITIALISATION_NOTICED)
        continue;
      if (age <= INITIALISATION_REPORTED)
        initialising.push_back("waiting for " + entry.name + " to initialize ...");
      else if (age > INITIALISATION_ALLOWED && entry.hangingCounter->isDue(text))
        hanging.push_back(text);
    }
  }
  // Logging waits until the lock is released, so that a slow log does not hold up renew().
  const auto log = aux::Singleton<aux::Log>::getInstance();
  for (const std::string& text : initialising)
    log->systemInfo(text, SOURCE);
  for (const std::string& text : hanging)
    log->error(text, SOURCE);
}
}
