/*
 * Convolves by multiplying spectra: the kernel is laid into a zero matrix of the input's size,
 * both are transformed, multiplied element by element and transformed back. The public overloads
 * reduce their kernels to one snapshot, lock the mutex and call convolveWith, which reuses the
 * kernel's spectrum while snapshot, sizes and choice of centre stay the same. The working matrices
 * are members too, so the private methods need a caller that holds the mutex. Border type, mode
 * and anchor are ignored here; checkCapability tells which of the first two fit.
 */
#include "auxiliaries/convolution/FFTW.h"

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/FFTWPlans.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/math/extentOf.h"
#include "auxiliaries/math/tools.h"
#include "auxiliaries/math/transformElements.h"

#include <algorithm>
#include <fftw3.h>
#include <opencv2/core.hpp>

namespace lirka::aux::conv
{
namespace
{
// Vectors have one size, whether they are rows or columns.
std::vector<int> transformSizes(const cv::Mat& matrix)
{
  if (math::getDimensionalityOf(matrix) == 1)
    return {static_cast<int>(matrix.total())};
  return {matrix.size.p, matrix.size.p + matrix.dims};
}

void checkSize(const std::vector<int>& sizes, const cv::Mat& kernel)
{
  for (int i = 0; i < kernel.dims; ++i)
  {
    // A kernel may have more dimensions than there are sizes, such as a 5 x 1 column for a vector
    // of 100 elements. The surplus ones must be 1 wide.
    const int size = i < static_cast<int>(sizes.size()) ? sizes[i] : 1;
    if (size < kernel.size[i])
      LIRKA_THROW(RangeException, "Kernel size is too big for FFTW convolution, (dimension " + std::to_string(i)
                                    + ": matrix is " + std::to_string(size) + ", kernel is "
                                    + std::to_string(kernel.size[i])
                                    + " elements wide). Please decrease kernel size or switch to different "
                                      "convolution engine.");
  }
}

// A part of one dimension of a kernel, and where it goes when the kernel's centre moves to index 0.
struct Part
{
  cv::Range from, to;
};

// With kernelSize 5 and size 8 the centre is 2: elements 0 and 1 go to 6 and 7, elements 2 to 4 go
// to 0 to 2. With kernelSize 4 the centre is 2, or 1 for the alternate choice.
Part partOf(int kernelSize, int size, bool isBeforeCenter, bool alternateEvenCenter)
{
  const int center = kernelSize / 2 - (alternateEvenCenter && kernelSize % 2 == 0 ? 1 : 0);
  if (isBeforeCenter)
    return {cv::Range(0, center), cv::Range(size - center, size)};
  return {cv::Range(center, kernelSize), cv::Range(0, kernelSize - center)};
}

// Copies the kernel into a matrix of the given sizes such that its centre lies at index 0 and what comes before the
// centre at the other end. That makes 2^n blocks in n dimensions.
cv::Mat moveToOrigin(const cv::Mat& kernel, const std::vector<int>& sizes, bool alternateEvenCenter)
{
  cv::Mat result(sizes, CV_64F, cv::Scalar(0));
  std::vector<int> kernelSizes;
  for (int i = 0; i < result.dims; ++i)
    kernelSizes.push_back(math::extentOf(kernel, i));
  // Gives the kernel as many dimensions as the result, so that both take the same number of
  // ranges. Only continuous memory can be reshaped like this, hence the clone.
  const cv::Mat source = (kernel.isContinuous() ? kernel : kernel.clone()).reshape(1, kernelSizes);
  // Bit i of the block's number selects the part before the centre in dimension i. In two
  // dimensions block 0 starts at the centre in both, and block 3 lies before it in both.
  for (int block = 0; block < 1 << result.dims; ++block)
  {
    std::vector<cv::Range> from, to;
    for (int i = 0; i < result.dims; ++i)
    {
      const Part part = partOf(kernelSizes[i], result.size[i], block >> i & 1, alternateEvenCenter);
      from.push_back(part.from);
      to.push_back(part.to);
    }
    // A dimension of width 1 has nothing before its centre, which leaves half of the blocks empty.
    if (std::any_of(from.begin(), from.end(), [](const cv::Range& range) { return range.empty(); }))
      continue;
    // A header on the result's own memory. Size and type already fit, so convertTo writes into the
    // result instead of allocating a new matrix.
    cv::Mat target = result(to);
    source(from).convertTo(target, CV_64F);
  }
  return result;
}

fftw_complex* complexData(const cv::Mat& spectrum) { return reinterpret_cast<fftw_complex*>(spectrum.data); }

void transform(const cv::Mat& matrix, cv::Mat& spectrum, const std::vector<int>& sizes)
{
  // Keeps the memory when the size is unchanged, so repeated convolutions of one size need no new
  // allocation.
  spectrum.create(FFTWPlans::spectrumSizes(sizes), CV_64FC2);
  // Runs the stored plan on other arrays than it was made with. FFTW's signature demands the cast;
  // a forward transform between separate arrays leaves its input as it was.
  fftw_execute_dft_r2c(FFTWPlans::get(sizes).forward, const_cast<double*>(matrix.ptr<double>()), complexData(spectrum));
}

LIRKA_FOR_ALL_PROCESSORS void multiply(fftw_complex* __restrict product, const fftw_complex* __restrict factors,
                                       size_t size)
{
  for (size_t i = 0; i < size; ++i)
  {
    // The imaginary part still needs the old real part, so the new one waits in a variable: (1 +
    // 2i)(3 + 4i) gives 3 - 8 = -5 and 6 + 4 = 10.
    const double real = product[i][0] * factors[i][0] - product[i][1] * factors[i][1];
    product[i][1] = product[i][1] * factors[i][0] + product[i][0] * factors[i][1];
    product[i][0] = real;
  }
}
}

cv::Mat FFTW::convolve(const cv::Mat& matrix, ConstKernelListPtr kernels, unsigned int, unsigned int,
                       bool alternateEvenCenter) const
{
  const std::vector<kernel::SnapshotPtr> snapshots = kernels->getSnapshots();
  if (snapshots.empty())
    return cv::Mat(matrix.dims, matrix.size.p, matrix.type(), cv::Scalar(0));
  const std::lock_guard<std::mutex> guard(mMutex);
  return convolveWith(matrix, combine(snapshots), alternateEvenCenter);
}

cv::Mat FFTW::convolve(const cv::Mat& matrix, kernel::ConstKernelPtr kernel, unsigned int, unsigned int,
                       bool alternateEvenCenter) const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return convolveWith(matrix, kernel->getSnapshot(), alternateEvenCenter);
}

