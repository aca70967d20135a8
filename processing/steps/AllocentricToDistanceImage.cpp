/*
 * Projects marked cells of a grid around the robot into a camera's image. prepare() works out what
 * all cells share, then returns a function that maps one cell and its value to a pixel and a
 * distance, or to NOWHERE if the cell is too weak or out of view.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/AllocentricCamera.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Shows what a camera would see of the things that are marked around its robot: how far away they are.
class AllocentricToDistanceImage : public AllocentricCamera
{
public:
  AllocentricToDistanceImage() : AllocentricCamera("allocentric representation", 3, "egocentric representation")
  {
    followSizes(mSizes, 2);
    triggerOnChangeOf({mJoint, mDistanceToJoint, mFieldOfView, mSizes, mCellsPerMeter, mOrigin, mThreshold});
  }

private:
  Projection prepare(const cv::Mat&, const Pose& pose) const override
  {
    // Compared as float, like the elements: 0.1f is slightly more than the double 0.1 and would
    // pass a threshold of 0.1.
    const auto threshold = static_cast<float>(mThreshold->getValue());
    const cv::Vec3d origin = entriesOf(*mOrigin) - getPosition(pose), cellsPerMeter = entriesOf(*mCellsPerMeter);
    // The transpose of a rotation is its inverse, so this turns directions in the room into those
    // of the camera.
    const cv::Matx33f toCamera = pose.axes.t();
    const int height = getOutputSizes()[0], width = getOutputSizes()[1];
    const double sideways = getFieldOfView(0), upwards = getFieldOfView(1);
    return [=](const cv::Vec3i& cell, float value) -> Landing {
      // Written as a negation so that NaN is rejected too.
      if (!(value > threshold))
        return {NOWHERE, 0};
      const cv::Vec3f point =
        toCamera
        * cv::Vec3f(cv::Vec3d(cell[0] / cellsPerMeter[0], cell[1] / cellsPerMeter[1], cell[2] / cellsPerMeter[2])
                    + origin);
      const float aside = std::atan(point[1] / point[0]), up = std::atan(point[2] / point[0]);
      // Points behind the camera need the test of point[0]: with two negative coordinates, the
      // quotient gives the same angle as for a point in front.
      if (!(point[0] > 0 && std::abs(aside) <= sideways / 2 && std::abs(up) <= upwards / 2))
        return {NOWHERE, 0};
      // Angles map linearly to pixels: with a width of 100 and a field of 45 degrees, 11.25
      // degrees aside lands in column 75. The value is the straight distance, so 24 m ahead and 7
      // m aside give 25.
      return {
        cellAt({std::floor(height / 2 - up * height / upwards), std::floor(width / 2 + aside * width / sideways), 0}),
        static_cast<float>(cv::norm(point))};
    };
  }

  const boost::intrusive_ptr<IntVectorParameter> mSizes = new IntVectorParameter(this, "output sizes", 2, 100);
  const boost::intrusive_ptr<IntVectorParameter> mCellsPerMeter =
    new IntVectorParameter(this, "allo field unit per meter", 3, 50);
  // Where cell (0, 0, 0) lies, in the same coordinates as the camera joint.
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mOrigin =
    new aux::DoubleVectorParameter(this, "output translation (m)", 3, 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mThreshold =
    new aux::DoubleParameter(this, "allo detection threshold", 0.1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<AllocentricToDistanceImage>(
  {"lirka.processing.AllocentricToDistanceImage", "Image Processing", ":steps/distance_image_coordinate_transform.svg",
   "Transforms an allocentric representation into an egocentric camera frame depending on the camera's pan and tilt."});
}
}
