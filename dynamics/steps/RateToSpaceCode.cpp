#include "dynamics/steps/RateToSpaceCode.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/functions.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"

namespace lirka::dyn
{
using aux::DoubleVectorParameter;

namespace
{
/// The number of rates in a matrix, or 0 if it holds something else.
size_t countRates(const aux::ConstMatDataPtr& matrix)
{
  const bool isRateCode = matrix && matrix->getCvType() == CV_32F && matrix->getDimensionality() <= 1;
  const size_t count = isRateCode ? matrix->getData().total() : 0;
  return count <= 3 ? count : 0;
}
}

RateToSpaceCode::RateToSpaceCode()
  : mOutput(declareMatrixOutput("output")),
    mOutputSizes(new aux::UIntVectorParameter(this, "output sizes", 2, 50)),
    mAmplitude(new aux::DoubleParameter(this, "amplitude", 1)),
    mLowerLimits(new DoubleVectorParameter(this, "lower limits", 2, 0)),
    mUpperLimits(new DoubleVectorParameter(this, "upper limits", 2, 1)),
    mSigma(new DoubleVectorParameter(this, "sigma", 2, 3, 0.01, 1000)),
    mCyclic(new aux::BoolParameter(this, "cyclic", false))
{
  declareInput("input");
  updateSizes();
  onChangeOf({mOutputSizes, mLowerLimits, mUpperLimits, mSigma}, &RateToSpaceCode::updateSizes);
  triggerOnChangeOf({mAmplitude, mCyclic});
}

void RateToSpaceCode::compute(const proc::Arguments&)
{
  if (mOutput->getData().empty()) // as its sizes are while the user types them
    return;
  const cv::Mat& rates = getMatrixInput("input")->getData();
  std::vector<double> centers;
  for (size_t i = 0; i < rates.total(); ++i)
    centers.push_back(findCenter(aux::math::getMatrixEntry(rates, static_cast<int>(i)), i));
  mOutput->setData(aux::math::gaussMatrix(centers.size(), mOutputSizes->getValue(), mAmplitude->getValue(),
                                          mSigma->getValue(), centers, mCyclic->getValue()));
}

double RateToSpaceCode::findCenter(double rate, size_t dimension) const
{
  const double lower = mLowerLimits->getValue().at(dimension);
  const double position = (rate - lower) / (mUpperLimits->getValue().at(dimension) - lower);
  // A rate that lies nowhere, such as that of a field without a peak, gives no curve. One of NaNs would spoil every
  // field behind it for good.
  if (!std::isfinite(position))
    return std::numeric_limits<double>::infinity();
  return position * mOutputSizes->getValue().at(dimension);
}

proc::DataSlot::VALIDITY RateToSpaceCode::determineInputValidity(proc::ConstDataSlotPtr slot,
                                                                 aux::ConstDataPtr data) const
{
  if (countRates(proc::snapshotOf(data)) > 0)
    return proc::DataSlot::VALIDITY_VALID;
  slot->setValidityInfo("Expected one to three 32-bit floats.");
  return proc::DataSlot::VALIDITY_ERROR;
}

namespace
{
/// A single number comes also from steps that are not connected yet. It must not cost the user the settings of the
/// other dimensions, which nobody can change meanwhile.
template<class T> void fitTo(size_t rates, aux::VectorParameter<T>& parameter)
{
  if (rates > 1)
    parameter.resizeWithDefault(rates);
  parameter.setConstantFrom(rates);
}
}

void RateToSpaceCode::updateSizes()
{
  const size_t rates = countRates(proc::snapshotOf(getInput("input")));
  if (rates > 0) // else the input cannot be used
  {
    fitTo(rates, *mOutputSizes);
    for (const auto& parameter : {mSigma, mLowerLimits, mUpperLimits})
      fitTo(rates, *parameter);
  }
  std::vector<unsigned int> sizes = aux::lockedValue(mOutputSizes); // which users may be changing just now
  if (rates == 1 && !sizes.empty())
    sizes.resize(1);
  const cv::Mat zeros = proc::zerosOfShape(sizes.size(), sizes);
  changeData([&] {
    if (mOutput->getData().size != zeros.size)
      mOutput->setData(zeros);
  });
  if (getInput("input"))
    recompute();
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<RateToSpaceCode>(
  {"lirka.dynamics.RateToSpaceCode", "DFT", ":/steps/rate_to_space_code.svg",
   "Transforms rate code to space code. A Gaussian distribution is mapped to the metric represented by space code, "
   "centering at the value given by the rate code."});
}
}
