#include "auxiliaries/convolution/OpenCV.h"

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/math/tools.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>

namespace lirka::aux::conv
{
namespace
{
// One dimension of a mirrored kernel.
struct Axis
{
  int size;
  int center;
  int anchor; // Its distance from the centre moves the result.
};

Axis makeAxis(int size, int offset, bool alternateEvenCenter)
{
  const int shift = alternateEvenCenter && size % 2 == 0 ? 1 : 0;
  const int anchor = std::clamp(size / 2 + offset, 0, size - 1);
  return {size, size / 2 - shift, std::max(anchor - shift, 0)};
}

int modulo(int value, int divisor) { return (value % divisor + divisor) % divisor; }

// Shortens a kernel that is much longer than the input, along its rows and without changing the result.
void fitRows(cv::Mat& kernel, Axis& axis, int inputSize, int border)
{
  if (border == cv::BORDER_WRAP && axis.size > inputSize)
  {
    cv::Mat folded = cv::Mat::zeros(inputSize, kernel.cols, kernel.type());
    for (int i = 0; i < axis.size; ++i)
      folded.row(modulo(i - axis.anchor + inputSize / 2, inputSize)) += kernel.row(i);
    kernel = folded;
    axis = {inputSize, inputSize / 2, inputSize / 2};
  }
  if (border == cv::BORDER_CONSTANT && axis.size > 2 * inputSize)
  {
    const int first = std::max(axis.anchor - inputSize, 0);
    kernel = kernel.rowRange(first, std::min(axis.anchor + inputSize + 1, axis.size));
    axis = {kernel.rows, axis.center - first, axis.anchor - first};
  }
}

// The positions of a result, counted from the first element of the input.
cv::Range resultRange(const Axis& axis, int inputSize, unsigned int mode)
{
  switch (mode)
  {
  case Mode::Full: return cv::Range(axis.center - axis.size + 1, axis.center + inputSize);
  case Mode::Valid: return cv::Range(axis.center, axis.center + inputSize - axis.size + 1);
  }
  return cv::Range(0, inputSize);
}

// A kernel in the form that the matrix library takes, which correlates instead of convolving: mirrored, and as one
// column for each dimension if it is separable.
class Filter
{
public:
  Filter(const kernel::Snapshot& kernel, bool alternateEvenCenter)
  {
    std::vector<int> offsets = kernel.anchor;
    if (offsets.size() == 1 && kernel.matrix.rows == 1)
      offsets.insert(offsets.begin(), 0); // A single entry counts along the kernel.
    offsets.resize(2);
    mRows = makeAxis(kernel.matrix.rows, offsets[0], alternateEvenCenter);
    mColumns = makeAxis(kernel.matrix.cols, offsets[1], alternateEvenCenter);
    const bool isSeparable = kernel.parts.size() == 2;
    cv::flip(isSeparable ? kernel.parts[0] : kernel.matrix, mKernel, -1);
    if (isSeparable)
      cv::flip(kernel.parts[1], mAlongColumns, -1);
  }

  cv::Mat convolve(const cv::Mat& matrix, int border, unsigned int mode)
  {
    if (mode == Mode::Same)
      fitTo(matrix.size(), border);
    // The library would otherwise read beyond the border of a matrix that is part of a larger one.
    if (mode == Mode::Same && border != cv::BORDER_WRAP && !isMedium())
      return correlate(matrix, border | cv::BORDER_ISOLATED);
    if (mode == Mode::Valid && (matrix.rows < mRows.size || matrix.cols < mColumns.size))
      return cv::Mat::zeros(1, 1, matrix.type());
    return convolveWithMargin(matrix, border, resultRange(mRows, matrix.rows, mode),
                              resultRange(mColumns, matrix.cols, mode));
  }

private:
  bool isSeparable() const { return !mAlongColumns.empty(); }
  // From 130 elements of a kernel on, the library convolves by Fourier transforms, but not parts of larger matrices. It
  // takes less time than the sums only for kernels that are much larger.
  bool isMedium() const { return !isSeparable() && mKernel.total() >= 130 && !isLarge(); }
  bool isLarge() const { return !isSeparable() && mKernel.total() > 2000; }

  void fitTo(const cv::Size& input, int border)
  {
    fitRows(mKernel, mRows, input.height, border);
    if (isSeparable())
      return fitRows(mAlongColumns, mColumns, input.width, border);
    cv::Mat transposed = mKernel.t();
    fitRows(transposed, mColumns, input.width, border);
    mKernel = transposed.t();
  }

  cv::Mat convolveWithMargin(const cv::Mat& matrix, int border, cv::Range rows, cv::Range columns) const
  {
    const auto before = [](const Axis& axis, const cv::Range& range) { return std::max(axis.anchor - range.start, 0); };
    const auto after = [](const Axis& axis, const cv::Range& range, int inputSize) {
      return std::max(range.end + axis.size - 1 - axis.anchor - inputSize, 0);
    };
    const cv::Point start(before(mColumns, columns), before(mRows, rows));
    cv::Mat extended;
    cv::copyMakeBorder(matrix, extended, start.y, after(mRows, rows, matrix.rows), start.x,
                       after(mColumns, columns, matrix.cols), border | cv::BORDER_ISOLATED);
    const cv::Rect part(columns.start + start.x, rows.start + start.y, columns.size(), rows.size());
    if (isLarge())
      return correlate(extended, cv::BORDER_CONSTANT)(part).clone();
    return correlate(extended(part), cv::BORDER_REFLECT_101); // never gets to the border
  }

