/*
 * Enlarges a matrix by a border on both sides of each dimension. calculate() gets the widths from
 * borderOf(), then hands a matrix with two OpenCV dimensions to paddedPlane() and a 3d one to
 * paddedPlanes(), which pads each plane through paddedPlane() again. One vector parameter holds
 * either border widths or target sizes, depending on the mode.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <limits>

namespace lirka::proc::steps
{
using aux::conv::BorderType;

/// Adds borders around a matrix, either of given widths or up to a given size.
class MatrixPadding : public MatrixFunction
{
public:
  class PaddingMode : public aux::EnumType<PaddingMode>
  {
  public:
    static constexpr unsigned int BY_BORDER = 0;
    static constexpr unsigned int TO_SIZE = 1;

    static std::string prefix() { return "lirka::proc::steps::MatrixPadding::PaddingMode::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(BY_BORDER, "PadByBorder", "pad by border"));
      table.def(aux::Enum(TO_SIZE, "PadToSize", "pad to size"));
    }
  };

  MatrixPadding() : MatrixFunction({{"input", typecheck::Matrix().addAcceptedDimensionalityRange(1, 3)}}, "padded")
  {
    getInputSlot("input")->addCheck(typecheck::warnOfRows("A row gets borders above and below, but none at its ends."));
    triggerOnChangeOf({mMode, mBorderSize, mBorderType});
  }

private:
  struct Border
  {
    int before, after;
  };

  void adaptTo(const cv::Mat& input) override
  {
    const unsigned int dimensionality = aux::math::getDimensionalityOf(input);
    // With dimensionality 0 the modes on offer and the entries stay as they were.
    if (dimensionality == 0)
      return;
    // Padding to a size is offered below three dimensions only. borderOf() tests the dimensions as
    // well, so a mode still set to TO_SIZE counts as widths for a 3d input.
    mMode->setEnabled(PaddingMode::TO_SIZE, dimensionality < 3);
    resize(*mBorderSize, dimensionality, 0);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat& input = inputs[0];
    if (input.dims == 2)
      return paddedPlane(input, borderOf(input, 0), borderOf(input, 1));
    if (mBorderType->getValue() == BorderType::Cyclic || mBorderType->getValue() == BorderType::Reflect)
      LIRKA_THROW(aux::NotImplementedException, "This border type is not implemented for 3d matrices. Sorry.");
    return paddedPlanes(input, borderOf(input, 0), borderOf(input, 1), borderOf(input, 2));
  }

  /// A vector has an entry for its rows only.
  Border borderOf(const cv::Mat& input, size_t dimension) const
  {
    const std::vector<unsigned int>& entries = mBorderSize->getValue();
    // A dimension without an entry gets the border 0. The 64 bits matter because an entry is
    // unsigned and is doubled below: 3000000000 would fit neither an int nor, doubled, an unsigned
    // int.
    const int64_t entry = dimension < entries.size() ? entries[dimension] : 0, size = input.size[dimension];
    const bool isBySize = input.dims == 2 && mMode->getValue() == PaddingMode::TO_SIZE;
    // By size, an entry of 8 for a size of 5 adds 3, while an entry of 4 adds 0, since padding
    // never crops. By border, an entry of 2 adds 4, half of it on each side.
    const int64_t added = isBySize ? std::max<int64_t>(entry - size, 0) : 2 * entry;
    // This bound lets the casts below and the int sums of size and borders in the padding methods
    // stay within int.
    if (size + added > std::numeric_limits<int>::max())
      LIRKA_THROW(aux::RangeException, "cannot handle inputs of this size");
    // An odd amount puts the extra line behind: 3 becomes 1 before and 2 after.
    return {static_cast<int>(added / 2), static_cast<int>(added - added / 2)};
  }

  cv::Mat paddedPlane(const cv::Mat& plane, const Border& rows, const Border& columns) const
  {
    cv::Mat padded;
    aux::math::checkTotalSize({static_cast<unsigned int>(plane.rows + rows.before + rows.after),
                               static_cast<unsigned int>(plane.cols + columns.before + columns.after)});
    // BORDER_ISOLATED keeps OpenCV from filling the border with neighbouring elements of a larger
    // matrix when the plane is a view into one.
    cv::copyMakeBorder(plane, padded, rows.before, rows.after, columns.before, columns.after,
                       BorderType::toCvConstant(mBorderType->getValue()) | cv::BORDER_ISOLATED);
    return padded;
  }

  cv::Mat paddedPlanes(const cv::Mat& input, const Border& planes, const Border& rows, const Border& columns) const
  {
    const int borderType = BorderType::toCvConstant(mBorderType->getValue());
    const std::vector<int> sizes{input.size[0] + planes.before + planes.after, input.size[1] + rows.before + rows.after,
                                 input.size[2] + columns.before + columns.after};
    aux::math::checkTotalSize({sizes.begin(), sizes.end()});
    cv::Mat padded(sizes, input.type(), cv::Scalar::all(0));
    for (int i = 0; i < sizes[0]; ++i)
    {
      // Finds the input plane that fills output plane i. With 3 input planes and 2 before them, i
      // from 2 to 4 gives 0 to 2, and other i lie outside, where the border type decides. A
      // constant border gives -1 there.
      const int source = cv::borderInterpolate(i - planes.before, input.size[0], borderType);
      if (source < 0)
        continue; // This plane is a border of zeros.
      // A header on the input's own memory, with no copy. The const_cast is needed by the
      // constructor; paddedPlane() only reads through it. step[1] is the distance between rows in
      // bytes, which keeps inputs with gaps between their rows right.
      const cv::Mat plane(input.size[1], input.size[2], input.type(), const_cast<uchar*>(input.ptr(source)),
                          input.step[1]);
      // The target is a temporary header on plane i of the result. Its size and type equal those
      // of the padded plane, so copyTo() writes into that memory instead of allocating anew.
      paddedPlane(plane, rows, columns).copyTo(cv::Mat(sizes[1], sizes[2], input.type(), padded.ptr(i)));
    }
    return padded;
  }

  const boost::intrusive_ptr<aux::EnumParameter> mMode =
    new aux::EnumParameter(this, "padding mode", PaddingMode::typePtr(), PaddingMode::BY_BORDER);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mBorderSize =
    new aux::UIntVectorParameter(this, "border size", std::vector<unsigned int>());
  const boost::intrusive_ptr<aux::EnumParameter> mBorderType =
    new aux::EnumParameter(this, "border type", BorderType::typePtr(), BorderType::Zero);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<MatrixPadding>(
  {"lirka.processing.MatrixPadding", "Arrays", ":/steps/matrix_padding.svg", "Adds borders to a tensor."});
}
}
