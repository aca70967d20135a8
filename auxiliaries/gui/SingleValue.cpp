/*
 * Reads a data object as one double. isHeldBy() applies the same test as later reads, so both
 * agree on what counts as a single value.
 */
#include "auxiliaries/gui/SingleValue.h"

#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/elementsAsDouble.h"

namespace lirka::aux::gui
{
namespace
{
std::optional<double> readValue(const MatData& data)
{
  if (data.isEmpty() || data.getDimensionality() != 0)
    return std::nullopt;
  return elementsAsDouble(data.getData())(0);
}
}

SingleValue::SingleValue(ConstMatDataPtr data) : mValue(std::move(data), readValue) {}

bool SingleValue::isHeldBy(const ConstDataPtr& data)
{
  // Null gives false here, as do other kinds of data.
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  if (!matrix)
    return false;
  const MatData& seen = Glimpse::of(*matrix);
  const QReadLocker lock(&seen.getLock());
  return readValue(seen).has_value();
}
}
