/*
 * Opens a camera and brings it and the stored state together. A derived class supplies the opening
 * and its settings; the properties are handled here for all of them. Failing to open throws, while
 * refused values are logged and opening goes on.
 */
#include "devices/sensors/camera/backends/Backend.h"

#include "auxiliaries/Log.h"
#include "devices/sensors/camera/Channel.h"
#include "devices/sensors/camera/Property.h"
#include "devices/sensors/camera/PropertyMode.h"
#include "devices/sensors/camera/Setting.h"
#include "devices/sensors/camera/exceptions.h"

#include <sstream>

namespace lirka::dev::sensors::camera
{
void Backend::createCaptureBackend()
{
  createCaptureObject();
  applySettingsToCamera();
  applyStateToCamera();
  // Comes last, so that reading starts with the settings and properties in place.
  mChannel.getCapture().startReading();
}

void Backend::open(const Capture::Open& open, const std::string& complaint)
{
  if (!mChannel.getCapture().open(open))
    LIRKA_THROW(CreateBackendException, complaint);
}

// Manual values go to the camera. In the other modes the camera's value is stored and becomes the
// default.
void Backend::applyStateToCamera()
{
  Properties& properties = mChannel.getProperties();
  for (const aux::Enum& property : Property::type().list())
  {
    const unsigned int mode = properties.getMode(property);
    if (mode == PropertyMode::MANUAL)
    {
      setPropertyToCamera(property, properties.getProperty(property));
      continue;
    }
    if (mode == PropertyMode::AUTO)
      mChannel.getCapture().setAutomatic(property);
    // Read after the switch to automatic, to get the value that holds from then on.
    const double present = properties.getPropertyFromCamera(property);
    properties.getPropertyObject(property)->setValue(present);
    properties.setDefaultValue(property, present);
  }
}

void Backend::setPropertyToCamera(unsigned int id, double value)
{
  if (value == Properties::NOT_SUPPORTED || value == Properties::BACKEND_DEFAULT
      || mChannel.getCapture().set(id, value))
    return;
  const aux::Enum& setting = Setting::type().get(id);
  std::ostringstream text;
  // The id may be from either table: 9 is found as a setting, 10 is not and is looked up as a
  // property.
  text << "Property " << (setting.id() == id ? setting : Property::type().get(id)).prettyString() << " couldn't set to "
       << value;
  aux::Singleton<aux::Log>::getInstance()->warning(text.str(),
                                                   "lirka::dev::sensors::camera::Backend::setPropertyToCamera()");
}
}
