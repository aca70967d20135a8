/*
 * Reads out a three-dimensional space code by winner takes all: for each row and column, compute()
 * finds the bin with the highest activation and looks up its value in a column of weights. That
 * column is rebuilt each time from the limits and the number of bins, and is also published as a
 * buffer.
 */
#include "dynamics/steps/SpaceCodeToRateMatrix.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/typecheck/typecheck.h"

#include <algorithm>

namespace lirka::dyn
{
SpaceCodeToRateMatrix::SpaceCodeToRateMatrix()
  : mOutput(declareMatrixOutput("output")),
    mWeights(new aux::MatData),
    mLimits(this)
{
  declareBuffer("weights", mWeights);
  // The third dimension needs at least two bins, one for each limit.
  declareInput("input")->setCheck(
    proc::typecheck::floats().addAcceptedDimensionality(3).addAcceptedMinimumSizes({{}, {}, 2}));
}

void SpaceCodeToRateMatrix::compute(const proc::Arguments&)
{
  const cv::Mat& spaceCode = getMatrixInput("input")->getData();
  const int bins = spaceCode.size[2];
  const cv::Mat weights = aux::math::evenlySpacedColumn(CV_32F, bins, mLimits.lower(), mLimits.upper());
  cv::Mat rates(spaceCode.size[0], spaceCode.size[1], CV_32F);
  for (int row = 0; row < rates.rows; ++row)
    for (int column = 0; column < rates.cols; ++column)
    {
      const auto* activation = spaceCode.ptr<float>(row, column);
      // The bins of one place lie next to each other in memory, as they form the last dimension.
      // Of equal maxima the first wins: with 5 bins from 0 to 1, the activations 0.1, 0.7, 0.2,
      // 0.7, 0 give index 1 and the rate 0.25. A place without any activity therefore yields the
      // lower limit.
      const auto* highest = std::max_element(activation, activation + bins);
      rates.at<float>(row, column) = weights.at<float>(static_cast<int>(highest - activation));
    }
  mWeights->setData(weights);
  mOutput->setData(rates);
}

void SpaceCodeToRateMatrix::inputConnectionChanged(const std::string&)
{
  if (getInput("input"))
    recompute();
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<SpaceCodeToRateMatrix>(
  {"lirka.dynamics.SpaceCodeToRateMatrix", "DFT", ":/steps/space_code_to_rate_matrix.svg",
   "Transforms a (3D) matrix of space code to (2D) rate code. This step assumes that the input contains space code "
   "values in a meaningful interval described by the parameters lower and upper boundary. For each column through   "
   "the third dimension, this step assigns the related rate code value for the space code representation maximum."});
}
}
