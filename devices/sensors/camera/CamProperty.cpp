/*
 * Keeps the value and the mode of one camera property consistent and reports changes of either by
 * signals. The value is open to users in the manual mode only. While a configuration is being
 * read, both reactions are silent.
 */
#include "devices/sensors/camera/CamProperty.h"

#include "devices/sensors/camera/PropertyMode.h"

namespace lirka::dev::sensors::camera
{
CamProperty::CamProperty(unsigned int id, const std::string& name, double minimum, double maximum, double value,
                         bool isSupported, bool isAutoCapable, bool isManualCapable)
  : mId(id),
    mName(name),
    mIsSupported(isSupported),
    mIsAutoCapable(isAutoCapable),
    mIsManualCapable(isManualCapable),
    mValue(new aux::DoubleParameter(this, "value", value, minimum, maximum)),
    mMode(new aux::EnumParameter(this, "mode", PropertyMode::typePtr(), PropertyMode::BACKEND_DEFAULT))
{
  mMode->setEnabled(PropertyMode::AUTO, isAutoCapable);
  mMode->setEnabled(PropertyMode::MANUAL, isManualCapable);
  mMode->setEnabled(PropertyMode::BACKEND_DEFAULT, isManualCapable);
  mMode->disable(aux::Enum::UNDEFINED); // which a misspelt mode would become
  setEditable(isSupported);
  // Direct connections run the reaction at once, in the thread that changes the parameter.
  connect(mValue.get(), &aux::Parameter::valueChanged, this, &CamProperty::valueChanged, Qt::DirectConnection);
  connect(mMode.get(), &aux::Parameter::valueChanged, this, &CamProperty::modeChanged, Qt::DirectConnection);
}

void CamProperty::setEditable(bool isEditable)
{
  mMode->setConstant(!isEditable);
  mValue->setConstant(!isEditable || getMode() != PropertyMode::MANUAL);
}

void CamProperty::configurationLoaded()
{
  mIsBeingRead = true; // The value belongs to the mode already, and the camera gets both when it is opened.
  Configurable::configurationLoaded();
  mIsBeingRead = false;
  // The mode's own lock records whether users may edit at all. Passing it back keeps that and only
  // adapts the value's lock to the mode just read.
  setEditable(!mMode->isConstant());
}

void CamProperty::valueChanged()
{
  if (!mIsBeingRead)
    Q_EMIT propertyValueChanged(mId, getValue());
}

void CamProperty::modeChanged()
{
  if (mIsBeingRead)
    return;
  // Comes before the mode is reported, so a listener hears of the default value first and of the
  // mode after it.
  if (getMode() == PropertyMode::BACKEND_DEFAULT)
    setValue(mDefaultValue);
  setEditable(!mMode->isConstant());
  Q_EMIT propertyModeChanged(mId, getMode());
}
}

#include "moc_CamProperty.cpp"
