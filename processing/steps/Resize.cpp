/*
 * Brings matrices to the sizes held in one vector parameter, which adaptTo() fits to the
 * dimensionality of the input. Inputs with at most two dimensions go to cv::resize() with the
 * chosen interpolation. Those with more go through resampled() once per dimension, which can only
 * mix linearly, so the choice is set back to linear for them.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <cmath>
#include <numeric>
#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
namespace
{
/// Gives one dimension another size. New index 0 is old index 0, and values between two old ones are mixed from them.
cv::Mat resampled(const cv::Mat& source, int dimension, int size)
{
  std::vector<int> sizes(source.size.p, source.size.p + source.dims);
  const int oldSize = std::exchange(sizes[dimension], size);
  // For a 2 x 3 x 4 source and dimension 1, length is 4 and blocks is 2. The pointer arithmetic
  // below relies on the source being continuous and holding floats, which resizeTensor() sees to.
  const size_t length = source.total(dimension + 1); // of all that lies at one index
  const size_t blocks = source.total(0, dimension);
  const double distance = static_cast<double>(oldSize) / size;
  cv::Mat target(sizes, CV_32F);
  float* mixed = target.ptr<float>();
  for (size_t block = 0; block < blocks; ++block)
    for (int i = 0; i < size; ++i, mixed += length)
    {
      const double position = distance * i, lower = std::floor(position), fraction = position - lower;
      // Behind the last old index there is nothing to mix with, so the last value is repeated: 0
      // and 10 stretched from 2 to 4 have the positions 0, 0.5, 1 and 1.5 and become 0, 5, 10 and
      // 10.
      const double upper = std::min(std::ceil(position), oldSize - 1.0);
      const float* values = source.ptr<float>() + block * oldSize * length;
      const float* below = values + static_cast<size_t>(lower) * length;
      const float* above = values + static_cast<size_t>(upper) * length;
      for (size_t k = 0; k < length; ++k)
        mixed[k] = static_cast<float>((1 - fraction) * below[k] + fraction * above[k]);
    }
  return target;
}
}

/// Resamples a matrix to a size that the user sets for each dimension.
class Resize : public MatrixFunction
{
public:
  /// The ids are those of the matrix library.
  class Interpolation : public aux::EnumType<Interpolation>
  {
  public:
    static std::string prefix() { return ""; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(cv::INTER_NEAREST, "NEAREST", "Nearest"));
      table.def(aux::Enum(cv::INTER_LINEAR, "LINEAR", "Linear"));
      table.def(aux::Enum(cv::INTER_CUBIC, "CUBIC", "Cubic"));
      table.def(aux::Enum(cv::INTER_AREA, "AREA", "Area"));
      table.def(aux::Enum(cv::INTER_LANCZOS4, "LANCZOS4", "Lanczos 4 (8 x 8)"));
    }
  };

  Resize() : MatrixFunction({{"input", typecheck::Matrix().addAcceptedDimensionalityRange(1, 16)}})
  {
    copyAnnotations();
    declareSizing({mOutputSize});
    onChangeOf({mInterpolation}, &Resize::leaveUnimplementedInterpolation);
    triggerOnChangeOf({mOutputSize, mInterpolation});
  }

private:
  void adaptTo(const cv::Mat& input) override
  {
    const unsigned int dimensionality = aux::math::getDimensionalityOf(input);
    if (dimensionality == 0)
      return;
    // The number of sizes must be right before the interpolation is tested, as that test goes by
    // it.
    resize(*mOutputSize, dimensionality, 1);
    leaveUnimplementedInterpolation();
  }

  void leaveUnimplementedInterpolation()
  {
    // With one or two sizes cv::resize() does the work and knows all the listed methods. Should
    // setting the value below lead here again, this condition ends it.
    if (aux::lockedValue(mOutputSize).size() < 3 || aux::lockedValue(mInterpolation) == cv::INTER_LINEAR)
      return;
    logWarning("Unimplemented interpolation type selected for step \"" + getName()
                 + "\". Defaulting to linear interpolation.",
               "void lirka::proc::steps::Resize::compute(const lirka::proc::Arguments&)");
    mInterpolation->setValue(cv::INTER_LINEAR, true);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const std::vector<unsigned int>& sizes = mOutputSize->getValue();
    aux::math::checkTotalSize(sizes);
    if (inputs[0].dims > 2)
      return resizeTensor(inputs[0], sizes);
    // A single size means one column of that many rows. cv::Size takes the width first, hence the
    // swapped order of the sizes.
    const bool isVector = sizes.size() == 1;
    const cv::Size size(isVector ? 1 : sizes.at(1), sizes.at(0));
    return calculateWithCommonTypes(isVector ? asColumn(inputs[0]) : inputs[0], [&](const cv::Mat& source) {
      cv::Mat resized;
      cv::resize(source, resized, size, 0, 0, mInterpolation->getValue());
      return resized;
    });
  }

  // Handles one dimension after the other, each pass taking the result of the one before. From 10
  // x 2 x 4 to 5 x 8 x 4, the first dimension shrinks before the second grows, so 5 x 2 x 4 lies
  // between and not 10 x 8 x 4.
  static cv::Mat resizeTensor(const cv::Mat& source, const std::vector<unsigned int>& sizes)
  {
    LIRKA_ASSERT(source.type() == CV_32F);
    cv::Mat resized = source.isContinuous() ? source : source.clone();
    // What becomes smaller goes first, so that nothing between is larger than both input and output.
    for (const bool grows : {false, true})
      for (int i = source.dims - 1; i >= 0; --i)
        if ((static_cast<int>(sizes.at(i)) > source.size[i]) == grows)
          resized = resampled(resized, i, static_cast<int>(sizes[i]));
    return resized;
  }

  const boost::intrusive_ptr<aux::UIntVectorParameter> mOutputSize =
    new aux::UIntVectorParameter(this, "output size", 2, 50, 1, 5000);
  // Linear is the one method that works for any number of dimensions here.
  const boost::intrusive_ptr<aux::EnumParameter> mInterpolation =
    new aux::EnumParameter(this, "interpolation", Interpolation::typePtr(), cv::INTER_LINEAR);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Resize>(
  {"lirka.processing.Resize", "Arrays", ":/steps/resize.svg",
   "Resizes a matrix by interpolating between the original values according to a method selected by the user."});
}
}
