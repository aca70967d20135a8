#pragma once

#include "processing/pointers.h"

#include <functional>
#include <set>

namespace lirka::proc
{
/// Lets triggerables compute with all that follows from them, each once and after all that lead to it. Looped ones are
/// left to their own triggers. The given ones are prepared first, each right before it computes, also looped ones.
void computeTogether(const std::set<TriggerablePtr>& triggerables,
                     const std::function<void(const TriggerablePtr&)>& prepare = {});
/// Whether this thread is preparing one of them.
bool isPreparedToCompute();

/// Adds those who compute with what arrives at an input, perhaps behind the connector of a group.
void collectReceivers(const ExternalDataPtr& input, std::set<TriggerablePtr>& receivers);

/// Changes connections. All that follow compute once after that, and not for each connection.
void computeAfter(const std::function<void()>& change);
/// Whether such a change is under way in this thread. It then sees to those who compute with what arrives at the input.
bool isToComputeLater(const ExternalDataPtr& input);
}
