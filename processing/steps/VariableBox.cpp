/*
 * Turns the input's positions into a start index and a width for each dimension and has a box
 * matrix drawn from them. Parts of the box below index 0 are cut off here by shortening the width,
 * because the start indices are unsigned. A position that is not a number counts as index 0,
 * unless the user wants no box in that case.
 */
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/VariablePattern.h"

#include <algorithm>
#include <cmath>

namespace lirka::proc::steps
{
/// Draws a box whose lower corner or centre is at the input's position. It is cut where it leaves the matrix.
class VariableBox : public VariablePattern
{
public:
  VariableBox() : VariablePattern("left bounds")
  {
    onChangeOf({mDimensionality}, [this] { mWidths->resizeWithDefault(aux::lockedValue(mDimensionality)); });
    triggerOnChangeOf(
      {mDimensionality, mSizes, mAmplitude, mWidths, mReferenceLevel, mIsCentered, mHidesWithoutPosition});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const std::vector<double> positions = getPositions(inputs[0]);
    // A copy, so that cutting the box leaves the parameter as the user set it.
    std::vector<unsigned int> widths = mWidths->getValue(), leftBounds;
    for (size_t i = 0; i < positions.size(); ++i)
    {
      const int width = static_cast<int>(std::min(widths.at(i), mWidths->getUpperLimit()));
      // Half the width is rounded down: a centred box of width 5 at position 7 starts at 5 and
      // ends at 9.
      const int start = indexAt(positions[i]) - (mIsCentered->getValue() ? width / 2 : 0);
      // A negative start shortens the box by as much as lies below 0. Width 10 centred at 2 starts
      // at -3, so 7 entries from index 0 remain, and the end stays at 6. The width is kept to at
      // least 1.
      widths[i] = std::max(width + std::min(start, 0), 1);
      leftBounds.push_back(std::max(start, 0));
    }
    // A hidden box is still drawn, but at the reference level, so it does not stand out from its
    // surroundings. One missing coordinate is enough to hide it.
    const bool isHidden = mHidesWithoutPosition->getValue() && hasNaN(positions);
    return aux::math::boxMatrix(mDimensionality->getValue(), mSizes->getValue(),
                                (isHidden ? mReferenceLevel : mAmplitude)->getValue(), mReferenceLevel->getValue(),
                                widths, leftBounds);
  }

  /// Positions far outside stay there, within what an index can hold.
  static int indexAt(double position)
  {
    constexpr double FAR = 1e6;
    // Converting NaN or a double beyond the range of int is undefined in C++, hence the test and
    // the clamp before the cast. The limit also leaves room for subtracting half a width.
    // Fractions are cut towards zero: 2.7 gives 2.
    return std::isnan(position) ? 0 : static_cast<int>(std::clamp(position, -FAR, FAR));
  }

  const boost::intrusive_ptr<aux::UIntVectorParameter> mWidths =
    new aux::UIntVectorParameter(this, "widths", 2, 10, 1, 10000);
  const boost::intrusive_ptr<aux::DoubleParameter> mReferenceLevel =
    new aux::DoubleParameter(this, "reference level", 0);
  const boost::intrusive_ptr<aux::BoolParameter> mIsCentered = new aux::BoolParameter(this, "center at input", false);
  const boost::intrusive_ptr<aux::BoolParameter> mHidesWithoutPosition =
    new aux::BoolParameter(this, "no peak if NaN", false);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<VariableBox>(
  {"lirka.processing.steps.VariableBox", "Arrays", ":/steps/variable_box.svg",
   "Similar to the BoxInput step: Generates a tensor that contains a 'box' (i.e. square or cubic) region but with the "
   "'left' (!) bound defined via an input.\nThe required input is in indices. If you want your input to correspond to "
   "the center of the box, select the parameter option 'center at input', instead.\nThe 'amplitude' sets the value "
   "inside the designated box area and the 'reference level' the value outside the box.\nTODO: make other parameters "
   "(like the width) optionally adjustable via input."});
}
}
