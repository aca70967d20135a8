#pragma once

#include "processing/steps/CameraTransform.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Base of the two steps between a camera's image and a grid of the space around a robot: depth, width and height.
/// Pixels of the image stand for equal angles.
class AllocentricCamera : public CameraTransform
{
protected:
  using CameraTransform::CameraTransform;

  cv::Vec3d getPosition(const Pose& pose) const
  {
    const double distance = mDistanceToJoint->getValue();
    if (pose.roll != 0 && distance != 0)
      LIRKA_THROW(aux::UnhandledValueException,
                  "Currently Rolling is only supported if the camera rotated around its own center");
    return entriesOf(*mJoint) + cv::Vec3d(pose.axes * cv::Vec3f(0, 0, static_cast<float>(distance)));
  }
  /// Entry 0 is that of the columns, entry 1 that of the rows.
  double getFieldOfView(size_t entry) const { return toRadians(mFieldOfView->getValue().at(entry)); }

  template<class T> static cv::Vec3d entriesOf(const aux::VectorParameter<T>& parameter)
  {
    const std::vector<T>& entries = parameter.getValue();
    return cv::Vec3d(entries.at(0), entries.at(1), entries.at(2));
  }

  const boost::intrusive_ptr<aux::DoubleVectorParameter> mJoint =
    new aux::DoubleVectorParameter(this, "camera joint translation (depth, horizontal, height in meter)", 3, 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mDistanceToJoint =
    new aux::DoubleParameter(this, "cam distance to tiltjoint (m)", 0);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mFieldOfView =
    new aux::DoubleVectorParameter(this, "camera frustrum angle (deg)", 2, 45);
};
}
