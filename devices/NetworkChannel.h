#pragma once

#include "auxiliaries/NumericParameter.h"
#include "devices/Channel.h"

namespace lirka::dev
{
/// Base of channels that reach their device over a network: it holds the address, derived classes the socket.
class NetworkChannel : public Channel
{
public:
  const std::string& getIPAddress() const { return mIPAddress->getValue(); }
  unsigned int getPort() const { return mPort->getValue(); }

protected:
  void setIPAddress(const std::string& address) { mIPAddress->setValue(address, true); }
  void setPort(unsigned int port) { mPort->setValue(port, true); }

private:
  const boost::intrusive_ptr<aux::StringParameter> mIPAddress{
    new aux::StringParameter(this, "ip address", "127.0.0.1")};
  const boost::intrusive_ptr<aux::UIntParameter> mPort{new aux::UIntParameter(this, "port", 10000, 0, 65535)};
};
}
