#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/VectorParameter.h"

#include <mutex>
#include <opencv2/core/mat.hpp>

namespace lirka::aux
{
class Data;
class MatData;
}

namespace lirka::aux::kernel
{
/// A kernel at one moment, shared by all who use it and never changed: a convolution sees matrix, parts and anchor that
/// belong together while somebody edits the kernel. Whoever holds the same snapshot as before knows that the kernel has
/// not changed.
struct Snapshot
{
  unsigned int dimensionality = 0;
  cv::Mat matrix;
  /// For separable kernels one column for each dimension, whose product is the matrix.
  std::vector<cv::Mat> parts;
  /// For each dimension the distance of the anchor from the kernel's centre.
  std::vector<int> anchor;
};
using SnapshotPtr = boost::shared_ptr<const Snapshot>;

/// A matrix of floats for convolutions, computed from the kernel's own parameters whenever one of them changes.
///
/// A derived class computes its values in calculate() and calls followParameters() at the end of its constructor.
/// Classes are registered in FactoryManager<boost::shared_ptr<Kernel>>.
class Kernel : public QObject, public Configurable
{
  Q_OBJECT

public:
  explicit Kernel(unsigned int dimensionality = 2);
  ~Kernel() override;

  SnapshotPtr getSnapshot() const;
  /// Shares its memory with other users: clone the matrix to change it.
  cv::Mat getKernel() const { return getSnapshot()->matrix; }
  /// For plots. Its matrix is exchanged under its write lock: never lock it together with a slot's data.
  boost::shared_ptr<Data> getKernelRaw() const;
  virtual unsigned int getSize(size_t dimension) const;
  std::vector<int> getAnchor() const { return getSnapshot()->anchor; }

  unsigned int getDimensionality() const { return mDimensionality->getValue(); }
  /// From 1 to 1000. Only files may say that there are no dimensions.
  void setDimensionality(unsigned int dimensionality) { mDimensionality->setValue(std::max(dimensionality, 1u)); }
  void hideDimensionality(bool hide) { mDimensionality->setHidden(hide); }

  /// Computes the kernel anew and announces it.
  void updateKernel();

Q_SIGNALS:
  void kernelUpdated();

protected:
  using Parameters = std::vector<ParameterPtr>;

  /// Fills matrix and parts for the snapshot's dimensionality, which the parameters have been adapted to.
  virtual void calculate(Snapshot& snapshot) const = 0;
  /// Adapts lists that have one entry for each dimension, quietly, and returns them.
  virtual Parameters resizeParameters(unsigned int dimensionality);
  /// Computes the first kernel, and from now on a new one when one of the parameters changes.
  void followParameters(const Parameters& parameters);

private:
  void dimensionalityChanged();
  void recalculate();

  const boost::intrusive_ptr<UIntParameter> mDimensionality;
  const boost::intrusive_ptr<NumericVectorParameter<int>> mAnchor;
  std::mutex mCalculationMutex;      // held while parameters are resized and read; taken before mMutex
  unsigned int mReadyDimensionality; // to which the parameters have been adapted
  mutable std::mutex mMutex;
  SnapshotPtr mSnapshot;
  const boost::shared_ptr<MatData> mData;
};
using KernelPtr = boost::shared_ptr<Kernel>;
using ConstKernelPtr = boost::shared_ptr<const Kernel>;
}
