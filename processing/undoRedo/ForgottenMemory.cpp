/*
 * Exchanges the matrices an edit replaces with those kept from the previous exchange, so the same
 * call serves for making and taking back. The edit runs first and its replaced matrices are
 * collected by data path; then the kept ones go back into the steps found at their paths, and the
 * collected ones take their place.
 */
#include "processing/undoRedo/ForgottenMemory.h"

#include "auxiliaries/MatData.h"
#include "processing/DataPath.h"
#include "processing/Group.h"
#include "processing/Step.h"
#include "processing/replacedMemory.h"

#include <QWriteLocker>

namespace lirka::proc::undoRedo
{
namespace
{
/// Null when there is none any more.
boost::shared_ptr<lirka::aux::MatData> findMatrix(const GroupPtr& root, const DataPath& path)
{
  const GroupPath& element = path.getPathToElement();
  const auto step = root->nameExists(element) ? root->getElementAs<Step>(element) : nullptr;
  return step && step->hasSlot(path.getDataRole(), path.getDataName())
           ? boost::dynamic_pointer_cast<lirka::aux::MatData>(
             step->getSlot(path.getDataRole(), path.getDataName())->getData())
           : nullptr;
}
}

void ForgottenMemory::exchange(const GroupPtr& root, const std::function<void()>& edit)
{
  std::map<std::string, cv::Mat> former;
  for (const auto& [slot, matrix] : memoryReplacedBy(edit))
    former.emplace(slot->getDataPath().toString(), matrix);
  for (const auto& [path, matrix] : mMatrices)
    if (const auto data = findMatrix(root, DataPath(path)))
    {
      const QWriteLocker locker(&data->getLock());
      // A matrix that no longer fits is dropped: one of 3x4 does not return to data that is now
      // 3x5.
      if (data->getData().size != matrix.size)
        continue;
      // Where the edit itself replaced this matrix, emplace changes nothing, so the one from
      // before the edit stays recorded.
      former.emplace(path, data->getData());
      data->setData(matrix);
    }
  mMatrices.swap(former);
}

void ForgottenMemory::complete(const ForgottenMemory& newer)
{
  // Insert skips paths already present, so the older matrix wins.
  mMatrices.insert(newer.mMatrices.begin(), newer.mMatrices.end());
}
}
