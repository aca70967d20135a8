/*
 * Keeps a matrix in step with the parameters it is computed from. A changed parameter leads to
 * updateKernel(), which lets the derived class fill a fresh snapshot, exchanges it for the old one
 * and then emits kernelUpdated(). A new dimensionality first has the lists resized. The order of
 * locks is fixed: parameters, then mCalculationMutex, then briefly mMutex, so that readers of the
 * snapshot do not wait for a calculation.
 */
#include "auxiliaries/kernel/Kernel.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/ParameterLocks.h"
#include "auxiliaries/math/tools.h"

#include <algorithm>

namespace lirka::aux::kernel
{
namespace
{
constexpr unsigned int MAXIMUM_DIMENSIONALITY = 1000;

/// Holds the locks of all parameters of a kernel, unless the thread does already: steps adapt their kernels while they
/// compute. Taken before the mutex of the calculation, for which such a step may wait.
class AllParametersLock
{
public:
  // One parameter's lock answers for all of them. The type is stored because the destructor has to
  // undo just what was done here, which is nothing if the thread held the locks before.
  AllParametersLock(const Kernel& kernel, const Parameter& anyParameter, LOCK_TYPE type)
    : mKernel(kernel),
      mType(heldParameterLocks::isHeld(anyParameter.getLock()) ? LOCK_TYPE_DONT_LOCK : type)
  {
    mKernel.lockParameters(mType);
  }
  ~AllParametersLock() { mKernel.unlockParameters(mType); }

private:
  const Kernel& mKernel;
  const LOCK_TYPE mType;
};
}

// Raises a dimensionality of 0 to 1, although the parameter's own range begins at 0 for the sake
// of files. The first snapshot has no matrix yet: calculate() is pure virtual here, so the
// calculation waits for followParameters().
Kernel::Kernel(unsigned int dimensionality)
  : mDimensionality(new UIntParameter(this, "dimensionality", std::clamp(dimensionality, 1u, MAXIMUM_DIMENSIONALITY), 0,
                                      MAXIMUM_DIMENSIONALITY)),
    mAnchor(new NumericVectorParameter<int>(this, "anchor", getDimensionality(), 0, NumericLimits<int>::lowest(),
                                            NumericLimits<int>::highest(), 0.1)),
    mReadyDimensionality(getDimensionality()),
    mSnapshot(new Snapshot{getDimensionality(), cv::Mat(), {}, mAnchor->getValue()}),
    mData(new MatData())
{
  mAnchor->markAdvanced(true);
  mDimensionality->markAdvanced(true);
  mDimensionality->setConstant(true);
  declareSizing({mDimensionality});
  // All connections of kernels are direct: the thread that made them may never run an event loop.
  connect(mDimensionality.get(), &Parameter::valueChanged, this, &Kernel::dimensionalityChanged, Qt::DirectConnection);
}

Kernel::~Kernel() = default;

SnapshotPtr Kernel::getSnapshot() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mSnapshot;
}

boost::shared_ptr<Data> Kernel::getKernelRaw() const { return mData; }

unsigned int Kernel::getSize(size_t dimension) const
{
  LIRKA_ASSERT(dimension < this->getDimensionality());
  // Holding one matrix keeps dims and size from the same snapshot, even if the kernel is exchanged
  // in between. Dimensions beyond the matrix count as 1 element.
  const cv::Mat matrix = getKernel();
  return static_cast<int>(dimension) < matrix.dims ? matrix.size[static_cast<int>(dimension)] : 1;
}

void Kernel::updateKernel()
{
  recalculate();
  Q_EMIT kernelUpdated();
}

Kernel::Parameters Kernel::resizeParameters(unsigned int dimensionality)
{
  mAnchor->resize(dimensionality, 0, true);
  mAnchor->setDefaultSize(dimensionality);
  return {mAnchor};
}

void Kernel::followParameters(const Parameters& parameters)
{
  connect(mAnchor.get(), &Parameter::valueChanged, this, &Kernel::updateKernel, Qt::DirectConnection);
  for (const ParameterPtr& parameter : parameters)
    connect(parameter.get(), &Parameter::valueChanged, this, &Kernel::updateKernel, Qt::DirectConnection);
  recalculate();
}

void Kernel::dimensionalityChanged()
{
  Parameters resized;
  {
    const AllParametersLock lock(*this, *mAnchor, LOCK_TYPE_WRITE);
    const std::lock_guard<std::mutex> guard(mCalculationMutex);
    mReadyDimensionality = getDimensionality();
    resized = resizeParameters(mReadyDimensionality);
  }
  // Announced only after the locks are gone: a directly connected slot that recalculates would
  // otherwise wait for mCalculationMutex, which its own thread holds.
  for (const ParameterPtr& parameter : resized)
    parameter->emitPropertyChangedSignal();
  updateKernel();
}

void Kernel::recalculate()
{
  const AllParametersLock lock(*this, *mAnchor, LOCK_TYPE_READ);
  const std::lock_guard<std::mutex> guard(mCalculationMutex);
  const auto snapshot = boost::make_shared<Snapshot>();
  // Not getDimensionality(), which may be ahead of the lists: if it has just gone from 2 to 3, a
  // calculation that comes before the resizing still makes 2 dimensions from 2 entries.
  snapshot->dimensionality = mReadyDimensionality;
  snapshot->anchor = mAnchor->getValue();
  calculate(*snapshot);
  // For kernels such as RotatedGauss, which fill in the matrix alone.
  if (snapshot->parts.empty())
    snapshot->parts = math::separate(snapshot->matrix);
  {
    const std::lock_guard<std::mutex> exchange(mMutex);
    mSnapshot = snapshot;
  }
  const QWriteLocker locker(&mData->getLock());
  mData->setData(snapshot->matrix);
}
}

#include "moc_Kernel.cpp"
