#pragma once

#include "devices/sensors/visual/GrabberChannel.h"

#include <memory>

namespace lirka::dev::sensors::visual
{
class VideoReader;

/// Plays one video file.
class VideoChannel : public GrabberChannel
{
public:
  explicit VideoChannel(const std::string& file = "");
  ~VideoChannel() override;

  const boost::intrusive_ptr<aux::FileParameter> file;
  std::shared_ptr<VideoReader> reader; // none while the grabber is closed
};
}
