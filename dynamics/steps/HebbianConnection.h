#pragma once

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/ObjectParameterTemplate.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/Limits.h"
#include "dynamics/Dynamics.h"

#include <memory>
#include <tuple>

namespace lirka::aux::math
{
class TransferFunction;
}

namespace lirka::dyn::steps
{
/// Learns the weights between a source and a target, each a node or a field, while a reward allows it, and shows the
/// source through these weights. The weights are stored with the architecture. They start anew when a parameter changes
/// that they depend on.
class HebbianConnection : public Dynamics
{
public:
  class LearningRule : public aux::EnumType<LearningRule>
  {
  public:
    static constexpr unsigned int OJA = 0;
    static constexpr unsigned int BCM = 1;

    static std::string prefix() { return "LearningRule::"; }
    static void construct(aux::EnumBase& table);
  };

  HebbianConnection();

  /// Forgets what was learned. Call it on any thread that holds no lock of the step.
  void resetWeights();

  using Dynamics::isXMLExportable;
  bool isXMLExportable(std::string& reason) override;
  using Dynamics::writeConfigurationXML;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;

private:
  using Sizes = std::vector<unsigned int>; // one entry for each dimension
  using Ranges = std::vector<aux::math::Limits<double>>;
  using TransferParameter = boost::intrusive_ptr<aux::ObjectParameterTemplate<aux::math::TransferFunction>>;

  /// What the present weights were made for. The parameters may have changed since; they are followed a little later.
  struct Setting
  {
    /// Null when the rule can learn between such a source and such a target.
    const char* findProblem() const;
    Sizes weightSizes() const;
    bool hasSizesOf(const Setting& other) const
    {
      return std::tie(rule, source, target) == std::tie(other.rule, other.source, other.target);
    }

    unsigned int rule = LearningRule::OJA;
    Sizes source;
    Sizes target;
    std::vector<double> manual; // what users choose for the weights themselves; else empty
  };

  // Following the parameters
  void declareSlots();
  void followParameters();
  void updateLearningRule();
  void updateSizes();
  void updateSizesRanges(const Ranges& source, const Ranges& target);
  void updateConstantParameters();
  void followSetting();
  void toggleFixedTheta();
  void followFixedTheta();
  void applyFixedTheta();
  Setting readSetting() const;

  // What the matrices start with. The step is locked as for a computation in these and all that follow.
  static cv::Mat zeros(const Sizes& sizes);
  cv::Mat initializeWeights(const Setting& setting) const;
  cv::Mat initializeTheta(const Sizes& sizes) const;
  void reset() override;

  // The step
  void eulerStep(const unit::Time& time) override;
  bool isLearning(double milliseconds, const cv::Mat& source, const cv::Mat& target, const cv::Mat& reward);
  /// What to add to the weights; empty for nothing. Moves the thresholds of the BCM rule too.
  cv::Mat computeWeightChange(const unit::Time& time, const cv::Mat& source, const cv::Mat& target,
                              const cv::Mat& reward);
  cv::Mat changeByOja(double seconds, const cv::Mat& source, const cv::Mat& target, float reward) const;
  cv::Mat changeByBcm(double seconds, const cv::Mat& source, const cv::Mat& target) const;
  void updateTheta(double seconds, const cv::Mat& target);
  cv::Mat computeOutput(const cv::Mat& source) const;
  cv::Mat projectFeatures(const cv::Mat& source) const;
  cv::Mat zeroOutput() const;
  void updateWeightedInput();
  /// For the BCM rule: runs the work on all cores for each place that the source and the target share.
  void forEachPlace(const boost::function<void(size_t)>& work) const;

  // Inputs
  /// The matrix at an input, a vector as a column; empty when there is none of these sizes.
  cv::Mat inputOf(const std::string& name, const Sizes& sizes) const;
  proc::DataSlot::VALIDITY determineInputValidity(proc::ConstDataSlotPtr slot, aux::ConstDataPtr data) const override;
  void inputConnectionChanged(const std::string& name) override;

  const aux::MatDataPtr mConnectionWeights;
  const aux::MatDataPtr mTheta;
  const aux::MatDataPtr mWeightOutput;
  const aux::MatDataPtr mWeightedInput;
  const aux::MatDataPtr mWeightedInputSum;
  /// Replaced together with the weights, and by std::atomic_store(), since inputs are judged on any thread.
  std::shared_ptr<const Setting> mSetting;
  bool mLearningWindowOpen = false;
  double mRewardTime = 0; // in milliseconds

  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::EnumParameter> mLearningRule;
  const boost::intrusive_ptr<aux::DoubleParameter> mTimeScale;
  const boost::intrusive_ptr<aux::DoubleParameter> mTimeScaleDecay;
  const boost::intrusive_ptr<aux::UIntParameter> mSourceDimension;
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSourceSizes;
  const boost::intrusive_ptr<aux::UIntParameter> mTargetDimension;
  const boost::intrusive_ptr<aux::UIntVectorParameter> mTargetSizes;
  const boost::intrusive_ptr<aux::DoubleParameter> mLearningRate;
  const TransferParameter mSourceSigmoid;
  const TransferParameter mRewardSigmoid;
  const TransferParameter mTargetSigmoid;
  const boost::intrusive_ptr<aux::BoolParameter> mUseFixedRewardDuration;
  const boost::intrusive_ptr<aux::DoubleParameter> mRewardDuration;
  const boost::intrusive_ptr<aux::BoolParameter> mUseManualWeights;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mWeightCenters;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mWeightSigmas;
  const boost::intrusive_ptr<aux::DoubleParameter> mWeightAmplitude;
  const boost::intrusive_ptr<aux::DoubleParameter> mWeightInitBase;
  const boost::intrusive_ptr<aux::DoubleParameter> mWeightInitNoise;

  const aux::ConfigurablePtr mBcmParameters;
  const boost::intrusive_ptr<aux::DoubleParameter> mTauWeights;
  const boost::intrusive_ptr<aux::DoubleParameter> mTauTheta;
  const boost::intrusive_ptr<aux::DoubleParameter> mMinThetaValue;
  const boost::intrusive_ptr<aux::BoolParameter> mUseFixedTheta;
  const boost::intrusive_ptr<aux::DoubleParameter> mFixedTheta;
  double mAppliedTheta = mFixedTheta->getValue();
};
}
