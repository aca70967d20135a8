/*
 * Compares the input with a lower and an upper threshold, each of which can be switched off, and
 * outputs where both conditions hold. Each comparison leaves its marks in a buffer of its own,
 * which adaptTo() gives the shape of the input. With one threshold the output is a copy of its
 * marks, with none a copy of the input itself.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
/// Marks the values between two thresholds.
class Threshold : public MatrixFunction
{
public:
  Threshold()
    : MatrixFunction(
      {{"input",
        typecheck::Matrix().addAcceptedDimensionalityRange(0, 3).addAcceptedType(CV_8U).addAcceptedType(CV_32F)}},
      "thresholded input")
  {
    copyAnnotations();
    declareBuffer("lower threshold", mAbove);
    declareBuffer("upper threshold", mBelow);
    setResult(cv::Mat(1, 1, CV_8U, cv::Scalar(0)));
    // The callback below runs only on changes, so the initial state has to be set here.
    markWhatCounts();
    onChangeOf({mAppliesLower, mAppliesUpper}, &Threshold::markWhatCounts);
    triggerOnChangeOf({mAppliesLower, mAppliesUpper, mLower, mUpper});
  }

private:
  void markWhatCounts()
  {
    // A threshold that is switched off is constant; calculate() does not read it then.
    mLower->setConstant(!mAppliesLower->getValue());
    mUpper->setConstant(!mAppliesUpper->getValue());
  }

  void adaptTo(const cv::Mat& input) override
  {
    changeData([&] {
      for (const aux::MatDataPtr& buffer : {mAbove, mBelow})
      {
        buffer->copyAnnotationsFrom(getFirstInput()->getData());
        // Buffers that already fit keep their data, so a comparison that is switched off still
        // shows its last marks.
        if (!haveSameShape(buffer->getData(), input))
          buffer->setData(zerosLike(input));
      }
    });
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat& input = inputs[0];
    // The lower threshold itself is excluded and the upper one included: with 10 and 20, the bytes
    // 10 and 21 give 0, while 11 and 20 give 255.
    if (mAppliesLower->getValue())
      mAbove->setData(marked(input, mLower->getValue(), cv::THRESH_BINARY));
    if (mAppliesUpper->getValue())
      mBelow->setData(marked(input, mUpper->getValue(), cv::THRESH_BINARY_INV));
    // The conjunction works on bits, which suits floats too, as their marks are either 0 or 1. The
    // other branch clones because assigning a cv::Mat shares its data, and the output would
    // otherwise change along with a buffer or the input.
    cv::Mat result;
    if (mAppliesLower->getValue() && mAppliesUpper->getValue())
      cv::bitwise_and(mAbove->getData(), mBelow->getData(), result);
    else
      result = (mAppliesLower->getValue()   ? mAbove->getData()
                : mAppliesUpper->getValue() ? mBelow->getData()
                                            : input)
                 .clone();
    return result;
  }

  /// As one long row, since the matrix library takes no more than two dimensions.
  static cv::Mat marked(const cv::Mat& input, double threshold, int type)
  {
    const bool isInteger = input.depth() == CV_8U;
    // Only continuous data can become one row, so anything else is copied first.
    const cv::Mat source = input.isContinuous() ? input : input.clone();
    cv::Mat result(input.dims, input.size.p, input.type());
    // Shares the memory of the result. As size and type already match, the library writes into it
    // and does not allocate anew, which would leave the result unfilled. A matrix of 2 by 3 by 4
    // entries becomes a row of 24.
    cv::Mat row = result.reshape(1, 1);
    // The library would take a threshold that no integer can hold for a negative one.
    cv::threshold(source.reshape(1, 1), row, isInteger ? std::min(threshold, 255.) : threshold, isInteger ? 255 : 1,
                  type);
    return result;
  }

  const aux::MatDataPtr mAbove = boost::make_shared<aux::MatData>(cv::Mat(1, 1, CV_8U, cv::Scalar(0)));
  const aux::MatDataPtr mBelow = boost::make_shared<aux::MatData>(cv::Mat(1, 1, CV_8U, cv::Scalar(0)));
  const boost::intrusive_ptr<aux::BoolParameter> mAppliesLower =
    new aux::BoolParameter(this, "apply lower threshold", true);
  const boost::intrusive_ptr<aux::BoolParameter> mAppliesUpper =
    new aux::BoolParameter(this, "apply upper threshold", true);
  const boost::intrusive_ptr<aux::DoubleParameter> mLower = new aux::DoubleParameter(this, "lower threshold", 0, 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mUpper = new aux::DoubleParameter(this, "upper threshold", 255, 0);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Threshold>(
  {"lirka.processing.steps.Threshold", "Image Processing", ":/steps/threshold.svg",
   "A step that applies a threshold to an image. NOTE: Will apply OpenCV binary thresholding, i.e. setting either the "
   "boundary value or 0 in the result. Please refer to the OpenCV documentation.\nYou may prefer to use the Clamp step "
   "for clamping values in matrices."});
}
}
