/*
 * Looks for the color annotation of an image and turns its absence into a warning, also when there
 * is no data at all.
 */
#include "processing/typecheck/colors.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Lockable.h"

#include <QReadLocker>

namespace lirka::proc::typecheck
{
using aux::annotation::ColorSpace;

DataSlot::VALIDITY hintAtUnknownColors(const ConstDataSlotPtr&, const aux::ConstDataPtr& image, std::string& info)
{
  if (findColorSpace(image))
    return DataSlot::VALIDITY_VALID;
  info = "The image does not tell which colors its channels hold.";
  return DataSlot::VALIDITY_WARNING;
}

boost::shared_ptr<const ColorSpace> findColorSpace(const aux::ConstDataPtr& data)
{
  if (!data)
    return nullptr;
  // A null lock makes QReadLocker idle, which spares a thread that holds the lock from taking it
  // twice.
  const QReadLocker locker(aux::Lockable::isHeldByThisThread(data->getLock()) ? nullptr : &data->getLock());
  return data->hasAnnotation<ColorSpace>() ? data->getAnnotation<ColorSpace>() : nullptr;
}
}
