/*
 * Keeps a list of kernels that threads share, together with the sum of the kernels. Changes happen
 * under mMutex, while watching and signals follow after its release, so that slots can call the
 * list again. The update signal of a watched kernel runs calculateCombinedKernel, which adds up
 * snapshots of the kernels, stores the sum and emits combinedKernelUpdated.
 */
#include "auxiliaries/convolution/KernelList.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/math/extentOf.h"

#include <algorithm>

namespace lirka::aux::conv
{
KernelList::KernelList() = default;
KernelList::~KernelList() = default;

void KernelList::assign(const std::vector<KernelPtr>& kernels)
{
  // Holds the new kernels until the swap and the old ones after it.
  std::vector<KernelPtr> previous = kernels;
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mKernels.swap(previous);
  }
  for (const KernelPtr& kernel : kernels)
    watch(kernel);
  // Needs the new list in place: unwatch spares kernels that are still listed, so those in both
  // lists stay connected.
  for (const KernelPtr& kernel : previous)
    unwatch(kernel);
  calculateCombinedKernel();
  // Backwards, so that a slot which mirrors the list can erase each index in turn. The list itself
  // already holds the new kernels.
  for (size_t i = previous.size(); i-- > 0;)
    mRemovedSignal(i);
  for (size_t i = 0; i < kernels.size(); ++i)
    mAddedSignal(i);
}

void KernelList::assign(const std::vector<KernelPtr>& kernels, unsigned int dimensionality)
{
  // Done before the swap, so that newcomers enter the list with the right dimensionality.
  for (const KernelPtr& kernel : kernels)
    kernel->setDimensionality(dimensionality);
  assign(kernels);
}

void KernelList::setDimensionality(unsigned int dimensionality)
{
  // Walks a copy without holding mMutex, because the update of a watched kernel runs
  // calculateCombinedKernel in this thread, which locks it.
  for (const KernelPtr& kernel : getKernels())
    kernel->setDimensionality(dimensionality);
}

void KernelList::append(const KernelPtr& kernel)
{
  size_t index = 0;
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    // Read under the same lock as the insertion, so the announced index is right even when several
    // threads append.
    index = mKernels.size();
    mKernels.push_back(kernel);
  }
  watch(kernel);
  calculateCombinedKernel();
  mAddedSignal(index);
}

void KernelList::remove(size_t index)
{
  LIRKA_ASSERT(index < this->size());
  KernelPtr removed;
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    // Another thread may have shortened the list since the assertion; at then throws instead of
    // reading past the end.
    removed = mKernels.at(index);
    mKernels.erase(mKernels.begin() + index);
  }
  // Only after the erasure, or unwatch would still find the kernel in the list.
  unwatch(removed);
  calculateCombinedKernel();
  mRemovedSignal(index);
}

void KernelList::clear()
{
  for (size_t index = size(); index-- > 0;)
    mRemovedSignal(index);
  resize(0);
}

void KernelList::setKernel(size_t index, const KernelPtr& kernel)
{
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mKernels.at(index) = kernel;
  }
  mChangedSignal(index);
}

void KernelList::resize(size_t size)
{
  std::vector<KernelPtr> dropped;
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    if (size < mKernels.size())
      dropped.assign(mKernels.begin() + size, mKernels.end());
    mKernels.resize(size);
  }
  // Outside the lock, since unwatch calls getKernels, which locks the same mutex and would wait
  // forever.
  for (const KernelPtr& kernel : dropped)
    unwatch(kernel);
}

void KernelList::watch(const KernelPtr& kernel)
{
  // The direct connection recalculates in the thread that changed the kernel, before its signal
  // returns. The unique one keeps a kernel that is listed twice from causing two calculations.
  connect(kernel.get(), &kernel::Kernel::kernelUpdated, this, &KernelList::calculateCombinedKernel,
          Qt::ConnectionType(Qt::DirectConnection | Qt::UniqueConnection));
}

// A kernel may be listed more than once.
void KernelList::unwatch(const KernelPtr& kernel)
{
  const std::vector<KernelPtr> kernels = getKernels();
  if (kernel && std::find(kernels.begin(), kernels.end(), kernel) == kernels.end())
    kernel->disconnect(this);
}

size_t KernelList::size() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mKernels.size();
}

std::vector<kernel::KernelPtr> KernelList::getKernels() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mKernels;
}

