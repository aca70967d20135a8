/*
 * Weighs a two-dimensional plan with a line of weights for each dimension and sums it up, so that
 * a peak further from the centre gives a larger velocity and its side gives the sign. calculate()
 * uses weights that createWeights() has prepared, on a reset or after a change of the parameters
 * behind them. A new dimensionality refits the lists of sizes and highest weights first, then the
 * result, then the weights. check() compares a plan with the sizes, as the scalar products in
 * calculate() need equal lengths.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/MatrixFunction.h"

#include <random>

namespace lirka::proc::steps
{
/// Turns a plan with a peak into the velocity that leads from its centre to the peak.
class WeightedSum : public MatrixFunction
{
public:
  class FunctionType : public aux::EnumType<FunctionType>
  {
  public:
    static constexpr unsigned int LINEAR = 0, NOISY = 1;

    static std::string prefix() { return "lirka::proc::steps::WeightedSum::FunctionType::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(LINEAR, "LINEAR"));
      table.def(aux::Enum(NOISY, "NOISY"));
    }
  };

  // The check reads mSizes, which does not exist yet while the base class is constructed. The base
  // may store the lambda there but must not call it.
  WeightedSum()
    : MatrixFunction({{"uPlan", [this](auto, auto plan, auto& info) { return check(plan, info); }}}, "velocity")
  {
    declareBuffer("weightsX", mWeights[0]);
    declareBuffer("weightsY", mWeights[1]);
    onChangeOf({mDimensionality}, &WeightedSum::updateDimensionality);
    onChangeOf({mSizes, mHighestWeights, mNoiseShare, mNoiseLower, mNoiseUpper}, &WeightedSum::updateWeights);
    onChangeOf({mFunctionType}, &WeightedSum::updateFunctionType);
    triggerOnChangeOf({mDimensionality, mSizes, mHighestWeights, mFunctionType, mNoiseShare, mNoiseLower, mNoiseUpper});
    // No event has come yet, so the first result and the first weights are made by a direct call.
    updateDimensionality();
  }

private:
  DataSlot::VALIDITY check(const aux::ConstDataPtr& data, std::string& info) const;
  cv::Mat calculate(const Matrices& inputs) override;
  // A reset draws the noise anew; linear weights come out the same.
  void reset() override { createWeights(); }

  void updateDimensionality();
  void updateFunctionType();
  void updateWeights();
  void createWeights();
  cv::Mat createWeights(size_t dimension);
  float drawNoise();

  const aux::MatDataPtr mTangentialVelocity = declareMatrixOutput("tangential velocity", cv::Mat::zeros(1, 1, CV_32F));
  const aux::MatDataPtr mWeights[2] = {boost::make_shared<aux::MatData>(), boost::make_shared<aux::MatData>()};
  std::mt19937 mGenerator{std::random_device()()};

  using Number = boost::intrusive_ptr<aux::DoubleParameter>;
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality =
    new aux::UIntParameter(this, "dimensionality", 2, 1, 2);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes = new aux::UIntVectorParameter(this, "sizes", 2, 99);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mHighestWeights =
    new aux::DoubleVectorParameter(this, "maxWeightValues", 2, 1);
  const boost::intrusive_ptr<aux::EnumParameter> mFunctionType =
    new aux::EnumParameter(this, "function type", FunctionType::typePtr(), FunctionType::LINEAR);
  const Number mNoiseShare = new aux::DoubleParameter(this, "noise_percentage", 0, 0, 1);
  const Number mNoiseLower = new aux::DoubleParameter(this, "noise lower bound", 1);
  const Number mNoiseUpper = new aux::DoubleParameter(this, "noise upper bound", 1);
};

DataSlot::VALIDITY WeightedSum::check(const aux::ConstDataPtr& data, std::string& info) const
{
  const aux::ConstMatDataPtr plan = snapshotOf(data);
  // One copy serves both dimensions, so that a change in between cannot mix two states.
  const std::vector<unsigned int> sizes = aux::lockedValue(mSizes);
  // With one dimension the list has one entry: the rows must match it, while any odd number of
  // columns will do.
  const auto fits = [&](size_t dimension) {
    const auto size = static_cast<unsigned int>(plan->getData().size[static_cast<int>(dimension)]);
    return size % 2 == 1 && (dimension >= sizes.size() || size == sizes[dimension]);
  };
  // The order matters: fits() reads the plan, so it may run only once the plan is known to exist
  // and to have two dimensions.
  if (plan && plan->getData().dims == 2 && fits(0) && fits(1))
    return DataSlot::VALIDITY_VALID;
  info = "Expected a matrix with the odd numbers of rows and columns that the parameter \"sizes\" tells.";
  return DataSlot::VALIDITY_ERROR;
}

cv::Mat WeightedSum::calculate(const Matrices& inputs)
{
  const cv::Mat plan = asFloats(inputs[0]);
  cv::Mat velocity = cv::Mat::zeros(static_cast<int>(mDimensionality->getValue()), 1, CV_32F);
  for (int i = 0; i < velocity.rows; ++i)
  {
    cv::Mat sums; // of each row for the first component, of each column for the second
    // Dimension 1 - i is summed away. For i = 0 that leaves a column, for i = 1 a row, hence
    // asColumn() below.
    cv::reduce(plan, sums, 1 - i, cv::REDUCE_SUM);
    // Nothing is divided by the plan's total, so a stronger peak drives faster. A single 1 in row
    // 75 of 99 gives (75 - 50) / 50 = 0.5 with linear weights and a highest weight of 1.
    velocity.at<float>(i) = static_cast<float>(asColumn(sums).dot(mWeights[i]->getData()));
  }
  // The length of the vector: components 3 and 4 give 5, a single component its absolute value.
  mTangentialVelocity->setData(cv::Mat(1, 1, CV_32F, cv::Scalar(cv::norm(velocity))));
  return velocity;
}

void WeightedSum::updateDimensionality()
{
  // The lists come before the weights, since createWeights() makes no more lines than the shorter
  // list has entries.
  fitSizes(*mDimensionality, *mSizes);
  const unsigned int dimensionality = aux::lockedValue(mDimensionality);
  mHighestWeights->resizeWithDefault(dimensionality);
  changeData([&] { setResult(cv::Mat::zeros(static_cast<int>(dimensionality), 1, CV_32F)); });
  updateWeights();
}

void WeightedSum::updateFunctionType()
{
  for (const Number& parameter : {mNoiseShare, mNoiseLower, mNoiseUpper})
    parameter->setConstant(aux::lockedValue(mFunctionType) == FunctionType::LINEAR);
  updateWeights();
}

void WeightedSum::updateWeights()
{
  changeData([this] { createWeights(); });
  // check() goes by mSizes, which may just have changed, so the verdict on the present plan has to
  // be found again.
  redetermineInputValidity("uPlan");
}

// The least of the three numbers keeps the index within both lists, as at() throws beyond their
// ends. A dimension out of use still gets a matrix, a single 0.
void WeightedSum::createWeights()
{
  // Another thread may have changed the dimensionality, and the lists do not follow it until the next event.
  const size_t dimensionality =
    std::min<size_t>({mDimensionality->getValue(), mSizes->size(), mHighestWeights->size()});
  for (size_t i = 0; i < 2; ++i)
    mWeights[i]->setData(i < dimensionality ? createWeights(i) : cv::Mat::zeros(1, 1, CV_32F));
}

/// A line through 0 just behind the middle. Noisy weights leave it there where the noise has its share of the border.
cv::Mat WeightedSum::createWeights(size_t dimension)
{
  const unsigned int size = mSizes->getValue().at(dimension);
  const auto highest = static_cast<float>(mHighestWeights->getValue().at(dimension));
  const bool isNoisy = mFunctionType->getValue() == FunctionType::NOISY;
  // For size 99 and a share of 0.5 the line ends at a distance of 25.25, so the indices 0 to 24
  // and 76 to 98 get noise. A share of 0 gives 50.5, which no distance exceeds; a share of 1
  // leaves just the zero itself.
  const double lineEnd = (1 - mNoiseShare->getValue()) * (size * 0.5 + 1);
  // An integer division: size 99 gives 49 + 1 = 50. The weights then run from -1 at index 0 over
  // -0.02 at the middle, 49, to 0.96 at 98, each times the highest weight.
  const auto zero = static_cast<float>(size / 2 + 1);
  cv::Mat weights = zerosOfShape(1, {size});
  for (int i = 0; i < weights.rows; ++i)
  {
    const float distance = static_cast<float>(i) - zero;
    // Noise takes the sign of its side, but is not scaled by the highest weight: its bounds are
    // the final values.
    if (isNoisy && std::abs(distance) > lineEnd)
      weights.at<float>(i) = std::copysign(1.f, distance) * drawNoise();
    else
      weights.at<float>(i) = distance / zero * highest;
  }
  return weights;
}

float WeightedSum::drawNoise()
{
  // Both ends can be drawn, so the share runs from 0 to 1 inclusive and can reach either bound.
  // Equal bounds give a constant.
  const double share = std::uniform_int_distribution<int>(0, 32767)(mGenerator) / 32767.0;
  return static_cast<float>((1 - share) * mNoiseLower->getValue() + share * mNoiseUpper->getValue());
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<WeightedSum>(
  {"lirka.processing.WeightedSum", "Algebra", ":/steps/weighted_sum.svg",
   "A looped step that multiplies each input value with a given weight and sums them up across each input dimension. "
   "The given weight function encodes the distance from the center of the input matrix. This step is used to calculate "
   "a velocity signal dependent on the distance between a peak position and the center of the input matrix."});
}
}
