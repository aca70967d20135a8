#pragma once

#include "auxiliaries/VectorParameter.h"
#include "processing/Step.h"

namespace lirka::proc::sources
{
/// Puts a sampled Gauss function of one to four dimensions into an architecture.
class GaussInput : public Step
{
public:
  GaussInput();

  double getAmplitude() const { return mAmplitude->getValue(); }
  void setAmplitude(double amplitude) { mAmplitude->setValue(amplitude); }
  unsigned int getSize(unsigned int dimension) const { return mSizes->getValue()[dimension]; }
  void setSize(unsigned int dimension, unsigned int size) { mSizes->setValue(dimension, size); }
  void setCenter(unsigned int dimension, double center);
  void setDimensionality(unsigned int dimensionality) { mDimensionality->setValue(dimensionality); }

  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;

private:
  void compute(const Arguments&) override;
  void updateDimensionality();
  void updateSizesRange();

  aux::MatDataPtr mOutput;
  boost::intrusive_ptr<aux::UIntParameter> mDimensionality;
  boost::intrusive_ptr<aux::UIntVectorParameter> mSizes;
  boost::intrusive_ptr<aux::DoubleParameter> mAmplitude;
  boost::intrusive_ptr<aux::DoubleVectorParameter> mCenters;
  boost::intrusive_ptr<aux::DoubleVectorParameter> mSigmas;
  boost::intrusive_ptr<aux::BoolParameter> mCyclic;
};
}
