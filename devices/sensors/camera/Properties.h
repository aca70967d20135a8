#pragma once

#include "devices/sensors/camera/CamProperty.h"

namespace lirka::dev::sensors::camera
{
class Capture;

/// All properties of one camera. While the camera is open, those in the manual mode are set there at once.
/// The ids are those of Property.
class Properties : public QObject, public aux::Configurable
{
public:
  explicit Properties(const std::shared_ptr<Capture>& capture);

  // What getProperty() returns in place of a value.
  static constexpr double NOT_SUPPORTED = -1;
  static constexpr double AUTOMATIC = -2;
  static constexpr double BACKEND_DEFAULT = -3;

  double getProperty(unsigned int id) const;
  /// Throws a PropertyNotSetException when the property does not take the value.
  void setProperty(unsigned int id, double value);
  unsigned int getMode(unsigned int id) const { return getPropertyObject(id)->getMode(); }
  unsigned int getPropertyMode(unsigned int id) const { return getMode(id); }
  void setMode(unsigned int id, unsigned int mode) { getPropertyObject(id)->setMode(mode); }
  /// Throws a PropertyNotSetException when there is no such mode.
  void setPropertyMode(unsigned int id, unsigned int mode);
  /// -1 while the camera is closed.
  double getPropertyFromCamera(unsigned int id) const;

  const boost::shared_ptr<CamProperty>& getPropertyObject(unsigned int id) const { return mProperties.at(id); }
  void enableProperty(unsigned int id) { getPropertyObject(id)->enable(); }
  void disableProperty(unsigned int id) { getPropertyObject(id)->disable(); }
  double getMinValue(unsigned int id) const { return getPropertyObject(id)->getMinValue(); }
  double getMaxValue(unsigned int id) const { return getPropertyObject(id)->getMaxValue(); }
  bool isSupported(unsigned int id) const { return getPropertyObject(id)->isSupported(); }
  bool isAutoCapable(unsigned int id) const { return getPropertyObject(id)->isAutoCapable(); }
  bool isManualCapable(unsigned int id) const { return getPropertyObject(id)->isManualCapable(); }
  void setDefaultValue(unsigned int id, double value) { getPropertyObject(id)->setDefaultValue(value); }

private:
  void propertyValueChanged(unsigned int id, double value);
  void propertyModeChanged(unsigned int id, unsigned int mode);
  void setPropertyToCamera(unsigned int id, double value);

  const std::shared_ptr<Capture> mCapture;
  std::map<unsigned int, boost::shared_ptr<CamProperty>> mProperties;
};
}
