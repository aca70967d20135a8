#include "devices/sensors/visual/GrabbableGrabber.h"

#include "auxiliaries/Grabbable.h"
#include "devices/sensors/visual/GrabbableChannel.h"

namespace lirka::dev::sensors::visual
{
GrabbableGrabber::GrabbableGrabber(aux::Grabbable* grabbable, const std::string& name)
  : Grabber(name, boost::make_shared<GrabbableChannel>(grabbable))
{}

GrabbableGrabber::GrabbableGrabber(aux::Grabbable* first, aux::Grabbable* second, const std::string& name)
  : Grabber(name, boost::make_shared<GrabbableChannel>(first), boost::make_shared<GrabbableChannel>(second))
{}

GrabbableGrabber::~GrabbableGrabber() { doCleanUp(); }

void GrabbableGrabber::onCreateGrabber()
{
  for (unsigned int i = 0; i < getNumChannels(); ++i)
  {
    const auto channel = getChannelAs<GrabbableChannel>(i);
    if (!channel->hasGrabbable())
      LIRKA_THROW(CreateGrabberException,
                  copyOfName() + ": Channel " + std::to_string(i) + " has nothing to grab from");
    if (!channel->registerAtGrabbable())
      LIRKA_THROW(
        CreateGrabberException,
        "Error while register the grabber in the grabbable object (perhaps already an other grabber active?)");
  }
}

void GrabbableGrabber::onCleanUp()
{
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (const auto channel = boost::dynamic_pointer_cast<GrabbableChannel>(getGrabberChannel(i)))
      channel->forgetGrabbable();
}

void GrabbableGrabber::onGrab(unsigned int channel)
try
{
  const auto source = getChannelAs<GrabbableChannel>(channel);
  if (!source->hasGrabbable())
    LIRKA_THROW(aux::NotFoundException, "There is nothing to grab from.");
  getImageMat(channel) = source->copyOfPicture();
}
catch (const std::exception& exception)
{
  LIRKA_THROW(GrabberGrabException, "Exception on channel " + std::to_string(channel) + ": " + exception.what());
}

std::string GrabbableGrabber::onGetSourceInfo(unsigned int channel)
{
  return copyOfName() + ": Channel " + std::to_string(channel) + ": " + typeid(aux::Grabbable*).name();
}
}
