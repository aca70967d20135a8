#pragma once

#include "auxiliaries/MatData.h"

#include <optional>

namespace lirka::aux::gui
{
/// A data object with a single value, for plots that read it again and again.
class SingleValue
{
public:
  static bool isHeldBy(const ConstDataPtr& data);

  explicit SingleValue(ConstMatDataPtr data);

  const ConstMatDataPtr& getData() const { return mData; }
  /// Nothing when the data holds something else by now. While a step is still computing the next value, the last one
  /// holds: nobody waits for steps.
  std::optional<double> read();

private:
  void update();

  ConstMatDataPtr mData;
  std::optional<double> mLatest;
};
}
