#pragma once

#include "auxiliaries/MatData.h"

#include <deque>
#include <optional>

namespace lirka::aux::gui
{
/// The last samples of a data object that holds a single value, as data for a line plot.
class ValueHistory
{
public:
  explicit ValueHistory(ConstMatDataPtr source);

  const ConstMatDataPtr& getSource() const { return mSource; }
  /// A column of doubles, the newest last. Its dimension is the time in seconds, with 0 as the newest sample's.
  const MatDataPtr& getSamples() const { return mSamples; }

  /// Nothing when the source no longer holds a single value.
  std::optional<double> readSource() const;
  /// Keeps the given number of samples. Adds nothing while the clock stands still, and begins anew when it was reset.
  void add(double value, double seconds, size_t capacity);

private:
  struct Sample
  {
    double seconds;
    double value;
  };
  void publish();

  ConstMatDataPtr mSource;
  MatDataPtr mSamples = boost::make_shared<MatData>();
  std::deque<Sample> mLatest;
};
}
