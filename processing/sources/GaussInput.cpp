/*
 * Samples a Gauss function into a matrix whenever one of its parameters changes. The
 * dimensionality leads: its handler brings sigmas, centers and sizes to the same number of
 * entries, which the computation relies on. The output also carries the range of each dimension as
 * an annotation, which follows the sizes and is stored along with them in the configuration.
 */
#include "processing/sources/GaussInput.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/matrices.h"

namespace lirka::proc::sources
{
using aux::annotation::SizesRangeHint;

GaussInput::GaussInput()
{
  mIsXMLExportable = true;
  // Dimensionality and sizes are left out here, since writeConfigurationXML() stores them itself
  // under "Dimensions".
  mXMLExportNames = {"amplitude", "centers", "sigma"};
  declareSizing({mDimensionality, mSizes});
  // Sets the first annotation, which writeConfigurationXML() reads without checking that there is
  // one.
  updateSizesRange();
  onChangeOf({mDimensionality}, &GaussInput::updateDimensionality);
  onChangeOf({mSizes}, &GaussInput::updateSizesRange);
  triggerOnChangeOf({mDimensionality, mSizes, mAmplitude, mCenters, mSigmas, mCyclic});
  recompute();
}

void GaussInput::compute(const Arguments&)
{
  try
  {
    mOutput->setData(aux::math::gaussMatrix(mDimensionality->getValue(), mSizes->getValue(), mAmplitude->getValue(),
                                            mSigmas->getValue(), mCenters->getValue(), mCyclic->getValue()));
  }
  catch (const std::out_of_range&)
  {
    // The output keeps its former matrix.
    return; // A stored configuration may hold too few entries until the dimensionality announces itself.
  }
}

void GaussInput::updateDimensionality()
{
  const unsigned int dimensionality = mDimensionality->getValue();
  // Going from 2 to 3 dimensions gives each vector a third entry, and the ranges below are then
  // made from the new sizes.
  mSigmas->resizeWithDefault(dimensionality);
  mCenters->resizeWithDefault(dimensionality);
  mSizes->resizeWithDefault(dimensionality);
  updateSizesRange();
}

void GaussInput::updateSizesRange()
{
  changeData([this] { mOutput->setAnnotation(boost::make_shared<SizesRangeHint>(rangesOf(mSizes->getValue()))); });
}

void GaussInput::setCenter(unsigned int dimension, double center)
{
  LIRKA_ASSERT(dimension < this->mCenters->size());
  mCenters->setValue(dimension, center);
}

void GaussInput::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Step::writeConfigurationXML(node);
  GroupXMLFileFormatV1::writeDimensionsParameter(
    mDimensionality, mSizes, mOutput->getAnnotation<SizesRangeHint>()->getRange(), node, "Dimensions");
}

void GaussInput::readConfigurationXML(const aux::ConfigurationNode& node)
{
  aux::FirstFailure failure;
  failure.attempt([&] { Step::readConfigurationXML(node); });
  // An attempt of its own, so that the dimensions are read even if the step's other settings fail.
  failure.attempt([&] {
    GroupXMLFileFormatV1::Ranges ranges;
    GroupXMLFileFormatV1::readDimensionsParameter(mDimensionality, mSizes, ranges, node, "Dimensions");
    // The stored ranges take the place of those derived from the sizes, until the sizes or the
    // dimensionality change again.
    changeData([&] { mOutput->setAnnotation(boost::make_shared<SizesRangeHint>(ranges)); });
  });
  failure.rethrow();
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<GaussInput>({"lirka.processing.sources.GaussInput",
                              "Sources",
                              ":/steps/gauss_input.svg",
                              "Generates a tensor that contains a sampled Gauss function of your specification. Note: "
                              "If you require that the parameters be set via inputs, please consider the VariableGauss "
                              "step.",
                              {"lirka.processing.source.GaussInput"}});
}
}
