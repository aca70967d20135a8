/*
 * Collects calls per thread while an Announcement lives; the outermost one runs them in order at
 * its end. With none alive, postpone() returns false and the call is left to the caller.
 */
#include "processing/Announcement.h"

#include "auxiliaries/detail/threadLocalList.h"

namespace lirka::proc
{
namespace
{
thread_local int depth = 0;
std::vector<std::function<void()>>& postponedCalls() { return aux::detail::threadLocalList<std::function<void()>>(); }
}

Announcement::Announcement() { ++depth; }

Announcement::~Announcement()
{
  if (--depth > 0)
    return;
  // Swapped out first, because a call may open an Announcement itself and change the list during
  // the loop.
  std::vector<std::function<void()>> calls;
  calls.swap(postponedCalls());
  for (const std::function<void()>& call : calls)
    call();
}

bool Announcement::postpone(const std::function<void()>& call)
{
  if (depth == 0)
    return false;
  postponedCalls().push_back(call);
  return true;
}
}
