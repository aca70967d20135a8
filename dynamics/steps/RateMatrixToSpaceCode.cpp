/*
 * Turns each entry of the bin map into a run of bins in which at most one is set. compute() walks
 * through the input as a flat array, lets findBin() choose the bin, and writes to the matching run
 * of the output, whose last dimension is the bins. The optional second input only replaces the 1
 * that is written, so the step runs without it.
 */
#include "dynamics/steps/RateMatrixToSpaceCode.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::dyn
{
namespace
{
const char* const BIN_MAP = "bin map";
const char* const VALUES = "values";
const char* const OUTPUT = "output";

// compute() indexes the entries through a single pointer, which would run into the padding between
// rows if the matrix were a view into a larger one.
cv::Mat asContinuous(const cv::Mat& matrix) { return matrix.isContinuous() ? matrix : matrix.clone(); }
}

RateMatrixToSpaceCode::RateMatrixToSpaceCode()
  : mOutput(declareMatrixOutput(OUTPUT)),
    mNumberOfBins(new aux::UIntParameter(this, "number of bins", 10, 1)),
    mLimits(this)
{
  const proc::ExternalDataPtr binMap = declareInput(BIN_MAP);
  const proc::ExternalDataPtr values = declareInput(VALUES, false);
  for (const proc::ExternalDataPtr& input : {binMap, values})
  {
    input->setCheck(proc::typecheck::floats().addAcceptedDimensionalityRange(1, 2));
    input->addCheck(proc::typecheck::SameSize({binMap, values}));
  }
  binMap->addCheck(proc::typecheck::warnOfRows("Only the first entry of a row is used."));
  declareSizing({mNumberOfBins});
  triggerOnChangeOf({mNumberOfBins});
}

void RateMatrixToSpaceCode::compute(const proc::Arguments&)
{
  const cv::Mat rates = asContinuous(getMatrixInput(BIN_MAP)->getData());
  const aux::ConstMatDataPtr valueInput = getMatrixInput(VALUES);
  const cv::Mat values = valueInput ? asContinuous(valueInput->getData()) : cv::Mat();
  // Without the second input, values is empty and its total of 0 differs from that of the rates,
  // so ones are written. The type is compared because the entries are read as floats.
  const bool hasValues = values.total() == rates.total() && values.type() == rates.type();
  const unsigned int bins = mNumberOfBins->getValue();
  std::vector<unsigned int> sizes{static_cast<unsigned int>(rates.rows), bins};
  if (aux::math::getDimensionalityOf(rates) == 2)
    sizes.insert(sizes.begin() + 1, rates.cols);
  // The bins vary fastest: a 2x3 map with 10 bins gives 2x3x10 entries in 6 places, and bin 4 of
  // the entry in row 1, column 0 (place 3) is at 3 * 10 + 4 = 34.
  cv::Mat spaceCode = proc::zerosOfShape(sizes.size(), sizes);
  const size_t places = spaceCode.total() / bins;
  for (size_t place = 0; place < places; ++place)
    if (const int bin = findBin(rates.ptr<float>()[place], bins); bin >= 0)
      spaceCode.ptr<float>()[place * bins + bin] = hasValues ? values.ptr<float>()[place] : 1;
  mOutput->setData(spaceCode);
}

int RateMatrixToSpaceCode::findBin(double rate, unsigned int bins) const
{
  // Positions are rounded to the nearest of the evenly spaced bins, the outer two of which lie on
  // the limits. With 10 bins from 0 to 1, a rate of 0.25 gives 9 * 0.25 + 0.5 = 2.75, hence bin 2,
  // and a rate of 1 gives bin 9. NaN fails both comparisons and yields -1.
  const double position = (rate - mLimits.lower()) / (mLimits.upper() - mLimits.lower());
  return position >= 0 && position <= 1 ? static_cast<int>((bins - 1) * position + 0.5) : -1;
}

void RateMatrixToSpaceCode::inputConnectionChanged(const std::string& name)
{
  // The SameSize check compares both inputs, so a change to one can make the other valid or
  // invalid.
  redetermineInputValidity(name == BIN_MAP ? VALUES : BIN_MAP);
  if (getInput(BIN_MAP))
    recompute();
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<RateMatrixToSpaceCode>(
  {"lirka.dynamics.RateMatrixToSpaceCode", "DFT", ":/steps/rate_matrix_to_space_code.svg",
   "Splits a second-order tensor (a matrix) into a third-order tensor by binning the values.\n"
   "Which bin is assigned, depends on the parameters 'number of bins', 'lower limit' and 'upper limit'.\n"
   "This step fills the resulting third-order tensor with ONEs in the appropriate slice at the position where the "
   "original value was. If other values are desired, these can be optionally given via the 'values' input.\n"
   "Use this to transform a 2D field of rate codes into a 3D field of space codes."});
}
}
