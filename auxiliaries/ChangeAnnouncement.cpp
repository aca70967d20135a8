/*
 * Links the announcements that live on a thread through mOuter, so that follow() leaves failures
 * with the innermost and each destructor restores the one around it.
 */
#include "auxiliaries/ChangeAnnouncement.h"

#include <utility>

namespace lirka::aux
{
namespace
{
thread_local ChangeAnnouncement* innermost = nullptr;
}

ChangeAnnouncement::ChangeAnnouncement() : mOuter(std::exchange(innermost, this)) {}

ChangeAnnouncement::~ChangeAnnouncement() { innermost = mOuter; }

void ChangeAnnouncement::follow(const std::function<void()>& react)
{
  if (innermost)
    innermost->mFailure.attempt(react);
  else
    react();
}
}
