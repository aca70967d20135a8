#pragma once

#include <exception>

namespace lirka::aux
{
/// For reading many entries: a bad one must not keep the others out, since what is not read is lost with the next save.
class FirstFailure
{
public:
  /// Returns whether it went well.
  template<class Action> bool attempt(Action action)
  {
    try
    {
      action();
      return true;
    }
    catch (...)
    {
      if (!mFailure)
        mFailure = std::current_exception();
      return false;
    }
  }

  /// Throws what the first failed attempt has thrown, if any has.
  void rethrow() const
  {
    if (mFailure)
      std::rethrow_exception(mFailure);
  }

private:
  std::exception_ptr mFailure;
};
}
