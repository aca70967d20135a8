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

SingleValue::SingleValue(ConstMatDataPtr data) : mData(std::move(data))
{
  const QReadLocker lock(&mData->getLock()); // This once patiently: there is no last value yet.
  update();
}

std::optional<double> SingleValue::read()
{
  if (const BriefReadLocker lock(mData->getLock()); lock)
    update();
  return mLatest;
}

void SingleValue::update()
{
  mLatest = isSingleValue(*mData) ? std::optional(elementsAsDouble(mData->getData())(0)) : std::nullopt;
}
}
