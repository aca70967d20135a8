#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Maps one range of values onto another, and values outside along the same line.
class ConvertToValueRange : public MatrixFunction
{
public:
  ConvertToValueRange() : MatrixFunction({{"input", {}}}, "converted output")
  {
    triggerOnChangeOf({mInputLower, mInputUpper, mOutputLower, mOutputUpper});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const double lower = mOutputLower->getValue();
    const double inputRange = mInputUpper->getValue() - mInputLower->getValue();
    // Users set one bound after the other, and what lies behind must not get infinite numbers meanwhile.
    const double factor = inputRange == 0 ? 0 : (mOutputUpper->getValue() - lower) / inputRange;
    cv::Mat converted;
    inputs[0].convertTo(converted, -1, factor, lower - factor * mInputLower->getValue()); // in all channels
    return converted;
  }

  using Bound = boost::intrusive_ptr<aux::DoubleParameter>;
  const Bound mInputLower = new aux::DoubleParameter(this, "input lower bound", 0);
  const Bound mInputUpper = new aux::DoubleParameter(this, "input upper bound", 1);
  const Bound mOutputLower = new aux::DoubleParameter(this, "output lower bound", 0);
  const Bound mOutputUpper = new aux::DoubleParameter(this, "output upper bound", 1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ConvertToValueRange>(
  {"lirka.processing.ConvertToValueRange", "Algebra", ":/steps/convert_to_value_range.svg",
   "Converts all values in the input matrix from a particular number range to a new value range. Values outside the "
   "specified input range are transformed using the same linear conversion and will exceed the given output range."});
}
}
