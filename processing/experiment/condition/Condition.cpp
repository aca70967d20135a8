/*
 * Remembers that a condition has held, in checks of either kind, and from then until reset()
 * refuses those made with the flag.
 */
#include "processing/experiment/condition/Condition.h"

template class lirka::aux::FactoryManager<lirka::proc::experiment::condition::ConditionPtr>;

namespace lirka::proc::experiment::condition
{
bool Condition::runCheck(bool onlyOnce) const
{
  if (onlyOnce && mHasHeld)
    return false;
  const bool holds = check();
  mHasHeld = mHasHeld || holds;
  return holds;
}
}
