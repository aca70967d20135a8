#pragma once

#include "processing/steps/CameraTransform.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Base of the two steps between a camera's image and a map of all directions from the joint that tilts its head. The
/// rows of the map stand for the angle from straight up to straight down, its columns for that around the head, which
/// looks at the middle one.
class HeadCenteredCamera : public CameraTransform
{
protected:
  HeadCenteredCamera(const char* input, const char* output) : CameraTransform(input, 2, output)
  {
    followSizes(mSizes, 2);
    triggerOnChangeOf({mDistanceToJoint, mFieldOfView, mFocalLength, mSizes});
  }

  cv::Vec3f getPosition(const Pose& pose) const
  {
    return pose.axes * cv::Vec3f(0, 0, static_cast<float>(mDistanceToJoint->getValue()));
  }
  /// How many pixels from the middle of the image a point is seen that lies as far aside as ahead; entry 0 counts the
  /// columns for that, entry 1 the rows.
  float getPixelsAside(size_t entry, int pixels) const
  {
    return static_cast<float>(pixels / (2 * std::tan(toRadians(mFieldOfView->getValue().at(entry)) / 2)));
  }

private:
  const boost::intrusive_ptr<aux::DoubleParameter> mDistanceToJoint =
    new aux::DoubleParameter(this, "cam distance to tiltjoint (m)", 0.097);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mFieldOfView =
    new aux::DoubleVectorParameter(this, "camera frustrum angle (deg)", 2, 90);
  /// The field of view says the same, so this makes no difference. Files hold it.
  const boost::intrusive_ptr<aux::DoubleParameter> mFocalLength =
    new aux::DoubleParameter(this, "camera focal length (m)", 0.01);
  const boost::intrusive_ptr<IntVectorParameter> mSizes = new IntVectorParameter(this, "output sizes", 2, 180);
};
}
