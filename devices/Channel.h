#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/NamedConfigurable.h"
#include "devices/pointers.h"

#include <chrono>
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

  using Clock = std::chrono::steady_clock;
  /// When the calling thread last sent something to any device: it may have had to wait for others on a shared line.
  static Clock::time_point getTimeOfLastQuestion();

protected:
  /// For derived classes whose components measure how fast something changes.
  static void noteQuestion();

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
