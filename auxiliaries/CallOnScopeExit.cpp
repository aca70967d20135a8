#include "auxiliaries/CallOnScopeExit.h"

namespace lirka::aux
{
CallOnScopeExit::CallOnScopeExit(const boost::function<void()>& function) : mFunction(function) {}

CallOnScopeExit::~CallOnScopeExit() { preDestruct(); }

void CallOnScopeExit::callNow()
{
  mArmed = false;
  mFunction();
}

void CallOnScopeExit::preDestruct()
{
  if (mArmed)
    callNow();
}
}
