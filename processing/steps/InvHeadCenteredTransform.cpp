/*
 * Projects a map of distances, whose rows and columns are directions from the head, onto the image
 * plane of a camera. prepare() works out all that is the same for the whole map and returns a
 * function that turns one cell and its distance into a cell of the output and a depth.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/HeadCenteredCamera.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Shows how far ahead of a camera the points lie that a map of directions from its head holds.
class InvHeadCenteredTransform : public HeadCenteredCamera
{
public:
  InvHeadCenteredTransform() : HeadCenteredCamera("Head-Centered Representation", "Cameracentric Output") {}

private:
  Projection prepare(const cv::Mat& map, const Pose& pose) const override
  {
    const cv::Vec3f camera = getPosition(pose);
    // The transpose of a rotation is its inverse, so this leads from the head's axes to the
    // camera's.
    const cv::Matx33f toCamera = pose.axes.t();
    const int height = getOutputSizes()[0], width = getOutputSizes()[1];
    const float columns = getPixelsAside(0, width), rows = getPixelsAside(1, height);
    const double perRow = M_PI / map.rows, perColumn = 2 * M_PI / map.cols;
    return [=](const cv::Vec3i& cell, float distance) -> Landing {
      if (distance == 0 || !std::isfinite(distance))
        return {NOWHERE, 0};
      // Rows run from 0 to pi and columns from -pi to pi. In a map of 180 x 360, cell (90, 180)
      // gives pi / 2 and 0, hence the direction (1, 0, 0).
      const auto fromAbove = static_cast<float>(cell[0] * perRow),
                 around = static_cast<float>(cell[1] * perColumn - M_PI);
      const cv::Vec3f direction(std::cos(around) * std::sin(fromAbove), std::sin(around) * std::sin(fromAbove),
                                std::cos(fromAbove));
      const cv::Vec3f point = toCamera * (direction * distance - camera);
      // Points beside or behind the camera have no image, and the division below needs a positive
      // depth. Written as a negation, the test also drops NaN.
      if (!(point[0] > 0))
        return {NOWHERE, 0};
      // The value is the depth along the camera's first axis, not the distance along the ray.
      return {cellAt({std::floor(height * 0.5F - rows * point[2] / point[0]),
                      std::floor(width * 0.5F + columns * point[1] / point[0]), 0}),
              point[0]};
    };
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<InvHeadCenteredTransform>(
  {"lirka.processing.InvHeadCenteredTransform", "Image Processing", ":steps/distance_image_coordinate_transform.svg",
   "Transforms a Distance Image into an allocentric coordinate frame depending on the source camera's pan and tilt."});
}
}
