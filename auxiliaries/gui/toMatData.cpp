/*
 * Casts the data to a matrix that shares ownership with it. Null is refused like data of another
 * type.
 */
#include "auxiliaries/gui/toMatData.h"

#include "auxiliaries/Exceptions.h"

namespace lirka::aux::gui
{
ConstMatDataPtr toMatData(const ConstDataPtr& data, const std::string& refusal)
{
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  if (!matrix)
    LIRKA_THROW(InvalidPlotData, refusal);
  return matrix;
}
}
