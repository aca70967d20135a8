/*
 * Gives a grabber channel a file name parameter and declares the channel type during static
 * initialization.
 */
#include "testingUtilities/devices/TestChannel.h"

namespace lirka::test::dev
{
TestChannel::TestChannel(const std::string& file)
  : file(new aux::FileParameter(this, "filename", aux::FileParameter::READ, file))
{}

namespace
{
[[maybe_unused]] const bool declared = lirka::dev::sensors::visual::declareChannel<TestChannel>();
}
}
