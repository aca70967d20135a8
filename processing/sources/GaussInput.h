/*
 * Declares a step that samples a Gauss function, with plain accessors for code that sets it up
 * without the editor. The setters only write parameters; the handlers registered in the
 * constructor then resize, annotate and trigger. Sizes, centers and sigmas hold one entry for each
 * dimension.
 */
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
  // The dimension counts from 0 and has to be below the dimensionality.
  unsigned int getSize(unsigned int dimension) const { return mSizes->getValue()[dimension]; }
  void setSize(unsigned int dimension, unsigned int size) { mSizes->setValue(dimension, size); }
  // Asserts that the dimension exists, so a third center needs a dimensionality of 3 first.
  void setCenter(unsigned int dimension, double center);
  void setDimensionality(unsigned int dimensionality) { mDimensionality->setValue(dimensionality); }

  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;

private:
  void compute(const Arguments&) override;
  void updateDimensionality();
  void updateSizesRange();

  const aux::MatDataPtr mOutput = declareMatrixOutput("Gauss input");
  // Starts at 2, as do the lengths of the vectors below, so they fit without a resize.
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality =
    new aux::UIntParameter(this, "dimensionality", 2, 1, 4);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude = new aux::DoubleParameter(
    this, "amplitude", 1, std::numeric_limits<double>::lowest(), std::numeric_limits<double>::max(), 0.5);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mCenters =
    new aux::DoubleVectorParameter(this, "centers", 2, 24, -10000, 10000);
  // The lower bound keeps sigma above zero, since a Gauss function divides by it.
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mSigmas =
    new aux::DoubleVectorParameter(this, "sigma", 2, 3, 0.01, 1000, 0.5);
  const boost::intrusive_ptr<aux::BoolParameter> mCyclic = new aux::BoolParameter(this, "cyclic", false);
};
}
