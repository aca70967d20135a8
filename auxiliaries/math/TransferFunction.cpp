/*
 * Applies a function to single numbers or to all elements of a matrix. Most of the matrix versions
 * pass a small function object to transform(), which picks the element type, accepts float and
 * double and throws for others. They read the parameters once beforehand, so one matrix is
 * computed with the same numbers throughout. At the end the concrete classes are registered with
 * the factory, two of them under a deprecated name too.
 */
#include "auxiliaries/math/TransferFunction.h"

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/math/functions.h"
#include "auxiliaries/math/tools.h"
#include "auxiliaries/math/transformElements.h"
#include "auxiliaries/math/vectorFunctions.h"

#include <cmath>

namespace lirka::aux::math
{
namespace
{
template<class Function> cv::Mat transform(const cv::Mat& matrix, Function function)
{
  cv::Mat result;
  // Checked before the type, so an empty matrix of whatever type gives an empty result and no
  // exception.
  if (matrix.empty())
    return result;
  if (matrixTypeCheck<float>(matrix))
    transformElements<float>(matrix, result, function);
  else if (matrixTypeCheck<double>(matrix))
    transformElements<double>(matrix, result, function);
  else
    LIRKA_THROW(NotImplementedException, "This transfer function is not implemented for non-floating data types.");
  return result;
}

// The lowest beta is above 0.
DoubleParameter* makeSteepness(Configurable* owner, double value)
{
  return new DoubleParameter(owner, "beta", value, std::numeric_limits<double>::min());
}
}

cv::Mat TransferFunction::compute(const cv::Mat& matrix) const
{
  // The general way for classes without a matrix version of their own: it makes a virtual call for
  // each element, which also reads the parameters each time.
  return transform(matrix, [this](double x) { return compute(x); });
}

Sigmoid::Sigmoid(double threshold) : mThreshold(new DoubleParameter(this, "threshold", threshold))
{
  mThreshold->markAdvanced(true);
}

AbsSigmoid::AbsSigmoid(double threshold, double beta) : Sigmoid(threshold), mBeta(makeSteepness(this, beta)) {}
cv::Mat AbsSigmoid::compute(const cv::Mat& matrix) const { return sigmoidAbs(matrix, getBeta(), getThreshold()); }
double AbsSigmoid::compute(double x) const { return sigmoidAbs(x, getBeta(), getThreshold()); }

ExpSigmoid::ExpSigmoid(double threshold, double beta) : Sigmoid(threshold), mBeta(makeSteepness(this, beta)) {}

cv::Mat ExpSigmoid::compute(const cv::Mat& matrix) const
{
  // Logistic takes beta and threshold once, before the loop over the elements.
  return transform(matrix, Logistic(mBeta->getValue(), getThreshold()));
}

double ExpSigmoid::compute(double x) const { return sigmoidExp(x, mBeta->getValue(), getThreshold()); }

// Takes back the mark that Sigmoid's constructor has set, as the threshold is the only parameter
// here.
HeavisideSigmoid::HeavisideSigmoid(double threshold) : Sigmoid(threshold) { mThreshold->markAdvanced(false); }

cv::Mat HeavisideSigmoid::compute(const cv::Mat& matrix) const
{
  // The threshold itself still belongs to the lower side: for 0.5 an input of 0.5 gives 0 and 0.6
  // gives 1.
  return transform(matrix, [threshold = getThreshold()](double x) { return x <= threshold ? 0.0 : 1.0; });
}

double HeavisideSigmoid::compute(double x) const { return sigmoidHeaviside(x, getThreshold()); }

LinearTransferFunction::LinearTransferFunction()
  : mFactor(new DoubleParameter(this, "factor", 1)),
    mOffset(new DoubleParameter(this, "offset", 0))
{}

cv::Mat LinearTransferFunction::compute(const cv::Mat& matrix) const
{
  return transform(matrix, [factor = getFactor(), offset = getOffset()](double x) { return factor * x + offset; });
}

cv::Mat Logarithm::compute(const cv::Mat& matrix) const
{
  // With auto the lambda accepts whichever number type it is called with, instead of converting to
  // double first.
  return transform(matrix, [](auto x) { return naturalLogarithm(x); });
}

// Follows std::log at the edges: 0 gives minus infinity and a negative number NaN.
double Logarithm::compute(double x) const { return std::log(x); }

SemiLinearTransferFunction::SemiLinearTransferFunction(double threshold, double beta)
  : mThreshold(new DoubleParameter(this, "threshold", threshold)),
    mBeta(new DoubleParameter(this, "beta", beta))
{}

cv::Mat SemiLinearTransferFunction::compute(const cv::Mat& matrix) const
{
  const double threshold = getThreshold();
  const double beta = getBeta();
  // Empty matrices go this way too, since transform() returns early for them, and the OpenCV calls
  // below need not deal with them.
  if (matrix.empty() || matrixTypeCheck<float>(matrix) || matrixTypeCheck<double>(matrix))
    return transform(matrix, [=](double x) {
      // The threshold is both the bound for x and the offset of the line: with threshold 1 and
      // beta 2, an x of 0.5 gives 1 and an x of 3 gives 7.
      const double line = beta * x + threshold;
      return x < threshold ? threshold : line;
    });
  cv::Mat result;
  // The type -1 keeps that of the input, so integer results are rounded and saturated: in 8 bits,
  // 100 * 3 + 1 = 301 becomes 255.
  matrix.convertTo(result, -1, beta, threshold);
  // The mask comes from the input, as in the branch above; the result has already been scaled and
  // would select other elements.
  result.setTo(threshold, matrix < threshold);
  return result;
}

double SemiLinearTransferFunction::compute(double x) const { return sigmoidSemiLinear(x, getThreshold(), getBeta()); }

namespace
{
// Returns true in all cases, because the calls below are chained with && and a false would keep
// the remaining classes from being registered.
template<class Function> bool registerFunction(const std::string& deprecatedName = "")
{
  const auto factories = Singleton<FactoryManager<TransferFunctionPtr>>::getInstance();
  factories->registerType<boost::shared_ptr<Function>>();
  if (!deprecatedName.empty())
    factories->addDeprecatedName(factories->generateTypeName<boost::shared_ptr<Function>>(), deprecatedName);
  return true;
}

// Initialised with the program's static objects, which is what runs the registrations; nothing
// reads the value.
[[maybe_unused]] const bool registered =
  registerFunction<AbsSigmoid>() && registerFunction<ExpSigmoid>() && registerFunction<HeavisideSigmoid>()
  && registerFunction<LinearTransferFunction>("lirka.aux.math.LinearSigmoid") && registerFunction<Logarithm>()
  && registerFunction<SemiLinearTransferFunction>("lirka.aux.math.SemiLinearSigmoid");
}
}
