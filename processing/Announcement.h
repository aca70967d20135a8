#pragma once

#include <functional>

namespace lirka::proc
{
/// Lives while an output with another shape is announced, an architecture is read or an edit is made. The steps follow
/// one after the other, so that some have inputs that do not fit together until all are done.
class Announcement
{
public:
  Announcement();
  Announcement(const Announcement&) = delete;
  Announcement& operator=(const Announcement&) = delete;
  ~Announcement();

  /// Leaves a call for the end of the outermost announcement on this thread. Returns false when there is none. The call
  /// must not throw.
  static bool postpone(const std::function<void()>& call);
};
}
