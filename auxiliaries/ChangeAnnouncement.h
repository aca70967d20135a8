#pragma once

#include "auxiliaries/FirstFailure.h"

#include <boost/noncopyable.hpp>
#include <functional>

namespace lirka::aux
{
/// Those who follow a change may fail. While one of these lives, the others hear of the change all the same.
class ChangeAnnouncement : boost::noncopyable
{
public:
  ChangeAnnouncement();
  ~ChangeAnnouncement();

  /// Calls what may fail, for the announcement that the thread is making, if any.
  static void follow(const std::function<void()>& react);
  /// Throws what the first of them has thrown, if any has.
  void rethrowFailure() const { mFailure.rethrow(); }

private:
  FirstFailure mFailure;
  ChangeAnnouncement* const mOuter;
};
}
