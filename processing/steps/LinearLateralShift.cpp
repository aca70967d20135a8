/*
 * Shifts and stretches a column by going through the output and looking up for each position which
 * input element belongs there. Looking from the output leaves no gaps when the factor spreads the
 * elements apart.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Moves what is at position x of a column to a + bx. Positions that nothing reaches repeat the element before them.
class LinearLateralShift : public MatrixFunction
{
public:
  LinearLateralShift() : MatrixFunction({{"input"}, {"factor b (optional)", {}, OPTIONAL}}, "output", CLEARS_OUTPUT)
  {
    letInputReplace(1, *mFactor);
    triggerOnChangeOf({mOffset, mFactor});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // An empty result stands for an input that cannot be taken as a column.
    if (inputs[0].dims > 2)
      return cv::Mat();
    const cv::Mat_<float> input = asFloats(asColumn(inputs[0]));
    const double offset = mOffset->getValue(), factor = numberOr(inputs[1], *mFactor);
    cv::Mat_<float> shifted(input.rows, 1);
    double lastSource = -1;
    float value = input(0, 0);
    for (int i = 0; i < input.rows; ++i)
    {
      // The inverse of a + bx, rounded to the nearest element. With a = 1 and b = 1, four elements
      // p, q, r, s have the sources -1, 0, 1, 2 and become p, p, q, r.
      const double source = std::round((i - offset) / factor);
      // Starting from -1, this refuses sources before the first element. Infinity and NaN from a
      // factor of 0 fail as well, so the cast below only gets valid indices.
      if (source > lastSource && source < input.rows)
      {
        lastSource = source;
        value = input(static_cast<int>(source), 0);
      }
      shifted(i) = value;
    }
    return std::move(shifted);
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mOffset = new aux::DoubleParameter(this, "offset a", 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mFactor = new aux::DoubleParameter(this, "factor b", 1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<LinearLateralShift>(
  {"lirka.processing.steps.LinearLateralShift", "DFT", ":/steps/linear_lateralshift.svg",
   "Translates a 1D feature space representation by means of a linear function: a + bx"});
}
}
