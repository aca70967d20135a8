#pragma once

#include "devices/sensors/visual/GrabberChannel.h"

namespace lirka::test::dev
{
/// Has nothing but the name of a file, which nobody opens.
class TestChannel : public lirka::dev::sensors::visual::GrabberChannel
{
public:
  explicit TestChannel(const std::string& file = "");

  const boost::intrusive_ptr<aux::FileParameter> file;
};
}
