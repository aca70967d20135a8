/*
 * Cuts a range of indices out of each dimension and returns the block as a matrix of its own.
 * adaptTo() gives both vectors of bounds one entry per dimension, which calculate() depends on:
 * rangeWithin() reads them with at(), which throws if an entry is missing. rangeWithin() then
 * turns any pair of bounds into a range that fits the matrix.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

#include <algorithm>

namespace lirka::proc::steps
{
/// Cuts a block out of a matrix: a range of indices along each dimension.
class MatrixSlice : public MatrixFunction
{
public:
  class AnchorType : public aux::EnumType<AnchorType>
  {
  public:
    static constexpr unsigned int ABSOLUTE = 0;
    static constexpr unsigned int CENTER = 1;

    static std::string prefix() { return "lirka::proc::steps::MatrixSlice::AnchorType::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(ABSOLUTE, "Absolute"));
      table.def(aux::Enum(CENTER, "Center"));
    }
  };

  MatrixSlice() : MatrixFunction({{"matrix", typecheck::Matrix().addAcceptedDimensionalityRange(1, 16)}}, "slice")
  {
    copyAnnotations();
    triggerOnChangeOf({mAnchor, mLower, mUpper});
  }

private:
  void adaptTo(const cv::Mat& matrix) override
  {
    const unsigned int dimensionality = aux::math::getDimensionalityOf(matrix);
    if (dimensionality == 0)
      return;
    mLower->resizeWithDefault(dimensionality);
    mUpper->resizeWithDefault(dimensionality);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat& matrix = inputs[0];
    std::vector<cv::Range> ranges(matrix.dims, cv::Range::all());
    // A vector has one pair of bounds but two OpenCV dimensions. The pair applies to the columns
    // of a 1xN matrix and to the rows of an Nx1 matrix, and the other dimension stays whole.
    if (aux::math::getDimensionalityOf(matrix) == 1)
      ranges[matrix.rows == 1 ? 1 : 0] = rangeWithin(static_cast<int>(matrix.total()), 0);
    else
      for (int i = 0; i < matrix.dims; ++i)
        ranges[i] = rangeWithin(matrix.size[i], i);
    // The selection alone would share memory with the input, so the clone makes the result
    // independent of it.
    return matrix(ranges).clone();
  }

  /// Users may enter any bounds, in any order. At least one index remains.
  cv::Range rangeWithin(int size, size_t entry) const
  {
    int64_t lower = mLower->getValue().at(entry), upper = mUpper->getValue().at(entry);
    if (mAnchor->getValue() == AnchorType::CENTER)
    {
      // Here the upper bound acts as the width of a centered window. For size 10 and bounds 0 and
      // 4 the shift is 5 + 2 - 4 = 3, giving 3 to 7. A lower bound of 1 cuts the front off: 4 to
      // 7. The shift is negative for windows wider than the matrix, hence the signed type.
      const int64_t shift = size / 2 + upper / 2 - upper;
      lower += shift;
      upper += shift;
    }
    // Clamps while still in 64 bits, so that the cast to int cannot overflow.
    const auto clamped = [size](int64_t index) { return static_cast<int>(std::clamp<int64_t>(index, 0, size)); };
    const int start = clamped(std::min(lower, upper)), end = clamped(std::max(lower, upper));
    if (start < end)
      return {start, end};
    // Equal bounds, or two beyond the same end, would select nothing. With size 10, the bounds 3
    // and 3 give 3 to 4, and 12 and 15 both become 10 and give 9 to 10.
    return end < size ? cv::Range(start, end + 1) : cv::Range(start - 1, end);
  }

  const boost::intrusive_ptr<aux::EnumParameter> mAnchor =
    new aux::EnumParameter(this, "anchor type", AnchorType::typePtr(), AnchorType::ABSOLUTE);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mLower = new aux::UIntVectorParameter(this, "range lower", 1, 0);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mUpper = new aux::UIntVectorParameter(this, "range upper", 1, 1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<MatrixSlice>(
  {"lirka.processing.MatrixSlice", "Arrays", ":/steps/matrix_slice.svg",
   "Extracts a subregion of a tensor.\nNote: The bounds of ranges follow the OpenCV convention, i.e. the lower "
   "boundary is inclusive and the upper boundary is exclusive."});
}
}
