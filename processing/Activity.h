#pragma once

#include <atomic>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>
#include <mutex>
#include <set>
#include <vector>

namespace lirka::proc
{
class Activity;
using ActivityPtr = boost::shared_ptr<Activity>;

/// Whether something is started, and its leaders: it has to be started as long as one of them is.
///
/// Starts and stops are not counted. After every change of leaders, and of whether they are started, those who follow
/// ask again whether they are led, and start or stop if need be. So it does not matter what else is changed in between,
/// by which thread, or how often they ask.
class Activity
{
public:
  explicit Activity(bool isActive = false) : mIsActive(isActive) {}
  /// The leader of those that a call has started: always active.
  static const ActivityPtr& ofCalls();

  bool isActive() const { return mIsActive; }
  /// Returns whether this is a change.
  bool setActive(bool isActive) { return mIsActive.exchange(isActive) != isActive; }

  /// Who follows a leader twice has to leave it twice.
  void follow(const ActivityPtr& leader);
  void leave(const ActivityPtr& leader);
  /// Whether a leader is active.
  bool isLed() const { return !activeLeaders().empty(); }
  /// The same without those that are active only because they follow this activity: loops would never end otherwise.
  bool isLedFromOutside() const;

private:
  std::vector<ActivityPtr> activeLeaders() const;

  std::atomic<bool> mIsActive;
  std::multiset<boost::weak_ptr<Activity>> mLeaders;
  mutable std::mutex mLeadersMutex;
};
}
