/*
 * Maps the pixels of a distance image to cells of a three-dimensional grid with its own origin and
 * scale. prepare() works out once per image what all pixels share, the slopes of the viewing rays
 * and the camera's place relative to the grid's origin. The function it returns then turns one
 * pixel and its distance into a cell, which it marks with 1.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/AllocentricCamera.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Marks the places around a robot where its camera sees something.
class DistanceImageCoordinateTransform : public AllocentricCamera
{
public:
  DistanceImageCoordinateTransform() : AllocentricCamera("distance image", 2, "allocentric representation")
  {
    followSizes(mSizes, 3);
    triggerOnChangeOf({mJoint, mDistanceToJoint, mFieldOfView, mSizes, mCellsPerMeter, mOrigin});
  }

private:
  Projection prepare(const cv::Mat& image, const Pose& pose) const override
  {
    const std::vector<float> aside = slopesOf(image.cols, getFieldOfView(0));
    const std::vector<float> down = slopesOf(image.rows, getFieldOfView(1));
    const cv::Vec3d camera = getPosition(pose) - entriesOf(*mOrigin), cellsPerMeter = entriesOf(*mCellsPerMeter);
    // Captures copies, since the slopes are locals of prepare() and the function outlives them.
    return [=](const cv::Vec3i& pixel, float distance) -> Landing {
      // The entry ahead is 1, so the distance counts along the viewing axis and not along the
      // slanted ray. Rows count downwards, hence the minus.
      const cv::Vec3f ray(1, aside[pixel[1]], -down[pixel[0]]);
      // A camera 0.5 m from the origin that sees a point 1 m further along the same axis gives
      // (0.5 + 1) * 50 = 75 at 50 cells per metre.
      const cv::Vec3d index = (camera + cv::Vec3d(pose.axes * (ray * distance))).mul(cellsPerMeter);
      return {cellAt({std::round(index[0]), std::round(index[1]), std::round(index[2])}), 1};
    };
  }

  /// How far aside a point is seen at each pixel of a line through the image, relative to its distance ahead.
  static std::vector<float> slopesOf(int pixels, double fieldOfView)
  {
    std::vector<float> slopes(pixels);
    // Pixels are evenly spaced in angle, not in slope. With 4 pixels and a field of pi / 2, pixel
    // 0 lies at -pi / 4 and has slope -1, while pixel 2 looks straight ahead.
    for (int i = 0; i < pixels; ++i)
      slopes[i] = static_cast<float>(std::tan((i - pixels / 2) * fieldOfView / pixels));
    return slopes;
  }

  const boost::intrusive_ptr<IntVectorParameter> mSizes = new IntVectorParameter(this, "output sizes", 3, 100);
  const boost::intrusive_ptr<IntVectorParameter> mCellsPerMeter =
    new IntVectorParameter(this, "field unit per meter", 3, 50);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mOrigin =
    new aux::DoubleVectorParameter(this, "output translation (m)", 3, 0);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<DistanceImageCoordinateTransform>(
  {"lirka.processing.DistanceImageCoordinateTransform", "Image Processing",
   ":steps/distance_image_coordinate_transform.svg",
   "Transforms a Distance Image into an allocentric coordinate frame depending on the source camera's pan and tilt."});
}
}
