#include "devices/sensors/visual/PictureChannel.h"

namespace lirka::dev::sensors::visual
{
PictureChannel::PictureChannel(const std::string& file)
  : file(new aux::FileParameter(this, "filename", aux::FileParameter::READ, file))
{}

namespace
{
[[maybe_unused]] const bool declared = declareChannel<PictureChannel>();
}
}
