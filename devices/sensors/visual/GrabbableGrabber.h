#pragma once

#include "devices/sensors/visual/Grabber.h"

namespace lirka::aux
{
class Grabbable;
}

namespace lirka::dev::sensors::visual
{
/// Grabs what objects of this program draw, such as viewers of 3-D scenes. It forgets them when it is closed: until
/// then they must live.
class GrabbableGrabber : public Grabber
{
public:
  explicit GrabbableGrabber(aux::Grabbable* grabbable = nullptr, const std::string& name = "GrabbableGrabber");
  GrabbableGrabber(aux::Grabbable* first, aux::Grabbable* second, const std::string& name);
  ~GrabbableGrabber() override;

private:
  void onCreateGrabber() override;
  void onCloseGrabber() override { onCleanUp(); }
  void onCleanUp() override;
  void onGrab(unsigned int channel) override;
  std::string onGetSourceInfo(unsigned int channel) override;
};
}
