#include "auxiliaries/VectorParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"
#include "processing/typecheck/Coordinates.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Finds how far a camera has to tilt and pan for it to look at a point. It looks at right angles to the lever on which
/// it is mounted. Points are depth, horizontal position and height, in meters.
class CoordinateToCameraAngles : public MatrixFunction
{
public:
  CoordinateToCameraAngles()
    : MatrixFunction({{"3D allocentric coordinates (m)", typecheck::Coordinates(false)}},
                     "output angles (tilt,pan) in deg")
  {
    changeData([this] { setResult(cv::Mat::zeros(2, 1, CV_32F)); });
    triggerOnChangeOf({mJoint, mLever});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    std::vector<double> joint = mJoint->getValue();
    joint.resize(3);
    const cv::Vec3d point = cv::Vec3d(inputs[0]) - cv::Vec3d(joint.data());
    const double ahead = std::hypot(point[0], point[1]);
    const double tilt = std::asin(mLever->getValue() / std::hypot(ahead, point[2])) - std::atan2(point[2], ahead);
    const double pan = std::atan2(point[1], point[0]);
    return cv::Mat(cv::Vec2f(tilt, pan) * (180 / M_PI)).clone();
  }

  const boost::intrusive_ptr<aux::DoubleVectorParameter> mJoint =
    new aux::DoubleVectorParameter(this, "camera joint translation (depth, horizontal, height in meter)", 3, 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mLever =
    new aux::DoubleParameter(this, "cam distance to tiltjoint (m)", 0);
  /// Nothing depends on it, but files hold it.
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mFrustrumAngle =
    new aux::DoubleVectorParameter(this, "camera frustrum angle (deg)", 2, 45);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<CoordinateToCameraAngles>(
  {"lirka.processing.CoordinateToCameraAngles", "Robotics", ":steps/coordinate_to_camera_angles.svg",
   "Calculates the Tilt and Pan required to center a camera on a given 3D point in space"});
}
}
