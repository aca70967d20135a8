/*
 * Carries every element of an image or grid into an output whose sizes come from a parameter,
 * while derived steps supply the geometry. For each computation the three angles become a pose,
 * prepare() turns the pose into a projection, and the projection is called for the elements in
 * parallel. The landings are collected first and merged afterwards on one thread, so the cells of
 * the output need no lock.
 */
#include "processing/steps/CameraTransform.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/Singleton.h"
#include "auxiliaries/lockedValue.h"
#include "processing/matrices.h"

#include <cmath>
#include <numeric>

namespace lirka::proc::steps
{
namespace
{
// An input that yields no number counts as 0 degrees.
float angleIn(const cv::Mat& input) { return static_cast<float>(toRadians(firstNumberIn(input).value_or(0))); }

// A vector is tilted first, then panned, then rolled. With all angles 0 the camera looks along x.
// A pan of 90 degrees alone turns the view to y, and a positive tilt alone lowers it.
cv::Matx33f axesAt(float roll, float tilt, float pan)
{
  const cv::Matx33f rolled(1, 0, 0, 0, std::cos(roll), -std::sin(roll), 0, std::sin(roll), std::cos(roll));
  const cv::Matx33f panned(std::cos(pan), -std::sin(pan), 0, std::sin(pan), std::cos(pan), 0, 0, 0, 1);
  const cv::Matx33f tilted(std::cos(tilt), 0, std::sin(tilt), 0, 1, 0, -std::sin(tilt), 0, std::cos(tilt));
  return rolled * panned * tilted;
}

bool canBeSizes(const std::vector<int>& sizes)
{
  // A double, since the product of several int sizes could overflow an int. Negative sizes count
  // as 0, which makes the product 0 and so refuses them.
  double elements = 1;
  for (const int size : sizes)
    elements *= std::max(size, 0);
  return elements >= 1 && elements <= MOST_ELEMENTS;
}
}

double toRadians(double degrees) { return degrees * M_PI / 180; }

CameraTransform::CameraTransform(const char* input, unsigned int dimensionality, const char* output)
  : MatrixFunction({{input, typecheck::Matrix()
                              .addAcceptedDimensionalityRange(dimensionality == 2 ? 0 : dimensionality, dimensionality)
                              .addAcceptedNumberOfChannels(1)},
                    {"camera roll (deg)", {}, OPTIONAL},
                    {"camera tilt (deg)", {}, OPTIONAL},
                    {"camera pan (deg)", {}, OPTIONAL}},
                   output)
{}

void CameraTransform::followSizes(const boost::intrusive_ptr<IntVectorParameter>& parameter, size_t dimensionality)
{
  const auto follow = [this, &sizes = *parameter, dimensionality] {
    std::vector<int> entries = aux::lockedValue(&sizes);
    // Missing entries become 0 and are then refused by canBeSizes(). Surplus ones are dropped.
    entries.resize(dimensionality);
    if (!canBeSizes(entries))
      return aux::Singleton<aux::Log>::getInstance()->warning("The output cannot have the sizes that \""
                                                                + sizes.getName() + "\" holds. It stays as it is.",
                                                              "lirka::proc::steps::CameraTransform", getName());
    changeData([&] {
      mOutputSizes = entries;
      setResult(cv::Mat(mOutputSizes, CV_32F, cv::Scalar(0)));
    });
  };
  onChangeOf({parameter}, follow);
  follow();
}

int CameraTransform::cellAt(const cv::Vec3d& index) const
{
  // Counts row by row: with sizes 4 and 5, the index (2, 3.7) gives 2 * 5 + 3 = 13.
  int cell = 0;
  for (size_t i = 0; i < mOutputSizes.size(); ++i)
  {
    // Negated because comparisons with NaN are false. Testing before the cast also keeps -0.5 from
    // being cut to 0.
    if (!(index[i] >= 0 && index[i] < mOutputSizes[i]))
      return NOWHERE;
    cell = cell * mOutputSizes[i] + static_cast<int>(index[i]);
  }
  return cell;
}

cv::Mat CameraTransform::calculate(const Matrices& inputs)
{
  // The elements are read by a running number below, which needs them without gaps.
  const cv::Mat floats = asFloats(inputs[0]), input = floats.isContinuous() ? floats : floats.clone();
  const float roll = angleIn(inputs[1]), tilt = angleIn(inputs[2]), pan = angleIn(inputs[3]);
  const Projection project = prepare(input, {roll, tilt, pan, axesAt(roll, tilt, pan)});
  const int length = input.size[input.dims - 1];
  mLandings.resize(input.total());
  // Rows are counted through all planes of a grid: with sizes 2, 3 and 4, row 5 is row 2 of plane
  // 1. Each element writes its own landing only.
  cv::parallel_for_(cv::Range(0, static_cast<int>(input.total()) / length), [&](const cv::Range& rows) {
    for (int row = rows.start; row < rows.end; ++row)
      for (int i = 0, element = row * length; i < length; ++i, ++element)
        mLandings[element] =
          project(input.dims == 2 ? cv::Vec3i(row, i, 0) : cv::Vec3i(row / input.size[1], row % input.size[1], i),
                  input.ptr<float>()[element]);
  });
  cv::Mat output(mOutputSizes, CV_32F, cv::Scalar(0));
  for (const Landing& landing : mLandings)
    if (landing.cell != NOWHERE)
    {
      float& nearest = output.ptr<float>()[landing.cell];
      // 0 marks a cell where nothing has landed yet. Landings of 5, 3 and 4 leave 3.
      if (nearest == 0 || landing.value < nearest)
        nearest = landing.value;
    }
  return output;
}
}