cv::Mat FFTW::convolve(const cv::Mat& matrix, const cv::Mat& kernel, unsigned int, unsigned int,
                       const std::vector<int>&, bool alternateEvenCenter) const
{
  const auto snapshot = boost::make_shared<kernel::Snapshot>();
  // Shares the caller's elements without a copy. As the snapshot is new, its spectrum is always
  // calculated.
  snapshot->matrix = kernel;
  const std::lock_guard<std::mutex> guard(mMutex);
  const cv::Mat result = convolveWith(matrix, snapshot, alternateEvenCenter);
  // The matrix belongs to the caller, who may change its elements before the next call.
  mKernelSpectrum.kernel.reset();
  return result;
}

kernel::SnapshotPtr FFTW::combine(const std::vector<kernel::SnapshotPtr>& kernels) const
{
  // Compares pointers, not elements. The stored list keeps its snapshots alive, so no new one can
  // turn up at an old address. Returning the same combined snapshot again is what lets
  // updateKernelSpectrum recognise it.
  if (kernels != mListedKernels)
  {
    const auto combined = boost::make_shared<kernel::Snapshot>();
    combined->matrix = KernelList::combine(kernels);
    mCombinedKernel = combined;
    mListedKernels = kernels;
  }
  return mCombinedKernel;
}

