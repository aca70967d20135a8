/*
 * Converts pixels with distances into directions and distances as seen from the joint that tilts
 * the head. prepare() sets up the camera's geometry once per image, and enter() turns the
 * resulting point into a row, a column and the value to store.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/HeadCenteredCamera.h"

#include <algorithm>
#include <cmath>

namespace lirka::proc::steps
{
/// Enters the distances that a camera sees into a map of directions from its head.
class HeadCenteredTransform : public HeadCenteredCamera
{
public:
  HeadCenteredTransform() : HeadCenteredCamera("distance image", "HeadCentered representation") {}

private:
  Projection prepare(const cv::Mat& image, const Pose& pose) const override
  {
    const cv::Vec3f camera = getPosition(pose);
    const float columns = getPixelsAside(0, image.cols), rows = getPixelsAside(1, image.rows);
    const float middleColumn = image.cols * 0.5F, middleRow = image.rows * 0.5F;
    return [=](const cv::Vec3i& pixel, float distance) {
      // With 100 columns and a field of 90 degrees, columns is 50, so pixel 75 gets the slope (75
      // - 50) / 50 = 0.5.
      const cv::Vec3f ray(1, (pixel[1] - middleColumn) / columns, (middleRow - pixel[0]) / rows);
      // Dividing by the ray's length makes the distance count along the ray itself.
      return enter(camera + pose.axes * ray * (distance / static_cast<float>(cv::norm(ray))));
    };
  }

  Landing enter(const cv::Vec3f& point) const
  {
    const auto distance = static_cast<float>(cv::norm(point));
    // Rounding can lift the quotient just above 1, where acos gives not-a-number.
    const double around = std::atan2(point[1], point[0]), fromAbove = std::acos(std::min(point[2] / distance, 1.F));
    const std::vector<int>& sizes = getOutputSizes();
    // A point straight ahead has the angles pi / 2 and 0, which lead to row 90 and column 90 of a
    // 180 by 180 map. The stored distance is the one from the joint, not from the camera.
    return {cellAt({fromAbove / M_PI * sizes[0], (around + M_PI) / (2 * M_PI) * sizes[1], 0}), distance};
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<HeadCenteredTransform>(
  {"lirka.processing.HeadCenteredTransform", "Image Processing", ":steps/distance_image_coordinate_transform.svg",
   "Transforms a Distance Image into an allocentric coordinate frame depending on the source camera's pan and tilt."});
}
}
