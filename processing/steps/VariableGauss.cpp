/*
 * Reads a centre for each dimension from the input and has a Gauss curve drawn there with the
 * sizes, sigmas and amplitude of the parameters. The centres are passed on as doubles, so
 * fractions are not cut off. If the user wants no peak without a position, a single NaN among them
 * sets the amplitude to 0.
 */
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/VariablePattern.h"

namespace lirka::proc::steps
{
/// Draws a Gauss curve whose centre is at the input's position.
class VariableGauss : public VariablePattern
{
public:
  VariableGauss() : VariablePattern("centers")
  {
    onChangeOf({mDimensionality}, [this] { mSigmas->resizeWithDefault(aux::lockedValue(mDimensionality)); });
    triggerOnChangeOf({mDimensionality, mSizes, mAmplitude, mSigmas, mHidesWithoutPosition});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    std::vector<double> centers = getPositions(inputs[0]);
    const bool isHidden = mHidesWithoutPosition->getValue() && hasNaN(centers);
    // An amplitude of 0 would not be enough, since 0 times NaN is NaN again. All centres are
    // therefore replaced by a number, and which one does not matter at that amplitude.
    if (isHidden)
      centers.assign(centers.size(), 0);
    return aux::math::gaussMatrix(mDimensionality->getValue(), mSizes->getValue(),
                                  isHidden ? 0 : mAmplitude->getValue(), mSigmas->getValue(), centers, false);
  }

  const boost::intrusive_ptr<aux::DoubleVectorParameter> mSigmas =
    new aux::DoubleVectorParameter(this, "sigma", 2, 3, 0.01, 1000, 0.5);
  const boost::intrusive_ptr<aux::BoolParameter> mHidesWithoutPosition =
    new aux::BoolParameter(this, "no peak if NaN", false);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<VariableGauss>({"lirka.processing.steps.VariableGauss", "Arrays", ":/steps/variable_gauss.svg",
                                 "Similar to the GaussInput step: Generates a tensor that contains a Gauss shape with "
                                 "center(!) defined via an input. "
                                 "TODO: make other parameters optionally adjustable via input."});
}
}
