/*
 * Declares a step with one input whose projection settings come from the base class. The setters
 * only change parameters, and the base class answers a changed value with reconfigure().
 */
#pragma once

#include "processing/steps/ProjectingStep.h"

namespace lirka::proc::steps
{
/// Converts a matrix into one with another number of dimensions.
class Projection : public ProjectingStep
{
public:
  class CompressionType : public aux::EnumType<CompressionType>
  {
  public:
    static std::string prefix() { return ""; }
    static void construct(aux::EnumBase& table);
  };

  Projection();

  // To be called before the sizes are set, because a new dimensionality resizes their list.
  void setOutputDimensionality(unsigned int dimensionality) { mOutputDimensionality->setValue(dimensionality); }
  void setOutputDimensionSize(unsigned int dimension, unsigned int size) { mOutputSizes->setValue(dimension, size); }

  void writeConfigurationXML(aux::ConfigurationNode& node) const override;

private:
  void compute(const Arguments&) override;
  void inputConnectionChanged(const std::string&) override;
  void reconfigure(bool triggerSubsequent) override;
  // The mapping alone is locked while the step runs.
  void onStart() override { mMapping->setConstant(true); }
  void onStop() override { mMapping->setConstant(false); }
};
}
