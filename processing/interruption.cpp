#include "processing/interruption.h"

#include "processing/crashHandling.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

namespace lirka::proc
{
namespace
{
std::atomic<int> interruption{0}; // set in whatever thread the signal comes to
int interruptionEvent = -1;       // readable once there was one

bool isRepeatedByUsers(int signal) { return signal == SIGINT || signal == SIGTERM; }

// All of this is safe in a signal handler.
void announceInterruption(int signal)
{
  constexpr unsigned int PATIENCE = 5; // seconds. When the event loop hangs, nobody may be there to ask a second time.
  const int error = errno;
  int none = 0;
  if (interruption.compare_exchange_strong(none, signal))
  {
    brakeBefore(SIGALRM);
    alarm(PATIENCE);
  }
  eventfd_write(interruptionEvent, 1);
  if (isRepeatedByUsers(signal))
    brakeBefore(signal);
  errno = error;
}

void announce(int signal)
{
  struct sigaction action = {}, former = {};
  action.sa_handler = &announceInterruption;
  // The others come again while the program ends: with every line that it writes, or from the shell beside the
  // terminal.
  action.sa_flags = isRepeatedByUsers(signal) ? 0 : SA_RESTART;
  sigaction(signal, nullptr, &former);
  if (former.sa_handler != SIG_IGN)
    sigaction(signal, &action, nullptr);
}
}

int announceInterruptions(std::initializer_list<int> signals)
{
  interruptionEvent = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  for (const int signal : signals)
    announce(signal);
  return interruptionEvent;
}

int getInterruption() { return interruption; }
}
