/*
 * Links the living watches of a thread through mOuter, so that tellAll() reaches the innermost
 * first. They must be destroyed in reverse order of creation.
 */
#include "processing/AdaptationWatch.h"

namespace lirka::proc
{
namespace
{
thread_local const AdaptationWatch* innermost = nullptr;
}

AdaptationWatch::AdaptationWatch(Call call) : mCall(std::move(call)), mOuter(innermost) { innermost = this; }

AdaptationWatch::~AdaptationWatch() { innermost = mOuter; }

void AdaptationWatch::tellAll(const Connectable& element)
{
  for (const AdaptationWatch* watch = innermost; watch; watch = watch->mOuter)
    watch->mCall(element);
}
}
