/*
 * Keeps copies of matrices for each thread, so that a plot being opened can ask the copy while a
 * slow step holds the lock of the original.
 */
#include "auxiliaries/gui/Glimpse.h"

#include "auxiliaries/annotation/ValueRangeHint.h"

#include <QReadLocker>
#include <map>

namespace lirka::aux::gui
{
namespace
{
// Keyed by the address of the original. Each thread has its own map, so a glimpse must end on the
// thread that made it.
thread_local std::map<const Data*, ConstMatDataPtr> copies;

ConstMatDataPtr copyOf(const ConstMatDataPtr& data)
{
  const QReadLocker lock(&data->getLock());
  const auto copy = boost::make_shared<MatData>(data->getData().clone());
  copy->copyAnnotationsFrom(data);
  if (data->hasAnnotation<annotation::ValueRangeHint>()) // which others must not inherit
    copy->setAnnotation(data->getAnnotation<annotation::ValueRangeHint>());
  return copy;
}
}

Glimpse::Glimpse(const ConstDataPtr& data)
{
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  // A nested glimpse of the same data leaves mData null, so its end erases nothing and the outer
  // one keeps its copy.
  if (matrix && !find(matrix.get()))
    copies[mData = matrix.get()] = copyOf(matrix);
}

Glimpse::~Glimpse() { copies.erase(mData); }

const MatData* Glimpse::find(const Data* data)
{
  const auto copy = copies.find(data);
  return copy == copies.end() ? nullptr : copy->second.get();
}

bool isFree(const Data& data)
{
  const bool isLocked = data.getLock().tryLockForRead();
  if (isLocked)
    data.getLock().unlock();
  return isLocked;
}
}
