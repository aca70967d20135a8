/*
 * Gives a video channel its parameter for the file to read, and declares the channel's type during
 * static initialization.
 */
#include "devices/sensors/visual/VideoChannel.h"

#include "devices/sensors/visual/VideoReader.h"

namespace lirka::dev::sensors::visual
{
VideoChannel::VideoChannel(const std::string& file)
  : file(new aux::FileParameter(this, "filename", aux::FileParameter::READ, file))
{}

VideoChannel::~VideoChannel() = default;

namespace
{
[[maybe_unused]] const bool declared = declareChannel<VideoChannel>();
}
}
