#pragma once

#include "auxiliaries/Configurable.h"
#include "processing/experiment/pointers.h"
#include "processing/experiment/registerPart.h"

namespace lirka::proc::experiment::condition
{
/// Decides when a sequence carries out its actions. A concrete class overrides check() for what may happen during a
/// trial, or initialCheck(); its source ends with a call of registerPart<Condition, MyCondition>().
class Condition : public aux::Configurable
{
public:
  /// Whether the actions belong to the start of the present trial.
  virtual bool initialCheck() const { return false; }
  /// Whether it can hold once the trial has begun.
  virtual bool canHoldDuringTrial() const { return true; }
  /// Adds what is not set up, and returns whether the condition can work.
  virtual bool checkValidity(Messages&, Messages&) const { return true; }

  /// Whether the condition holds now; with the flag, only the first time since the last reset.
  bool runCheck(bool onlyOnce) const;
  void reset() { mHasHeld = false; }

private:
  virtual bool check() const { return false; }

  mutable bool mHasHeld = false;
};
}

extern template class lirka::aux::FactoryManager<lirka::proc::experiment::condition::ConditionPtr>;
