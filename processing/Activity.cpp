/*
 * Keeps a set of weak references to leaders and answers from their present state whether one is
 * active. Leaders that no longer exist are passed over.
 */
#include "processing/Activity.h"

namespace lirka::proc
{
const ActivityPtr& Activity::ofCalls()
{
  static const auto* const activity = new ActivityPtr(new Activity(true)); // never destroyed, as some steps are not
  return *activity;
}

void Activity::follow(const ActivityPtr& leader)
{
  const std::lock_guard<std::mutex> guard(mLeadersMutex);
  mLeaders.insert(leader);
}

void Activity::leave(const ActivityPtr& leader)
{
  const std::lock_guard<std::mutex> guard(mLeadersMutex);
  // Erasing by iterator removes a single entry; erasing by value would drop every entry of a
  // leader followed twice.
  const auto entry = mLeaders.find(leader);
  if (entry != mLeaders.end())
    mLeaders.erase(entry);
}

// Searches upwards for an active leader without active leaders of its own. If two activities only
// follow each other, the search comes back to this one and ends with false. Each mutex is released
// before the next leader is asked, so loops cannot deadlock.
bool Activity::isLedFromOutside() const
{
  std::set<ActivityPtr> asked;
  std::vector<ActivityPtr> toAsk = activeLeaders();
  while (!toAsk.empty())
  {
    const ActivityPtr leader = toAsk.back();
    toAsk.pop_back();
    if (leader.get() == this || !asked.insert(leader).second)
      continue;
    const std::vector<ActivityPtr> next = leader->activeLeaders();
    if (next.empty()) // It is active by itself, or is about to stop, and lets its followers know.
      return true;
    toAsk.insert(toAsk.end(), next.begin(), next.end());
  }
  return false;
}

std::vector<ActivityPtr> Activity::activeLeaders() const
{
  std::vector<ActivityPtr> leaders;
  const std::lock_guard<std::mutex> guard(mLeadersMutex);
  for (const boost::weak_ptr<Activity>& entry : mLeaders)
    if (const ActivityPtr leader = entry.lock(); leader && leader->isActive())
      leaders.push_back(leader);
  return leaders;
}
}
