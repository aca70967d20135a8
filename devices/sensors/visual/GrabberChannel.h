#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/FileParameter.h"
#include "devices/sensors/visual/VideoWriter.h"

namespace lirka::dev::sensors::visual
{
/// One source of a grabber with its latest image. The grabber alone uses the members and knows their locks.
class GrabberChannel : public virtual aux::Configurable
{
public:
  GrabberChannel();

  cv::Mat image;
  VideoWriter videoWriter;
  std::string information; // about the source, for people
  const boost::intrusive_ptr<aux::FileParameter> snapshotFile;
  const boost::intrusive_ptr<aux::FileParameter> recordFile;
};

using GrabberChannelPtr = boost::shared_ptr<GrabberChannel>;
using GrabberChannelFactory = aux::FactoryManager<GrabberChannelPtr>;

/// Lets configurations create channels of this class.
template<class Channel> bool declareChannel()
{
  return aux::Singleton<GrabberChannelFactory>::getInstance()->registerType<boost::shared_ptr<Channel>>();
}
}

extern template class lirka::aux::FactoryManager<lirka::dev::sensors::visual::GrabberChannelPtr>;
extern template class lirka::aux::Singleton<lirka::dev::sensors::visual::GrabberChannelFactory>;