std::vector<kernel::SnapshotPtr> KernelList::getSnapshots() const
{
  std::vector<kernel::SnapshotPtr> snapshots;
  // Empty entries are skipped, so an index into the snapshots need not match one into the list.
  for (const KernelPtr& kernel : getKernels())
    if (kernel)
      snapshots.push_back(kernel->getSnapshot());
  return snapshots;
}

bool KernelList::checkForSameKernelSize() const
{
  const std::vector<kernel::SnapshotPtr> kernels = getSnapshots();
  return !kernels.empty() && std::all_of(kernels.begin(), kernels.end(), [&](const kernel::SnapshotPtr& kernel) {
    return kernel->dimensionality == kernels.front()->dimensionality
           && kernel->matrix.size == kernels.front()->matrix.size;
  });
}

cv::Mat KernelList::getCombinedKernel() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mCombinedKernel;
}

namespace
{
// The largest extent in each dimension: 3 x 4 and 5 x 2 need 5 x 4, which becomes 5 x 5 because
// planes get odd sizes.
std::vector<int> combinedSizes(const std::vector<kernel::SnapshotPtr>& kernels)
{
  std::vector<int> sizes{1, 1};
  for (const kernel::SnapshotPtr& kernel : kernels)
    sizes.resize(std::max<size_t>(sizes.size(), kernel->matrix.dims), 1);
  for (const kernel::SnapshotPtr& kernel : kernels)
    for (size_t i = 0; i < sizes.size(); ++i)
      sizes[i] = std::max(sizes[i], math::extentOf(kernel->matrix, static_cast<int>(i)));
  // Planes always have an element in their centre.
  if (sizes.size() == 2)
    for (int& size : sizes)
      size |= 1;
  return sizes;
}

void addCentred(const cv::Mat& kernel, cv::Mat& sum)
{
  std::vector<int> sizes;
  std::vector<cv::Range> ranges;
  for (int i = 0; i < sum.dims; ++i)
  {
    // Puts element s/2 of the kernel on the middle of the sum. In a sum of width 5 a kernel of
    // width 3 covers 1 to 3, and one of width 4 covers 0 to 3.
    const int start = sum.size[i] / 2 - math::extentOf(kernel, i) / 2;
    sizes.push_back(math::extentOf(kernel, i));
    ranges.emplace_back(start, start + sizes.back());
  }
  // A header on the sum's memory, so the addition changes the sum itself. The explicit type allows
  // kernels of other types than float.
  cv::Mat part = sum(ranges);
  cv::add(part, kernel.reshape(1, sizes), part, cv::noArray(), CV_32F);
}
}

cv::Mat KernelList::combine(const std::vector<kernel::SnapshotPtr>& kernels)
{
  if (kernels.empty())
    return cv::Mat();
  const std::vector<int> sizes = combinedSizes(kernels);
  const cv::Mat& first = kernels.front()->matrix;
  // A lone 4 x 4 kernel fails this test, as its sum has 5 x 5 elements, and is copied into the
  // middle of zeros.
  if (kernels.size() == 1 && first.type() == CV_32F
      && std::equal(sizes.begin(), sizes.end(), first.size.p, first.size.p + first.dims))
    return first; // It may be large, and nobody writes into it.
  cv::Mat sum(sizes, CV_32F, cv::Scalar(0));
  for (const kernel::SnapshotPtr& kernel : kernels)
    if (!kernel->matrix.empty())
      addCentred(kernel->matrix, sum);
  return sum;
}

void KernelList::calculateCombinedKernel()
{
  std::vector<kernel::SnapshotPtr> kernels;
  {
    // Covers the snapshots as well as the storing; otherwise a slow calculation could replace a
    // newer sum with an older one.
    const std::lock_guard<std::mutex> combining(mCombiningMutex);
    kernels = getSnapshots();
    for (const kernel::SnapshotPtr& kernel : kernels)
      if (kernel->dimensionality != kernels.front()->dimensionality)
        return; // Its owner is changing the kernels one after the other.
    const cv::Mat combined = combine(kernels);
    // Taken inside mCombiningMutex; the opposite order elsewhere could deadlock.
    const std::lock_guard<std::mutex> guard(mMutex);
    mCombinedKernel = combined;
  }
  // Both locks are released by now, so slots may fetch the sum or change the list.
  for (const kernel::SnapshotPtr& kernel : kernels)
    if (kernel->matrix.empty())
      Singleton<Log>::getInstance()->warning("Empty kernel encountered. Skipping entry in kernel list.",
                                             "void lirka::aux::conv::KernelList::calculateCombinedKernel()");
  Q_EMIT combinedKernelUpdated();
}
}

#include "moc_KernelList.cpp"
