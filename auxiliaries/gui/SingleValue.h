#pragma once

#include "auxiliaries/gui/LatestValue.h"

#include <optional>

namespace lirka::aux::gui
{
/// A data object with a single value, for plots that read it again and again.
class SingleValue
{
public:
  static bool isHeldBy(const ConstDataPtr& data);

  explicit SingleValue(ConstMatDataPtr data);

  const ConstMatDataPtr& getData() const { return mValue.getData(); }
  /// Nothing when the data holds something else by now. While a step computes the next value, the last one holds.
  std::optional<double> read() { return mValue.get(); }

private:
  LatestValue<std::optional<double>> mValue;
};
}
