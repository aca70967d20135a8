/*
 * Divides each element by the first number of the second input. A divisor next to 0 is exchanged
 * for the replacement if the user allows it, so with the default of 0.000001 an element of 2
 * becomes 2000000 instead of being divided by 0.
 */
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Divides a matrix by a number, which may be replaced where it is next to 0.
class ScalarDivision : public MatrixFunction
{
public:
  ScalarDivision()
    : MatrixFunction({{"matrix", typecheck::floats()}, {"divisor", typecheck::floats().addAcceptedDimensionality(0)}},
                     "result", SHOWS_FIRST_INPUT)
  {
    // The replacement matters only while the option is on, so it is constant otherwise.
    onChangeOf({mReplacesZero}, [this] { mReplacement->setConstant(!aux::lockedValue(mReplacesZero)); });
    triggerOnChangeOf({mReplacesZero, mReplacement});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const double divisor = *firstNumberIn(inputs[1]);
    // The limit is about 0.00000012 on either side of 0: a divisor of -0.00000001 counts as zero
    // and loses its sign with the replacement, while 0.001 is used as it is.
    const bool isZero = std::abs(divisor) <= std::numeric_limits<float>::epsilon();
    return inputs[0] / (isZero && mReplacesZero->getValue() ? mReplacement->getValue() : divisor);
  }

  const boost::intrusive_ptr<aux::BoolParameter> mReplacesZero =
    new aux::BoolParameter(this, "treat division by zero", true);
  const boost::intrusive_ptr<aux::DoubleParameter> mReplacement =
    new aux::DoubleParameter(this, "zero divisor replacement", 0.000001, 0);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ScalarDivision>({"lirka.processing.ScalarDivision", "Algebra", ":/steps/scalar_division.svg",
                                  "Divides an input tensor by a scalar input. To avoid (numerically) dividing by zero "
                                  "you can also provide a small value by which to divide instead of zero. "});
}
}
