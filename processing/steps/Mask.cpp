/*
 * Blanks out or weights the elements of one matrix by another. The type of the mask decides: bytes
 * and masks of the input's own type select elements, others are multiplied in. adaptTo() gives the
 * output the shape of a new input before anything is calculated.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Shows a matrix where a mask of the same size is not zero, and zeros elsewhere. A mask of another type weights it.
class Mask : public MatrixFunction
{
public:
  Mask() : MatrixFunction({{"input"}, {"mask"}}, "masked")
  {
    copyAnnotations();
    // The comparison of sizes lets a row stand beside a column, which the matrix library then
    // refuses; users read this sentence in that case.
    tellOfMisfits("Both must be columns, or both rows.");
    compareSizesOf({"input", "mask"});
    setResult(cv::Mat(10, 10, CV_8U, cv::Scalar(0)));
  }

private:
  void adaptTo(const cv::Mat& input) override
  {
    changeData([&] {
      if (!haveSameShape(getLastResult(), input))
        setResult(zerosLike(input));
    });
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat &input = inputs[0], &mask = inputs[1];
    if (mask.channels() > 1 && mask.channels() != input.channels())
      LIRKA_THROW(aux::UnhandledTypeException, "A mask of " + std::to_string(mask.channels())
                                                 + " channels does not fit an input of "
                                                 + std::to_string(input.channels()));
    // Must start out empty: copyTo() fills with zeros only what it newly allocates, and skipped
    // elements would otherwise keep old values.
    cv::Mat masked;
    if (mask.type() == CV_8U)
      input.copyTo(masked, mask);
    else if (mask.type() == input.type())
      input.copyTo(masked, mask != 0);
    else
      multiply(input, mask).convertTo(masked, input.depth());
    return masked;
  }

  /// In doubles, so that neither loses digits to the other's type.
  static cv::Mat multiply(const cv::Mat& input, const cv::Mat& mask)
  {
    cv::Mat fullMask = mask, product;
    // cv::multiply() needs equal numbers of channels. After the check in calculate(), a mask with
    // fewer has just one, which is repeated for each channel of the input.
    if (mask.channels() < input.channels())
      cv::merge(std::vector<cv::Mat>(input.channels(), mask), fullMask);
    cv::multiply(input, fullMask, product, 1, CV_64F);
    return product;
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Mask>({"lirka.processing.Mask", "Arrays", ":/steps/mask.svg",
                        "Applies a mask to the input matrix. The output contains the same values as the input where "
                        "the mask is non-zero."});
}
}
