/*
 * Sizes the picture's matrix by two parameters, 2 x 2 until a configuration says otherwise.
 */
#include "devices/Camera.h"

namespace lirka::dev
{
Camera::Camera()
  : mPictureSizeX(new aux::UIntParameter(this, "pictureSizeX", 2)),
    mPictureSizeY(new aux::UIntParameter(this, "pictureSizeY", 2))
{
  installMeasurementType(PICTURE, "Camera Picture");
  setMeasurementDimensionality(PICTURE, getPictureSizes());
}

void Camera::readConfiguration(const aux::ConfigurationNode& node)
{
  Sensor::readConfiguration(node);
  // After the base class has read the parameters, since the sizes come from them.
  setMeasurementDimensionality(PICTURE, getPictureSizes());
}
}
