#pragma once

#include "devices/sensors/visual/GrabberChannel.h"

namespace lirka::aux
{
class Grabbable;
}

namespace lirka::dev::sensors::visual
{
/// Shows the picture of one object, with which it is registered while the grabber is open. The object must live until
/// then.
class GrabbableChannel : public GrabberChannel
{
public:
  explicit GrabbableChannel(aux::Grabbable* grabbable = nullptr);
  ~GrabbableChannel() override;

  bool hasGrabbable() const { return mGrabbable; }
  /// Returns false when the object serves another grabber.
  bool registerAtGrabbable();
  /// From then on there is no object any more.
  void forgetGrabbable();
  cv::Mat copyOfPicture() const;

private:
  aux::Grabbable* mGrabbable;
  QReadWriteLock* mLock = nullptr; // the object's own
};
}
