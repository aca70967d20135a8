#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/NumericParameter.h"

#include <QObject>

namespace lirka::dev::sensors::camera
{
/// One property of a camera, with its value and how it is driven: users set the value in the manual mode only.
class CamProperty : public QObject, public aux::Configurable
{
  Q_OBJECT

public:
  /// The id is a Property, the name that of the configuration.
  explicit CamProperty(unsigned int id = 0, const std::string& name = "property", double minimum = -2147483648.0,
                       double maximum = 2147483647.0, double value = 0, bool isSupported = true,
                       bool isAutoCapable = false, bool isManualCapable = true);

  unsigned int getId() const { return mId; }
  const std::string& getName() const { return mName; }
  double getMinValue() const { return mValue->getLowerLimit(); }
  double getMaxValue() const { return mValue->getUpperLimit(); }
  bool isSupported() const { return mIsSupported; }
  bool isAutoCapable() const { return mIsAutoCapable; }
  bool isManualCapable() const { return mIsManualCapable; }

  double getValue() const { return aux::lockedValue(mValue); }
  /// Values beyond the limits become these.
  void setValue(double value) { mValue->setValue(value); }
  /// A PropertyMode.
  unsigned int getMode() const { return aux::lockedValue(mMode).id(); }
  void setMode(unsigned int mode) { mMode->setValue(mode); }
  /// What the value becomes when the mode is set back to that of the camera.
  void setDefaultValue(double value) { mDefaultValue = value; }

  /// Whether users can change anything.
  void enable() { setEditable(true); }
  void disable() { setEditable(false); }

Q_SIGNALS:
  void propertyValueChanged(unsigned int id, double value);
  void propertyModeChanged(unsigned int id, unsigned int mode);

private:
  void configurationLoaded() override;
  void setEditable(bool isEditable);
  void valueChanged();
  void modeChanged();

  const unsigned int mId;
  const std::string mName;
  const bool mIsSupported;
  const bool mIsAutoCapable;
  const bool mIsManualCapable;
  std::atomic<double> mDefaultValue{128};
  std::atomic<bool> mIsBeingRead{false};
  const boost::intrusive_ptr<aux::DoubleParameter> mValue;
  const boost::intrusive_ptr<aux::EnumParameter> mMode;
};
}
