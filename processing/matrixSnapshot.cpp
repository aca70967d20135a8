#include "processing/matrixSnapshot.h"

#include "auxiliaries/Lockable.h"
#include "auxiliaries/MatData.h"

#include <QReadLocker>

namespace lirka::proc
{
aux::ConstMatDataPtr snapshotOf(const aux::ConstDataPtr& data)
{
  const auto matrix = boost::dynamic_pointer_cast<const aux::MatData>(data);
  if (!matrix)
    return aux::ConstMatDataPtr();
  // A step may have its inputs judged inside its computation, which has locked them.
  if (aux::Lockable::isHeldByThisThread(matrix->getLock()))
    return boost::make_shared<aux::MatData>(matrix->getData());
  const QReadLocker locker(&matrix->getLock());
  return boost::make_shared<aux::MatData>(matrix->getData());
}
}
