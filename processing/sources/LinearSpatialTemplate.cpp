/*
 * Draws a gradient that runs diagonally across a plane. A changed parameter clears the flag that
 * marks the pattern as drawn and triggers a computation, which draws anew and sets the flag.
 * Triggers without a change find the flag set and leave the output as it is.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"
#include "processing/matrices.h"

namespace lirka::proc::sources
{
/// A plane that rises evenly from its first corner to its last.
class LinearSpatialTemplate : public Step
{
public:
  LinearSpatialTemplate()
  {
    const ParameterList parameters = {mRows, mColumns, mLowest, mUpmost};
    // Without this the triggered compute() would return early and keep the old pattern.
    onChangeOf(parameters, [this] { mIsDrawn = false; });
    triggerOnChangeOf(parameters);
    recompute();
  }

private:
  void compute(const Arguments&) override
  {
    if (mIsDrawn)
      return;
    cv::Mat_<float> pattern = zerosOfShape(2, {mRows->getValue(), mColumns->getValue()});
    const double lowest = mLowest->getValue(), rise = mUpmost->getValue() - lowest;
    // This is the number of steps from corner to corner. 3 rows and 4 columns give 5, so from 0 to
    // 1 the entry at row 1, column 2 is 3 / 5 = 0.6 and the last one is 1. The minimum of 1 avoids
    // dividing by 0.
    const int steps = std::max(pattern.rows + pattern.cols - 2, 1); // A single entry shows the lowest value.
    if (!pattern.empty())
      pattern.forEach([=](float& entry, const int* position) {
        entry = static_cast<float>((position[0] + position[1]) * rise / steps + lowest);
      });
    mOutput->setData(pattern);
    mIsDrawn = true;
  }

  const aux::MatDataPtr mOutput = declareMatrixOutput("spatial pattern");
  const boost::intrusive_ptr<aux::UIntParameter> mRows = new aux::UIntParameter(this, "size x", 50, 1, 1000);
  const boost::intrusive_ptr<aux::UIntParameter> mColumns = new aux::UIntParameter(this, "size y", 50, 1, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mLowest = new aux::DoubleParameter(this, "lowest", 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mUpmost = new aux::DoubleParameter(this, "upmost", 1);
  std::atomic<bool> mIsDrawn{false}; // with the present parameters; triggers only pass the pattern on
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<LinearSpatialTemplate>(
  {"lirka.processing.sources.LinearSpatialTemplate", "Sources", ":/steps/linear_spatial_template.svg",
   "Generates a matrix with a linear gradient. Note: Defaults to diagonal orientation in the 2D case; use the "
   "Projection step from a 1D gradient to generate a linear gradient along one dimension, only."});
}
}
