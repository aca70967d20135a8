#include "devices/sensors/visual/GrabberChannel.h"

template class lirka::aux::FactoryManager<lirka::dev::sensors::visual::GrabberChannelPtr>;
template class lirka::aux::Singleton<lirka::dev::sensors::visual::GrabberChannelFactory>;

namespace lirka::dev::sensors::visual
{
GrabberChannel::GrabberChannel()
  : snapshotFile(new aux::FileParameter(this, "snapshot file", aux::FileParameter::WRITE, "./snapshot.jpg")),
    recordFile(new aux::FileParameter(this, "record file", aux::FileParameter::WRITE, "./record.avi"))
{}

namespace
{
[[maybe_unused]] const bool declared = declareChannel<GrabberChannel>();
}
}
