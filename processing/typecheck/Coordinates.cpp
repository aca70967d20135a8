/*
 * Accepts three numbers in one channel, judging by the shape of the matrix alone.
 */
#include "processing/typecheck/Coordinates.h"

#include "auxiliaries/MatData.h"
#include "processing/matrixSnapshot.h"

namespace lirka::proc::typecheck
{
std::string Coordinates::findFault(const ConstDataSlotPtr&, const aux::ConstDataPtr& data) const
{
  const aux::ConstMatDataPtr matrix = snapshotOf(data);
  const cv::Size size = matrix && matrix->getData().dims == 2 ? matrix->getData().size() : cv::Size();
  // cv::Size puts the width first, so (1, 3) is a column. A null matrix got an empty size, which
  // fits neither shape, so it is not dereferenced below.
  const bool isAccepted = size == cv::Size(1, 3) || (mAcceptsRow && size == cv::Size(3, 1));
  if (isAccepted && matrix->getData().channels() == 1)
    return "";
  return std::string("Expected three numbers in a column") + (mAcceptsRow ? " or a row." : ".");
}
}
