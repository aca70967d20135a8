/*
 * Collects timed samples in mLatest and, after each change, rebuilds the whole plot data from them
 * in publish().
 */
#include "auxiliaries/gui/ValueHistory.h"

#include "auxiliaries/annotation/Dimensions.h"

namespace lirka::aux::gui
{
void ValueHistory::add(double value, double seconds, size_t capacity)
{
  constexpr double LONG = 1; // A window that is docked elsewhere is hidden for a moment, too.
  const bool wasInterrupted = std::exchange(mIsInterrupted, false);
  const double pause = mLatest.empty() ? 0 : seconds - mLatest.back().seconds;
  if (!mLatest.empty() && pause == 0)
    return;
  // A gap of 5 s clears the samples only after interrupt(); a clock that went back does so in any
  // case.
  if (pause < 0 || (wasInterrupted && pause > LONG))
    mLatest.clear();
  mLatest.push_back({seconds, value});
  while (mLatest.size() > capacity)
    mLatest.pop_front();
  publish();
}

void ValueHistory::correctNewest(double value)
{
  if (mLatest.empty() || mLatest.back().value == value)
    return;
  mLatest.back().value = value;
  publish();
}

void ValueHistory::publish()
{
  cv::Mat1d values(0, 1);
  std::vector<double> ages;
  for (const Sample& sample : mLatest)
  {
    values.push_back(sample.value);
    // Samples at 3, 4 and 6 s get the positions -3, -2 and 0.
    ages.push_back(sample.seconds - mLatest.back().seconds);
  }
  const auto time = boost::make_shared<annotation::Dimensions>(1);
  time->setLabel(0, "time [s]");
  time->setSamplingPositions(0, ages);
  // One lock covers both calls, so that readers who take it never find values with the times of
  // another state.
  const QWriteLocker lock(&mSamples->getLock());
  mSamples->setData(values);
  mSamples->setAnnotation(time);
}
}
