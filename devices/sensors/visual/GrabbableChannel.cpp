#include "devices/sensors/visual/GrabbableChannel.h"

#include "auxiliaries/Grabbable.h"

#include <utility>

namespace lirka::dev::sensors::visual
{
GrabbableChannel::GrabbableChannel(aux::Grabbable* grabbable) : mGrabbable(grabbable) {}

GrabbableChannel::~GrabbableChannel() { forgetGrabbable(); }

bool GrabbableChannel::registerAtGrabbable() { return (mLock = mGrabbable->registerGrabber()); }

void GrabbableChannel::forgetGrabbable()
{
  aux::Grabbable* const grabbable = std::exchange(mGrabbable, nullptr);
  if (QReadWriteLock* const lock = std::exchange(mLock, nullptr))
    grabbable->deregisterGrabber(lock);
}

cv::Mat GrabbableChannel::copyOfPicture() const
{
  const QReadLocker locker(mLock); // which may be null
  return mGrabbable->grabImage().clone();
}

namespace
{
[[maybe_unused]] const bool declared = declareChannel<GrabbableChannel>();
}
}
