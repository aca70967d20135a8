#pragma once

#include "devices/SerialChannel.h"

namespace lirka::dev::kteam
{
/// The serial line to a K-Team robot. Opening it succeeds only when the robot answers.
class SerialChannel : public dev::SerialChannel
{
public:
  class ConnectionTimeOutException : public aux::ExceptionBase
  {};

protected:
  void postOpenHook() override;
};

using SerialChannelPtr = boost::shared_ptr<SerialChannel>;
}
