#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/steps/ElementwiseStep.h"

namespace lirka::proc::steps
{
/// Multiplies a matrix by a number that the user sets.
class StaticGain : public ElementwiseStep
{
public:
  StaticGain();

  double getGainFactor() const { return mGainFactor->getValue(); }
  void setGainFactor(double factor) { mGainFactor->setValue(factor); }

  void writeConfigurationXML(aux::ConfigurationNode& node) const override;

private:
  cv::Mat calculate(const cv::Mat& matrix) const override { return matrix * getGainFactor(); }

  const boost::intrusive_ptr<aux::DoubleParameter> mGainFactor;
};
}
