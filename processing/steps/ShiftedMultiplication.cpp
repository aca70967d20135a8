/*
 * Multiplies a shifted plane by an unshifted one, for several evenly spaced directions of the
 * shift, and lays the products out as rows by columns by directions. calculate() first insists on
 * planes of equal size, then takes its offsets from getShifts() and reads the shifted plane
 * through valueAt(), which supplies zero beyond the border. A change of distance or of the number
 * of directions triggers the step again.
 */
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Multiplies each element of one plane by those of another that lie at a distance from it, one in each direction.
class ShiftedMultiplication : public MatrixFunction
{
public:
  ShiftedMultiplication()
    : MatrixFunction({{"toward signal", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)},
                      {"away signal", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)}})
  {
    // A volume from the start: steps behind it would drop what they hold for the third dimension, and lose it with
    // saving.
    setResult(cv::Mat(std::vector<int>{10, 10, 10}, CV_32F, cv::Scalar(0)));
    declareSizing({mDirections});
    triggerOnChangeOf({mDistance, mDirections});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat_<float> toward = asFloats(inputs[0]), away = asFloats(inputs[1]);
    if (toward.cols != away.cols)
      LIRKA_THROW(aux::FailedAssertionException, "Assertion failed: size_x == away_data->getData().cols");
    if (toward.rows != away.rows)
      LIRKA_THROW(aux::FailedAssertionException, "Assertion failed: size_y == away_data->getData().rows");
    // The third size comes from this list and not from the parameter again, so the volume has room
    // for exactly what the innermost loop writes.
    const std::vector<cv::Point> shifts = getShifts();
    const std::vector<int> sizes{toward.rows, toward.cols, static_cast<int>(shifts.size())};
    // Has to precede the allocation: planes of 1000 by 1000 with 1000 directions would take 10^9
    // floats.
    aux::math::checkTotalSize({sizes.begin(), sizes.end()});
    cv::Mat products(sizes, CV_32F);
    // A matrix just created is continuous, so a single pointer can run through it. The loops must
    // nest as row, column, direction, because the last dimension varies fastest in memory.
    float* product = products.ptr<float>();
    for (cv::Point position; position.y < toward.rows; ++position.y)
      for (position.x = 0; position.x < toward.cols; ++position.x)
        for (const cv::Point& shift : shifts)
          *product++ = valueAt(toward, position + shift) * away(position);
    return products;
  }

  std::vector<cv::Point> getShifts() const
  {
    std::vector<cv::Point> shifts;
    for (unsigned int i = 0, count = mDirections->getValue(); i < count; ++i)
    {
      const double angle = i * (2 * M_PI / count);
      // With 4 directions and a distance of 10 the offsets are (10, 0), (0, 10), (-10, 0) and (0,
      // -10). A bare cast would cut 9.99 down to 9, hence the rounding.
      shifts.emplace_back(static_cast<int>(std::round(std::cos(angle) * mDistance->getValue())),
                          static_cast<int>(std::round(std::sin(angle) * mDistance->getValue())));
    }
    return shifts;
  }

  static float valueAt(const cv::Mat_<float>& plane, const cv::Point& position)
  {
    const bool isInside = position.x >= 0 && position.x < plane.cols && position.y >= 0 && position.y < plane.rows;
    return isInside ? plane(position) : 0;
  }

  const boost::intrusive_ptr<aux::UIntParameter> mDistance =
    new aux::UIntParameter(this, "shift distance", 10, 1, 1000, 0.1);
  const boost::intrusive_ptr<aux::UIntParameter> mDirections =
    new aux::UIntParameter(this, "orientation size", 10, 1, 1000, 0.1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ShiftedMultiplication>(
  {"lirka.processing.steps.ShiftedMultiplication", "Arrays", ":/steps/shifted_multiplication.svg",
   "A step that multiplies two arrays by shifting them by a fixed distance against each other and rotating them around "
   "each other by increments. Yields a three-dimensional output. TODO: a formula would sure be nice, here"});
}
}