  cv::Mat correlate(const cv::Mat& matrix, int border) const
  {
    cv::Mat result;
    const cv::Point anchor(mColumns.anchor, mRows.anchor);
    if (isSeparable())
      cv::sepFilter2D(matrix, result, -1, mAlongColumns, mKernel, anchor, 0, border);
    else
      cv::filter2D(matrix, result, -1, mKernel, anchor, 0, border);
    return result;
  }

  Axis mRows;
  Axis mColumns;
  cv::Mat mKernel; // the whole kernel, or its part along the rows
  cv::Mat mAlongColumns;
};

kernel::Snapshot transpose(const kernel::Snapshot& kernel)
{
  kernel::Snapshot transposed{kernel.dimensionality, kernel.matrix.t(), {}, kernel.anchor};
  std::reverse(transposed.anchor.begin(), transposed.anchor.end());
  return transposed;
}

cv::Mat convolveWith(const cv::Mat& matrix, const kernel::Snapshot& kernel, unsigned int borderType, unsigned int mode,
                     bool alternateEvenCenter)
{
  const unsigned int dimensionality = math::getDimensionalityOf(matrix);
  const unsigned int kernelDimensionality = math::getDimensionalityOf(kernel.matrix);
  if (dimensionality > 2 || kernelDimensionality > 2)
    LIRKA_THROW(UnhandledValueException, "Cannot convolve matrices of the given dimensionality.");
  if (kernelDimensionality == 0)
    return matrix * math::getMatrixEntry(kernel.matrix, 0, 0);
  // Kernels of one dimension act along a vector, whichever of the two is a row. Some are planes even then.
  const bool areVectors = dimensionality == 1 && kernel.dimensionality == 1 && kernelDimensionality == 1;
  // The library convolves a row up to sixty times as fast as the same column.
  if (areVectors && matrix.cols == 1)
    return convolveWith(matrix.t(), kernel, borderType, mode, alternateEvenCenter).t();
  if (areVectors && kernel.matrix.cols == 1)
    return convolveWith(matrix, transpose(kernel), borderType, mode, alternateEvenCenter);
  return Filter(kernel, alternateEvenCenter).convolve(matrix, BorderType::toCvConstant(borderType), mode);
}

void checkMode(unsigned int mode)
{
  LIRKA_ASSERT(mode == lirka::aux::conv::Mode::Same || mode == lirka::aux::conv::Mode::Full
               || mode == lirka::aux::conv::Mode::Valid);
}
}

cv::Mat OpenCV::convolve(const cv::Mat& matrix, ConstKernelListPtr kernels, unsigned int borderType, unsigned int mode,
                         bool alternateEvenCenter) const
{
  checkMode(mode);
  if (mode != Mode::Same && !kernels->checkForSameKernelSize())
    LIRKA_THROW(UnhandledValueException, "Full Convolution mode only supported if all kernels have same size");
  cv::Mat source = matrix, sum;
  // Bytes would cut off what an inhibiting kernel takes from the others.
  if (matrix.depth() < CV_32F && kernels->size() > 1)
    matrix.convertTo(source, CV_32F);
  for (const kernel::SnapshotPtr& kernel : kernels->getSnapshots())
  {
    if (kernel->matrix.empty())
      continue;
    const cv::Mat result = convolveWith(source, *kernel, borderType, mode, alternateEvenCenter);
    if (sum.empty())
      sum = result;
    else
      sum += result;
  }
  if (sum.empty())
    return cv::Mat(matrix.dims, matrix.size.p, matrix.type(), cv::Scalar(0));
  if (sum.depth() != matrix.depth())
    sum.convertTo(sum, matrix.depth());
  return sum;
}

cv::Mat OpenCV::convolve(const cv::Mat& matrix, kernel::ConstKernelPtr kernel, unsigned int borderType,
                         unsigned int mode, bool alternateEvenCenter) const
{
  checkMode(mode);
  return convolveWith(matrix, *kernel->getSnapshot(), borderType, mode, alternateEvenCenter);
}

cv::Mat OpenCV::convolve(const cv::Mat& matrix, const cv::Mat& kernel, unsigned int borderType, unsigned int mode,
                         const std::vector<int>& anchor, bool alternateEvenCenter) const
{
  checkMode(mode);
  const kernel::Snapshot snapshot{math::getDimensionalityOf(kernel), kernel, math::separate(kernel), anchor};
  return convolveWith(matrix, snapshot, borderType, mode, alternateEvenCenter);
}

bool OpenCV::checkCapability(cv::Mat matrix, cv::Mat kernel, unsigned int borderType, unsigned int mode) const
{
  return checkCapability(math::getDimensionalityOf(matrix), math::getDimensionalityOf(kernel), borderType, mode);
}

bool OpenCV::checkCapability(size_t matrixDimensionality, size_t kernelDimensionality, unsigned int borderType,
                             unsigned int mode) const
{
  return matrixDimensionality <= 2 && kernelDimensionality <= 2 && checkBorderTypeCapability(borderType)
         && checkModeCapability(mode);
}

bool OpenCV::checkBorderTypeCapability(unsigned int borderType) const { return borderType <= BorderType::Reflect; }
bool OpenCV::checkModeCapability(unsigned int mode) const { return mode <= Mode::Valid; }

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<EnginePtr>>::getInstance()->registerType<boost::shared_ptr<OpenCV>>();
}
}
