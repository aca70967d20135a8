#include "auxiliaries/gui/SingleValue.h"

#include "auxiliaries/gui/BriefReadLocker.h"
#include "auxiliaries/gui/elementsAsDouble.h"

namespace lirka::aux::gui
{
namespace
{
bool isSingleValue(const MatData& data) { return !data.isEmpty() && data.getDimensionality() == 0; }
}

bool SingleValue::isHeldBy(const ConstDataPtr& data)
{
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  if (!matrix)
    return false;
  const QReadLocker lock(&matrix->getLock());
  return isSingleValue(*matrix);
}

std::optional<double> SingleValue::read()
{
  const BriefReadLocker lock(mData->getLock());
  if (lock && isSingleValue(*mData))
    mLatest = elementsAsDouble(mData->getData())(0);
  else if (lock)
    mLatest.reset();
  return mLatest;
}
}
