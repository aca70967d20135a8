#pragma once

#include "auxiliaries/LazySignal.h"
#include "auxiliaries/kernel/Kernel.h"

namespace lirka::aux::conv
{
/// The kernels of a convolution, in the order in which they were added. Any thread may change the list while others
/// convolve with it: walk a copy of it.
class KernelList : public QObject
{
  Q_OBJECT

public:
  using KernelPtr = kernel::KernelPtr;
  using ConstKernelPtr = kernel::ConstKernelPtr;
  using Slot = boost::function<void(size_t)>;

  KernelList();
  ~KernelList() override;

  /// Replaces the whole list in one step, so that who convolves meanwhile never sees a part of it.
  void assign(const std::vector<KernelPtr>& kernels);
  /// The same for kernels that get another dimensionality.
  void assign(const std::vector<KernelPtr>& kernels, unsigned int dimensionality);
  /// Of all kernels.
  void setDimensionality(unsigned int dimensionality);
  void append(const KernelPtr& kernel);
  /// Throws FailedAssertionException when there is no such kernel.
  void remove(size_t index);
  /// Announces the removal of each kernel, the last one first, while all are still listed.
  void clear();
  /// These neither watch new kernels nor combine the kernels anew. New entries are empty.
  void setKernel(size_t index, const KernelPtr& kernel);
  void resize(size_t size);

  size_t size() const;
  KernelPtr getKernel(size_t index) { return getKernels().at(index); }
  ConstKernelPtr getKernel(size_t index) const { return getKernels().at(index); }
  std::vector<KernelPtr> getKernels() const;
  /// What the kernels hold now, without empty entries.
  std::vector<kernel::SnapshotPtr> getSnapshots() const;
  /// Whether there are kernels and all have the same size in the same number of dimensions.
  bool checkForSameKernelSize() const;

  /// The sum of all kernels with their centres on each other; for display. While their dimensionalities differ it keeps
  /// its value. Shares its memory with other users: clone the matrix to change it.
  cv::Mat getCombinedKernel() const;
  static cv::Mat combine(const std::vector<kernel::SnapshotPtr>& kernels);

  aux::Connection connectToKernelAddedSignal(const Slot& slot) { return mAddedSignal.connect(slot); }
  aux::Connection connectToKernelChangedSignal(const Slot& slot) { return mChangedSignal.connect(slot); }
  aux::Connection connectToKernelRemovedSignal(const Slot& slot) { return mRemovedSignal.connect(slot); }

Q_SIGNALS:
  void combinedKernelUpdated();

private:
  void calculateCombinedKernel();
  void watch(const KernelPtr& kernel);
  void unwatch(const KernelPtr& kernel);

  aux::LazySignal<void(size_t)> mAddedSignal;
  aux::LazySignal<void(size_t)> mChangedSignal;
  aux::LazySignal<void(size_t)> mRemovedSignal;
  std::mutex mCombiningMutex; // Of two calculations the later one stores the newer kernels.
  mutable std::mutex mMutex;
  std::vector<KernelPtr> mKernels;
  cv::Mat mCombinedKernel;
};
using KernelListPtr = boost::shared_ptr<KernelList>;
using ConstKernelListPtr = boost::shared_ptr<const KernelList>;
}
