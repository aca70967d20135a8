#include "processing/sources/GaussInput.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/GroupXMLFileFormatV1.h"

namespace lirka::proc::sources
{
using aux::annotation::SizesRangeHint;

GaussInput::GaussInput()
  : mOutput(declareMatrixOutput("Gauss input")),
    mDimensionality(new aux::UIntParameter(this, "dimensionality", 2, 1, 4)),
    mSizes(new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000)),
    mAmplitude(new aux::DoubleParameter(this, "amplitude", 1, std::numeric_limits<double>::lowest(),
                                        std::numeric_limits<double>::max(), 0.5)),
    mCenters(new aux::DoubleVectorParameter(this, "centers", 2, 24, -10000, 10000)),
    mSigmas(new aux::DoubleVectorParameter(this, "sigma", 2, 3, 0.01, 1000, 0.5)),
    mCyclic(new aux::BoolParameter(this, "cyclic", false))
{
  mIsXMLExportable = true;
  mXMLExportNames = {"amplitude", "centers", "sigma"};
  updateSizesRange();
  connect(mDimensionality.get(), &aux::Parameter::valueChanged, this, &GaussInput::updateDimensionality);
  connect(mSizes.get(), &aux::Parameter::valueChanged, this, &GaussInput::updateSizesRange);
  triggerOnChangeOf({mDimensionality, mSizes, mAmplitude, mCenters, mSigmas, mCyclic});
  onTrigger(ArgumentsPtr(), TriggerPtr());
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
    return; // A stored configuration may hold too few entries until the dimensionality announces itself.
  }
  announceIfChanged("Gauss input");
}

void GaussInput::updateDimensionality()
{
  const unsigned int dimensionality = mDimensionality->getValue();
  mSigmas->resizeWithDefault(dimensionality);
  mCenters->resizeWithDefault(dimensionality);
  mSizes->resizeWithDefault(dimensionality);
  updateSizesRange();
}

void GaussInput::updateSizesRange()
{
  std::vector<aux::math::Limits<double>> ranges;
  for (const unsigned int size : mSizes->getValue())
    ranges.emplace_back(0, size - 1);
  const Locker locker(*this, 0);
  mOutput->setAnnotation(boost::make_shared<SizesRangeHint>(ranges));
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
  Step::readConfigurationXML(node);
  GroupXMLFileFormatV1::Ranges ranges;
  GroupXMLFileFormatV1::readDimensionsParameter(mDimensionality, mSizes, ranges, node, "Dimensions");
  const Locker locker(*this, 0);
  mOutput->setAnnotation(boost::make_shared<SizesRangeHint>(ranges));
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
