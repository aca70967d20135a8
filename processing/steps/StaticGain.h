/*
 * Scales a single input by a factor kept in a parameter, which calculate() reads anew at each
 * call.
 */
#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Multiplies a matrix by a number that the user sets.
class StaticGain : public MatrixFunction
{
public:
  StaticGain();

  double getGainFactor() const { return mGainFactor->getValue(); }
  void setGainFactor(double factor) { mGainFactor->setValue(factor); }

  void writeConfigurationXML(aux::ConfigurationNode& node) const override;

private:
  // The product keeps the element type of the input: in a matrix of 8 bits, 200 times 2 saturates
  // at 255.
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0] * getGainFactor(); }

  const boost::intrusive_ptr<aux::DoubleParameter> mGainFactor =
    new aux::DoubleParameter(this, "gain factor", 1, -10000, 10000);
};
}
