/*
 * Describes a matrix as HTML and makes deep copies of it. getDescription() holds the read lock
 * while it puts size and memory together, so both belong to the same matrix. getDimensionality()
 * takes no lock itself and can therefore be called under that one.
 */
#include "auxiliaries/MatData.h"

#include "auxiliaries/math/matrixTypes.h"
#include "auxiliaries/stringFunctions.h"

#include <QReadLocker>

namespace lirka::aux
{
template class DataTemplate<cv::Mat>;

unsigned int MatData::getDimensionality() const
{
  // OpenCV sets rows and cols to -1 beyond two dimensions, so a 2 x 3 x 4 matrix passes both tests
  // and gives 3, while 1 x 5 gives 1.
  if (mData.empty() || (mData.rows == 1 && mData.cols == 1))
    return 0;
  return mData.rows == 1 || mData.cols == 1 ? 1 : mData.dims;
}

namespace
{
std::string highlighted(const std::string& text) { return "<font color=\"#000080\">" + text + "</font>: "; }

std::string describeSize(const cv::Mat& matrix, unsigned int dimensionality)
{
  if (dimensionality == 0)
    return " (as 1 x 1 matrix)";
  std::vector<std::string> sizes;
  // A 1 x 5 matrix reads "5 (as 1 x 5 matrix)", a 3 x 4 one just "3 x 4".
  for (int i = 0; i < matrix.dims; ++i)
    sizes.push_back(std::to_string(matrix.size[i]));
  const std::string shape = join(sizes, " x ");
  return "<br />" + highlighted("Size")
         + (dimensionality == 1 ? std::to_string(matrix.total()) + " (as " + shape + " matrix)" : shape);
}

std::string describeMemory(const cv::Mat& matrix)
{
  // The bytes are those of the elements, without gaps between rows: 3 x 4 elements of three 8-bit
  // channels make 36.
  return "<table><tr><td>Numeric type: </td><td>" + math::matrixTypeToString(matrix)
         + "</td></tr><tr><td>Channels: </td><td>" + std::to_string(matrix.channels()) + "</td><tr><td>Bytes: </td><td>"
         + std::to_string(matrix.total() * matrix.elemSize())
         + (matrix.isContinuous() ? " (continuous)" : " (non continuous)") + "</td></table><br />";
}
}

std::string MatData::getDescription() const
{
  QReadLocker locker(&getLock());
  if (mData.empty())
    return "Empty data.<hr />" + Annotatable::getDescription();
  const unsigned int dimensionality = getDimensionality();
  return highlighted("Tensor of order") + std::to_string(dimensionality) + describeSize(mData, dimensionality)
         + "<hr />" + describeMemory(mData) + Annotatable::getDescription();
}

void MatData::copyValueFrom(ConstDataPtr other)
{
  const auto source = boost::dynamic_pointer_cast<const MatData>(other);
  // A null pointer ends here too, since its cast gives null.
  if (!source)
    LIRKA_THROW(TypeMismatchException, "Cannot cast given data to matrix data.");
  mData = source->mData.clone();
}

DataPtr MatData::clone() const
{
  const auto copy = boost::make_shared<MatData>();
  QReadLocker locker(&getLock());
  copy->mData = mData.clone();
  return copy;
}
}
