#pragma once

#include "processing/Group.h"

namespace lirka::proc
{
/// While it lives, changed connections between a group's elements make nobody look for loops or tell those before them.
class TriggerChainHold
{
public:
  explicit TriggerChainHold(const GroupPtr& group) : mGroup(group), mWasHeld(group->holdTriggerChainUpdates())
  {
    mGroup->setHoldTriggerChainUpdates(true);
  }
  TriggerChainHold(const TriggerChainHold&) = delete;
  TriggerChainHold& operator=(const TriggerChainHold&) = delete;
  ~TriggerChainHold() { mGroup->setHoldTriggerChainUpdates(mWasHeld); }

private:
  const GroupPtr mGroup;
  const bool mWasHeld;
};
}
