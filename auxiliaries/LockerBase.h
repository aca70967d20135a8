#pragma once

#include "auxiliaries/CallOnScopeExit.h"

namespace lirka::aux
{
/// A scope lock made of a lock function and an unlock function.
/// Call relock() only while unlocked and unlock() only while locked; neither checks.
class LockerBase : public CallOnScopeExit
{
public:
  /// With lockNow false the scope still unlocks at its end: the caller holds the lock already or calls relock().
  LockerBase(const boost::function<void()>& lockFunction, const boost::function<void()>& unlockFunction, bool lockNow);

  void relock();
  void unlock() { callNow(); }

private:
  boost::function<void()> mLockFunction;
};
}
