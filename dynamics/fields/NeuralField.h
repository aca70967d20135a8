#pragma once

#include "auxiliaries/Lockable.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/Limits.h"
#include "dynamics/Dynamics.h"

#include <atomic>

namespace lirka::aux
{
namespace conv
{
class Convolution;
}
namespace kernel
{
class Gauss;
class Kernel;
}
namespace math
{
class TransferFunction;
}
}

namespace lirka::dyn
{
/// A dynamic neural field of up to four dimensions. Its activation strives towards the resting level and is driven by
/// its inputs, by lateral interaction through kernels, by global inhibition and by noise.
///
/// The activation is a buffer or an output. A computation holds the other buffers all the time, and locks the
/// activation and the output only while it writes them: whoever changes the field's data from outside takes a
/// DataLocker, which waits for the buffers first.
class NeuralField : public Dynamics
{
public:
  NeuralField();
  ~NeuralField() override;

  unsigned int getDimensionality() const { return aux::lockedValue(mDimensionality); }
  double getRestingLevel() const { return aux::lockedValue(mRestingLevel); }
  /// The time scale in milliseconds.
  double getTau() const { return aux::lockedValue(mTimeScale); }
  bool activationIsOutput() const { return aux::lockedValue(mActivationAsOutput); }
  /// As outPutValueChanged() has told last.
  bool isActive() const { return mIsToldToBeActive; }
  aux::ConstMatDataPtr getFieldActivation() const { return mActivation; }
  aux::ConstMatDataPtr getFieldOutput() const { return mSigmoidalActivation; }
  aux::ConstMatDataPtr getInputSum() const { return mInputSum; }

  /// The activation starts anew at the resting level when the shape changes.
  void setDimensionality(unsigned int dimensionality) { mDimensionality->setValue(dimensionality); }
  void setSize(unsigned int dimension, unsigned int size);
  void setRestingLevel(double level) const { mRestingLevel->setValue(level, true); }
  void setActivationIsOutput(bool isOutput) { mActivationAsOutput->setValue(isOutput); }
  void setDiscreteMetric(bool isDiscrete) { mDiscreteMetric->setValue(isDiscrete); }

  void readConfiguration(const aux::ConfigurationNode& node) override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;
  using Dynamics::writeConfigurationXML;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  using Dynamics::isXMLExportable;
  bool isXMLExportable(std::string& reason) override;

private:
  using Kernels = aux::ObjectListParameterTemplate<aux::kernel::Kernel>;

  struct DataLocker
  {
    explicit DataLocker(const NeuralField& field);

    const Locker buffers;
    const aux::LockSetLocker outputs;
  };

  /// The locks of the activation and the output. Steps that read both wait for them by address, and so must the field.
  std::set<aux::LockEntry> outputLocks() const;

  // The step
  void onTrigger(proc::ArgumentsPtr arguments, proc::TriggerPtr trigger) override;
  void eulerStep(const unit::Time& time) override;
  cv::Mat computeOutput(double seconds);
  void updateOutputState();
  /// Call it where listeners can read the field.
  void tellOutputState();
  bool updateInputSum();
  void updateNoise();
  void integrate(const unit::Time& time);
  void reset() override;
  void onStart() override { setShapeConstant(true); }
  void onStop() override { setShapeConstant(false); }
  void setShapeConstant(bool isConstant);
  proc::DataSlot::VALIDITY determineInputValidity(proc::ConstDataSlotPtr slot, aux::ConstDataPtr data) const override;
  bool isMatrixCompatibleInput(const cv::Mat& matrix) const;

  // Following the parameters
  void declareSlots();
  void declareKernels();
  void followParameters();
  void dimensionalityChanged();
  void activationAsOutputChanged();
  void discreteMetricChanged();
  void timescaleChanged();
  void updateMatrices();
  void startAtRest(const cv::Mat& zeros);
  void updateSizesRange(const std::vector<aux::math::Limits<double>>& ranges);
  void transferKernelsToConvolution();
  void updateEducationalKernel();
  void readLegacyKernels(const aux::ConfigurationNode& node);

  // They stay the same objects while their matrices change.
  const aux::MatDataPtr mActivation;
  const aux::MatDataPtr mSigmoidalActivation;
  const aux::MatDataPtr mLateralInteraction;
  const aux::MatDataPtr mInputSum;
  const aux::MatDataPtr mNoise;
  const aux::MatDataPtr mLocationOfMaximum;
  const aux::MatDataPtr mCurrentDeltaTime;
  const aux::MatDataPtr mLateralKernel;
  const aux::MatDataPtr mNoiseKernel;
  const aux::MatDataPtr mFullLateralKernel;
  cv::Mat mCorrelatedNoise;
  proc::ExternalDataPtr mInput;
  std::atomic<bool> mIsActive{false};
  std::atomic<bool> mIsToldToBeActive{false}; // through outPutValueChanged()

  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::BoolParameter> mActivationAsOutput;
  const boost::intrusive_ptr<aux::BoolParameter> mDiscreteMetric;
  const boost::intrusive_ptr<aux::BoolParameter> mUpdateIcon;
  const boost::intrusive_ptr<aux::DoubleParameter> mIconThreshold;
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality;
  const boost::intrusive_ptr<aux::UIntVectorParameter> _mSizes;
  const boost::intrusive_ptr<aux::DoubleParameter> mTimeScale;
  const boost::intrusive_ptr<aux::DoubleParameter> mRestingLevel;
  const boost::intrusive_ptr<aux::DoubleParameter> mInputNoiseGain;
  const boost::intrusive_ptr<aux::BoolParameter> mMultiplicativeInputNoise;
  const boost::intrusive_ptr<aux::BoolParameter> mMultiplicativeActivationNoise;
  const boost::intrusive_ptr<aux::ObjectParameterTemplate<aux::math::TransferFunction>> mSigmoid;
  const boost::intrusive_ptr<aux::DoubleParameter> mGlobalInhibition;
  boost::intrusive_ptr<Kernels> mLateralKernels;

  const boost::shared_ptr<aux::conv::Convolution> mLateralConvolution;
  const boost::shared_ptr<aux::conv::Convolution> mNoiseConvolution;
  boost::shared_ptr<aux::kernel::Gauss> mNoiseCorrelation;
  boost::signals2::scoped_connection mKernelAddedConnection;
  boost::signals2::scoped_connection mKernelRemovedConnection;
};
}
