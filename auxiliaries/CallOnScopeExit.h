#pragma once

#include <boost/function.hpp>

namespace lirka::aux
{
/// Calls a function when it is destroyed, unless the call was made before.
class CallOnScopeExit
{
public:
  explicit CallOnScopeExit(const boost::function<void()>& function);
  CallOnScopeExit(const CallOnScopeExit&) = delete;
  CallOnScopeExit& operator=(const CallOnScopeExit&) = delete;
  virtual ~CallOnScopeExit();

  /// Calls the function now, and not again at the end of the scope.
  void callNow();
  /// Makes the end of the scope call the function (again).
  void resetCall() { mArmed = true; }

protected:
  /// For destructors of derived classes whose function uses members that are about to go.
  void preDestruct();

  bool mArmed = true;

private:
  boost::function<void()> mFunction;
};
}
