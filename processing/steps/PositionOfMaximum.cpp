/*
 * Finds one position in the input by the chosen method and puts it out as a column of two floats,
 * the row above the column. A method may find nothing, which gives 0, 0 by default. If NaNs are
 * asked for, they replace the position when nothing was found or when the highest value is too
 * low. Parameters without effect under the current settings are locked.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

#include <opencv2/imgproc.hpp>
#include <optional>

namespace lirka::proc::steps
{
/// Tells the row and the column of a peak.
class PositionOfMaximum : public MatrixFunction
{
public:
  class PositionType : public aux::EnumType<PositionType>
  {
  public:
    enum Id : unsigned int
    {
      MAXIMUM = 0,
      CENTROID = 1,
      CYCLIC_MEAN = 2
    };
    static std::string prefix() { return "PositionOfMaximum::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(MAXIMUM, "Maximum"));
      table.def(aux::Enum(CENTROID, "Centroid"));
      table.def(aux::Enum(CYCLIC_MEAN, "Cyclic Mean"));
    }
  };

  PositionOfMaximum() : MatrixFunction({{"input"}}, "output", CLEARS_OUTPUT)
  {
    tellOfMisfits("The input must have a single channel and, for a centroid, two dimensions.");
    showWithoutInput(cv::Mat::zeros(2, 1, CV_32F));
    lockUnusedParameters();
    // Only these two settings decide which thresholds count, while all four have an effect on the
    // result.
    onChangeOf({mType, mGivesNaN}, &PositionOfMaximum::lockUnusedParameters);
    triggerOnChangeOf({mType, mGivesNaN, mPeakThreshold, mCentroidThreshold});
  }

private:
  struct Position
  {
    float row = 0;
    float column = 0;
  };

  cv::Mat calculate(const Matrices& inputs) override
  {
    const std::optional<Position> found = find(inputs[0]);
    // Without the NaN option everything passes as a peak, and value_or() supplies 0, 0 where
    // nothing was found. With it, a position must have been found and the highest value must reach
    // the threshold, whichever method is chosen.
    const bool isPeak = !mGivesNaN->getValue() || (found && isHighEnough(inputs[0]));
    const Position position = isPeak ? found.value_or(Position()) : Position{NAN, NAN};
    return (cv::Mat_<float>(2, 1) << position.row, position.column);
  }

  std::optional<Position> find(const cv::Mat& input) const
  {
    switch (mType->getValue().id())
    {
    case PositionType::CENTROID: return findCentroid(input);
    case PositionType::CYCLIC_MEAN: return findCyclicMean(input);
    default: return findMaximum(input);
    }
  }

  static std::optional<Position> findMaximum(const cv::Mat& input)
  {
    // minMaxIdx writes an index for each dimension, so the vector needs that many entries. Only
    // the first two are put out.
    std::vector<int> index(input.dims);
    cv::minMaxIdx(input, nullptr, nullptr, nullptr, index.data());
    if (index[0] < 0) // when there are no numbers
      return std::nullopt;
    return Position{static_cast<float>(index[0]), static_cast<float>(index[1])};
  }

  std::optional<Position> findCentroid(const cv::Mat& input) const
  {
    // The comparison makes a mask, and the last argument makes each pixel in it count as 1. Values
    // above the threshold therefore weigh the same, however high they are.
    const cv::Moments sums = cv::moments(input > mCentroidThreshold->getValue(), true);
    // No pixel lies above the threshold, and the divisions below would be 0 / 0.
    if (sums.m00 == 0)
      return std::nullopt;
    // m00 is the number of pixels, m01 the sum of their rows and m10 that of their columns. Two
    // pixels in row 4 at columns 2 and 3 give 8 / 2 = 4 and 5 / 2 = 2.5, which is rounded down to
    // column 2.
    return Position{static_cast<float>(std::floor(sums.m01 / sums.m00)),
                    static_cast<float>(std::floor(sums.m10 / sums.m00))};
  }

  /// The elements lie on a circle, the first one at position 1.
  Position findCyclicMean(const cv::Mat& input) const
  {
    // Only a single column can be laid around the circle.
    if (input.cols != 1)
      LIRKA_THROW(aux::FailedAssertionException, "Assertion failed: this->mInput->getData().cols == 1");
    const double distance = 2 * M_PI / input.rows;
    const cv::Mat angles = aux::math::evenlySpacedColumn(CV_32F, input.rows, 1, input.rows) * distance;
    const double mean = aux::math::cyclicMean(angles, input, mGivesNaN->getValue() ? NAN : 0);
    // Dividing by the distance turns the angle back into a position that counts from 1, unlike the
    // other methods, which count from 0. With 8 rows the elements are a quarter of pi apart, so a
    // mean of half pi gives 2. The column is 0 as there is just one.
    return {static_cast<float>(mean / distance), 0};
  }

  bool isHighEnough(const cv::Mat& input) const
  {
    double highest = 0;
    cv::minMaxIdx(input, nullptr, &highest);
    // A highest value of practically 0 is no peak, even if the threshold is 0 or negative. A
    // negative one can be: -0.5 passes with a threshold of -1.
    return std::abs(highest) >= 1e-8 && highest >= mPeakThreshold->getValue();
  }

  void lockUnusedParameters()
  {
    // The threshold is read only when NaNs are asked for. Since this also runs in the constructor,
    // both thresholds start out locked under the default settings.
    mPeakThreshold->setConstant(!aux::lockedValue(mGivesNaN));
    mCentroidThreshold->setConstant(aux::lockedValue(mType) != PositionType::CENTROID);
  }

  const boost::intrusive_ptr<aux::EnumParameter> mType =
    new aux::EnumParameter(this, "position type", PositionType::typePtr(), PositionType::MAXIMUM);
  const boost::intrusive_ptr<aux::BoolParameter> mGivesNaN = new aux::BoolParameter(this, "NaN if no peak", false);
  const boost::intrusive_ptr<aux::DoubleParameter> mPeakThreshold =
    new aux::DoubleParameter(this, "Peak detection threshold", 0.1);
  const boost::intrusive_ptr<aux::DoubleParameter> mCentroidThreshold =
    new aux::DoubleParameter(this, "Centroid detection threshold", 0.1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<PositionOfMaximum>(
  {"lirka.processing.steps.PositionOfMaximum", "Programming", ":/steps/positionofmaximum.svg",
   "Returns the indices (positions in the array) of the MAXIMUM (or other, see below) value of the input tensor.\n"
   "Note: The position of the maximum is always the first (i.e. leftmost, upmost) pixel!\n"
   "You can optionally choose to find the position of the CENTROID (center of mass). The Centroid method "
   "implemented assumes you have an unimodal distribution and that the values of the input are in an appropriate "
   "range, i.e. most of the pixels are of value zero. Note: If many pixels are not exactly zero, this will affect "
   "the result significantly. Use the 'Centroid threshold' parameter in that case to set all values smaller than "
   "that threshold to zero.\n"
   "You can also choose to calculate the position of the CYCLIC MEAN. This is useful if your need to find the mean "
   "for a cyclic variable.\n"
   "Finally, you can also choose to output NaNs in cases where all input values are smaller than the 'Peak "
   "Detection Threshold' so as to be able to catch no-peak situations and process these NaNs afterwards."});
}
}