cv::Mat FFTW::convolveWith(const cv::Mat& matrix, const kernel::SnapshotPtr& kernel, bool alternateEvenCenter) const
{
  LIRKA_ASSERT(matrix.channels() == 1);
  if (math::getDimensionalityOf(kernel->matrix) == 0)
    return matrix * math::getMatrixEntry(kernel->matrix, 0, 0);
  // With cyclic borders the single element meets every element of the kernel, so their sum is its
  // factor, however large the kernel is.
  if (math::getDimensionalityOf(matrix) == 0)
    return matrix * cv::sum(kernel->matrix)[0];
  const std::vector<int> sizes = transformSizes(matrix);
  updateKernelSpectrum(kernel, sizes, alternateEvenCenter);
  // Always a copy, and a continuous one, as the plans require; the input may be part of a larger
  // matrix.
  matrix.convertTo(mMatrix, CV_64F);
  transform(mMatrix, mSpectrum, sizes);
  multiply(complexData(mSpectrum), complexData(mKernelSpectrum.values), mSpectrum.total());
  // Destroys mSpectrum, which the next call fills anew, and puts the result in place of the
  // input's copy. The kernel's spectrum stays intact for reuse.
  fftw_execute_dft_c2r(FFTWPlans::get(sizes).backward, complexData(mSpectrum), mMatrix.ptr<double>());
  // A matrix of its own, because the next call overwrites mMatrix. For integer types the
  // conversion rounds and saturates.
  cv::Mat result;
  mMatrix.convertTo(result, matrix.type());
  return result;
}

void FFTW::updateKernelSpectrum(const kernel::SnapshotPtr& kernel, const std::vector<int>& sizes,
                                bool alternateEvenCenter) const
{
  KernelSpectrum& known = mKernelSpectrum;
  if (known.kernel == kernel && known.sizes == sizes && known.alternateEvenCenter == alternateEvenCenter)
    return;
  // moveToOrigin lays vectors out along dimension 0, so a row has to become a column first.
  const bool isRow = sizes.size() == 1 && kernel->matrix.rows == 1;
  const cv::Mat matrix = isRow ? cv::Mat(kernel->matrix.t()) : kernel->matrix;
  // Comes before anything is changed: a kernel that is too big throws and leaves the known
  // spectrum usable.
  checkSize(sizes, matrix);
  known.kernel.reset(); // in case that an exception leaves the values unfinished
  const cv::Mat centred = moveToOrigin(matrix, sizes, alternateEvenCenter);
  transform(centred, known.values, sizes);
  // The pair of transforms multiplies by the number of elements.
  known.values *= 1.0 / static_cast<double>(centred.total());
  known.sizes = sizes;
  known.alternateEvenCenter = alternateEvenCenter;
  // Set last, since this pointer marks the values as complete.
  known.kernel = kernel;
}

bool FFTW::checkCapability(cv::Mat matrix, cv::Mat kernel, unsigned int borderType, unsigned int mode) const
{
  if (!checkCapability(math::getDimensionalityOf(matrix), math::getDimensionalityOf(kernel), borderType, mode))
    return false;
  // Only the number of elements counts for vectors, so a row may be convolved with a column.
  if (math::getDimensionalityOf(matrix) == 1)
    return matrix.total() >= kernel.total();
  // No dimension of the kernel may exceed the matrix: 8 x 8 accepts 3 x 8 but not 9 x 3.
  return std::equal(matrix.size.p, matrix.size.p + matrix.dims, kernel.size.p, std::greater_equal<int>());
}

bool FFTW::checkCapability(size_t matrixDimensionality, size_t kernelDimensionality, unsigned int borderType,
                           unsigned int mode) const
{
  return matrixDimensionality == kernelDimensionality && checkBorderTypeCapability(borderType)
         && checkModeCapability(mode);
}

// The discrete Fourier transform treats its input as periodic, so the product of two spectra wraps
// around at the borders.
bool FFTW::checkBorderTypeCapability(unsigned int borderType) const { return borderType == BorderType::Cyclic; }
bool FFTW::checkModeCapability(unsigned int mode) const { return mode == Mode::Same; }

namespace
{
// Exists for its initialisation, which registers the class when the program or library is loaded.
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<EnginePtr>>::getInstance()->registerType<boost::shared_ptr<FFTW>>();
}
}
