/*
 * Runs a channel's hooks in a fixed order around opening and closing, and remembers for each
 * thread when it last noted a question.
 */
#include "devices/Channel.h"

#include <ostream>

template class lirka::aux::FactoryManager<lirka::dev::ChannelPtr>;
template class lirka::aux::Singleton<lirka::dev::ChannelFactory>;

namespace lirka::dev
{
void Channel::open()
{
  preOpenHook();
  openHook();
  postOpenHook();
}

void Channel::close()
{
  preCloseHook();
  closeHook();
  postCloseHook();
}

namespace
{
// Holds the clock's epoch in a thread that has noted no question.
thread_local Channel::Clock::time_point lastQuestion;
}

Channel::Clock::time_point Channel::getTimeOfLastQuestion() { return lastQuestion; }

void Channel::noteQuestion() { lastQuestion = Clock::now(); }

std::ostream& operator<<(std::ostream& stream, const Channel& channel)
{
  return stream << "Channel @ " << static_cast<const void*>(&channel) << " of type " << aux::objectTypeToString(channel)
                << std::endl;
}

// The pointer must not be null.
std::ostream& operator<<(std::ostream& stream, const ChannelPtr& channel) { return stream << *channel; }
}
