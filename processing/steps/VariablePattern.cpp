/*
 * Gives pattern steps their shared parameters and reads a position from the input's first column.
 * The sizes are fitted whenever the dimensionality changes.
 */
#include "processing/steps/VariablePattern.h"

#include "auxiliaries/math/tools.h"
#include "processing/matrices.h"

#include <algorithm>
#include <cmath>

namespace lirka::proc::steps
{
VariablePattern::VariablePattern(const char* input) : MatrixFunction({{input}}, "box", CLEARS_OUTPUT)
{
  declareSizing({mDimensionality, mSizes});
  onChangeOf({mDimensionality}, [this] { fitSizes(*mDimensionality, *mSizes); });
}

std::vector<double> VariablePattern::getPositions(const cv::Mat& input) const
{
  const unsigned int dimensionality = mDimensionality->getValue();
  // Three dimensions need at least three rows; surplus rows and columns are ignored. The cast
  // keeps the comparison signed, as cv::Mat counts -1 rows beyond two dimensions.
  if (input.dims > 2 || input.rows < static_cast<int>(dimensionality))
    LIRKA_THROW(aux::IndexOutOfRangeException, "The input must hold a column with an index for each of the "
                                                 + std::to_string(dimensionality) + " dimensions");
  std::vector<double> positions;
  for (unsigned int i = 0; i < dimensionality; ++i)
    positions.push_back(aux::math::getMatrixEntry(input, static_cast<int>(i), 0));
  return positions;
}

// One missing coordinate is enough, as it leaves the whole position undefined.
bool hasNaN(const std::vector<double>& positions)
{
  return std::any_of(positions.begin(), positions.end(), [](double position) { return std::isnan(position); });
}
}
