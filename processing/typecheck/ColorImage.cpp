/*
 * Adds a warning about missing color information to what Matrix checks, whose refusals come first
 * and keep their own text.
 */
#include "processing/typecheck/ColorImage.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Lockable.h"

#include <QReadLocker>

namespace lirka::proc::typecheck
{
using aux::annotation::ColorSpace;

DataSlot::VALIDITY ColorImage::check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const
{
  const DataSlot::VALIDITY validity = Matrix::check(slot, data, info);
  if (validity != validityOk() || findColorSpace(data))
    return validity;
  info = "The image does not tell which colors its channels hold.";
  return DataSlot::VALIDITY_WARNING;
}

boost::shared_ptr<const ColorSpace> findColorSpace(const aux::ConstDataPtr& data)
{
  if (!data)
    return nullptr;
  // QReadLocker does nothing with a null lock, so a thread that already holds the lock does not
  // take it again.
  const QReadLocker locker(aux::Lockable::isHeldByThisThread(data->getLock()) ? nullptr : &data->getLock());
  return data->hasAnnotation<ColorSpace>() ? data->getAnnotation<ColorSpace>() : nullptr;
}
}
