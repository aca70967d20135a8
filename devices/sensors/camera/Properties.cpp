/*
 * Keeps one CamProperty for each entry of Property's table and carries changes over to the shared
 * Capture. Their signals come back here: a new value goes to the camera in manual mode, while a
 * new mode makes the stored value follow the camera.
 */
#include "devices/sensors/camera/Properties.h"

#include "auxiliaries/Log.h"
#include "devices/sensors/camera/Capture.h"
#include "devices/sensors/camera/Property.h"
#include "devices/sensors/camera/PropertyMode.h"
#include "devices/sensors/camera/exceptions.h"

#include <sstream>

namespace lirka::dev::sensors::camera
{
Properties::Properties(const std::shared_ptr<Capture>& capture) : mCapture(capture)
{
  for (const aux::Enum& kind : Property::type().list())
  {
    const auto property = boost::make_shared<CamProperty>(kind.id(), kind.prettyString());
    mProperties.emplace(kind.id(), property);
    addConfigurableChild(property->getName(), property);
    // Direct, so that the camera has been dealt with before the emit returns.
    connect(property.get(), &CamProperty::propertyValueChanged, this, &Properties::propertyValueChanged,
            Qt::DirectConnection);
    connect(property.get(), &CamProperty::propertyModeChanged, this, &Properties::propertyModeChanged,
            Qt::DirectConnection);
  }
}

double Properties::getProperty(unsigned int id) const
{
  // An id outside Property's table makes the map's at() throw std::out_of_range.
  const CamProperty& property = *getPropertyObject(id);
  if (!property.isSupported())
    return NOT_SUPPORTED;
  switch (property.getMode())
  {
  case PropertyMode::AUTO: return AUTOMATIC;
  case PropertyMode::BACKEND_DEFAULT: return BACKEND_DEFAULT;
  default: return property.getValue();
  }
}

void Properties::setProperty(unsigned int id, double value)
{
  CamProperty& property = *getPropertyObject(id);
  property.setValue(value);
  // A value that was limited or ignored reads back differently. A refusal by the camera is not
  // noticed here, since propertyValueChanged() logs it.
  if (property.getValue() == value)
    return;
  std::ostringstream text;
  text << "Could not set Property " << property.getName() << " to value " << value;
  LIRKA_THROW(PropertyNotSetException, text.str());
}

void Properties::setPropertyMode(unsigned int id, unsigned int mode)
{
  const aux::Enum& wanted = PropertyMode::type().get(mode);
  // The looked-up entry must carry the wanted number; 3, for example, is no mode and throws.
  if (wanted.id() != mode)
    LIRKA_THROW(PropertyNotSetException,
                "Could not set Property " + getPropertyObject(id)->getName() + " to mode " + wanted.prettyString());
  setMode(id, mode);
}

// The open camera

double Properties::getPropertyFromCamera(unsigned int id) const { return mCapture->get(id); }

void Properties::setPropertyToCamera(unsigned int id, double value)
{
  // Markers are no values for a camera. If set() fails, there is nothing to compare either.
  if (value == NOT_SUPPORTED || value == BACKEND_DEFAULT || !mCapture->set(id, value))
    return;
  // A camera may accept a value and still choose another: 50 wanted and 48 read back ends in the
  // exception.
  const double present = getPropertyFromCamera(id);
  if (present == value)
    return;
  std::ostringstream text;
  text << "Property " << getPropertyObject(id)->getName() << " couldn't set to " << value << ". New value: " << present;
  LIRKA_THROW(PropertyNotSetException, text.str());
}

// The exception ends here because Qt does not support slots that throw through a signal.
void Properties::propertyValueChanged(unsigned int id, double value)
try
{
  // In other modes the values were read from the camera and must not be written back.
  if (getMode(id) == PropertyMode::MANUAL)
    setPropertyToCamera(id, value);
}
catch (const PropertyNotSetException& exception)
{
  aux::Singleton<aux::Log>::getInstance()->warning(exception.getMessage(),
                                                   "lirka::dev::sensors::camera::Properties::propertyValueChanged()");
}

void Properties::propertyModeChanged(unsigned int id, unsigned int mode)
{
  if (mode != PropertyMode::MANUAL) // The user's value has ended that.
    mCapture->setAutomatic(id);
  // Read after the switch to automatic. With a closed camera this is -1: going to manual then
  // keeps a stored 40, whereas the other modes pass the -1 on.
  const double present = getPropertyFromCamera(id);
  if (mode != PropertyMode::MANUAL || present != NOT_SUPPORTED) // else the user's value would be lost
    getPropertyObject(id)->setValue(present);
}
}
