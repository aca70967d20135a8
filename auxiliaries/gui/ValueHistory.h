#pragma once

#include "auxiliaries/gui/SingleValue.h"

#include <deque>

namespace lirka::aux::gui
{
/// The last samples of a data object that holds a single value, as data for a line plot.
class ValueHistory
{
public:
  explicit ValueHistory(ConstMatDataPtr source) : mSource(std::move(source)) {}

  const ConstMatDataPtr& getSource() const { return mSource.getData(); }
  /// A column of doubles, the newest last. Its dimension is the time in seconds, with 0 as the newest sample's.
  const MatDataPtr& getSamples() const { return mSamples; }

  /// Nothing when the source holds no single value any more.
  std::optional<double> readSource() { return mSource.read(); }
  /// Keeps the given number of samples. Adds nothing while the clock stands still, and begins anew when it was reset.
  void add(double value, double seconds, size_t capacity);
  /// Nobody adds samples for a while. Once the clock has gone on, a line from the last one to the next would be false.
  void interrupt() { mIsInterrupted = true; }
  /// For a value that has changed since, though the clock stands still.
  void correctNewest(double value);

private:
  struct Sample
  {
    double seconds;
    double value;
  };
  void publish();

  SingleValue mSource;
  MatDataPtr mSamples = boost::make_shared<MatData>();
  std::deque<Sample> mLatest;
  bool mIsInterrupted = false;
};
}
