#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/NamedConfigurable.h"
#include "devices/pointers.h"

#include <iosfwd>

namespace lirka::dev
{
/// The connection through which the components of a robot talk to their hardware. Several components may share one.
class Channel : public aux::NamedConfigurable
{
public:
  virtual bool isOpen() const = 0;
  /// Both always run all their hooks: a derived class decides what opening twice means. The destructor closes nothing.
  void open();
  void close();

protected:
  virtual void preOpenHook() {}
  virtual void openHook() = 0;
  virtual void postOpenHook() {}
  virtual void preCloseHook() {}
  virtual void closeHook() = 0;
  virtual void postCloseHook() {}
};

std::ostream& operator<<(std::ostream& stream, const Channel& channel);
std::ostream& operator<<(std::ostream& stream, const ChannelPtr& channel);

using ChannelFactory = aux::FactoryManager<ChannelPtr>;
}

extern template class lirka::aux::FactoryManager<lirka::dev::ChannelPtr>;
extern template class lirka::aux::Singleton<lirka::dev::ChannelFactory>;
