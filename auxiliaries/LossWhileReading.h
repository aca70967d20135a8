#pragma once

namespace lirka::aux
{
/// Tells whether, while it exists, this thread has read a configuration that holds what nobody here knows, such as
/// settings of a newer plug-in: whoever replaced the file would lose them. Of several the last one gets to know.
class LossWhileReading
{
public:
  LossWhileReading();
  ~LossWhileReading();
  LossWhileReading(const LossWhileReading&) = delete;

  bool hasOccurred() const { return mHasOccurred; }
  static void report();

private:
  LossWhileReading* const mPrevious;
  bool mHasOccurred = false;
};
}
