#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Counts the elements above a threshold, such as the active ones of a field.
class Count : public MatrixFunction
{
public:
  Count() : MatrixFunction({{"input"}}, "output", CLEARS_OUTPUT)
  {
    const cv::Mat none = cv::Mat::zeros(1, 1, CV_32F);
    showWithoutInput(none);
    setResult(none);
    triggerOnChangeOf({mThreshold});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const int count = cv::countNonZero(asFloats(inputs[0]) > getLimit());
    return cv::Mat(1, 1, CV_32F, cv::Scalar(count));
  }

  /// The highest float that does not count. Elements that differ from the threshold by rounding only do not.
  float getLimit() const
  {
    const double threshold = static_cast<float>(mThreshold->getValue()) + 1e-8;
    const auto limit = static_cast<float>(threshold);
    return limit > threshold ? std::nextafter(limit, -INFINITY) : limit;
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mThreshold = new aux::DoubleParameter(this, "threshold", 0);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Count>(
  {"lirka.processing.steps.Count",
   "Programming",
   ":/steps/count_larger.svg",
   "Count the number of entries int the input that are larger than the given threshold. Useful for debugging, for "
   "example to find the number of active elements in a field. TODO: add options for smaller-than, equal, etc.",
   {"lirka.processing.steps.CountLarger"}});
}
}
