#pragma once

#include "devices/pointers.h"

#include <chrono>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <vector>

namespace lirka::aux
{
class LoopFunctionInThread;
}

namespace lirka::dev
{
class Throttle;

/// The components that communicate, and the watchdog that says when the loop of one hangs. It never ends, since
/// components may outlive every other object of the process.
class RunningComponents
{
public:
  static RunningComponents& getInstance();

  void add(const Component& component);
  void remove(const Component& component);
  /// Notes that the component's loop is alive, if the component is still here, and with it those on the same line.
  void renew(const Component& component);

  bool isEmpty() const;
  bool isUsedByOthers(const ChannelPtr& channel, const Component& component) const;
  std::vector<ComponentPtr> list() const;
  /// Returns soon even when the thread that crashed holds the lock.
  std::vector<ComponentPtr> listAfterCrash() const;
  std::vector<std::string> listNames() const;
  std::vector<std::string> listConfigurations() const;

private:
  using Clock = std::chrono::steady_clock;
  struct Entry
  {
    ComponentWeakPtr component;
    ChannelWeakPtr channel;
    std::string name;
    std::string configuration;
    Clock::time_point start;
    Clock::time_point lastSignOfLife;
    boost::shared_ptr<Throttle> hangingCounter;
  };

  RunningComponents();
  void watch();
  std::vector<ComponentPtr> copyOfComponents() const;

  /// Covers deciding whether the watchdog runs together with starting or stopping it. Taken before the other one.
  std::mutex mWatchdogMutex;
  const boost::shared_ptr<aux::LoopFunctionInThread> mWatchdog;
  Clock::time_point mLastWatch, mLastPause; // used by the watchdog only
  mutable std::shared_timed_mutex mLock;    // Those of Qt end with the program, while components still communicate.
  std::map<const Component*, Entry> mEntries; // An entry ends before its component.
};
}
