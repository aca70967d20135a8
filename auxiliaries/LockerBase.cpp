#include "auxiliaries/LockerBase.h"

namespace lirka::aux
{
LockerBase::LockerBase(const boost::function<void()>& lockFunction, const boost::function<void()>& unlockFunction,
                       bool lockNow)
  : CallOnScopeExit(unlockFunction),
    mLockFunction(lockFunction)
{
  if (lockNow)
    relock();
}

void LockerBase::relock()
{
  mArmed = false; // A lock function that throws has locked nothing.
  mLockFunction();
  mArmed = true;
}
}
