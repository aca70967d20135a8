#pragma once

#include "devices/sensors/visual/GrabberChannel.h"

namespace lirka::dev::sensors::visual
{
/// Shows one picture file.
class PictureChannel : public GrabberChannel
{
public:
  explicit PictureChannel(const std::string& file = "");

  const boost::intrusive_ptr<aux::FileParameter> file;
};
}
