#include "processing/gui/crashHandling.h"

#include "auxiliaries/StackTrace.h"
#include "devices/Component.h"
#include "devices/sensors/visual/Grabber.h"

#include <csignal>
#include <fstream>
#include <iostream>
#include <unistd.h>

namespace lirka::proc::gui
{
namespace
{
void writeReport(int signal, const ucontext_t* context)
{
  std::ofstream report;
  std::string fileName;
  lirka::aux::openCrashFile(report, fileName);
  report << "Application crash reason: " << strsignal(signal) << "\n" << lirka::aux::StackTrace(context) << std::endl;
  std::cout << "A stack trace has been written to " << fileName << std::endl;
}

void handleCrash(int signal, siginfo_t*, void* context)
{
  constexpr unsigned int PATIENCE = 30; // seconds, after which the alarm ends what hangs
  std::signal(SIGALRM, SIG_DFL);
  alarm(PATIENCE);
  lirka::dev::Component::handleCrash(); // before all that may fail in a broken process
  writeReport(signal, static_cast<const ucontext_t*>(context));
  lirka::dev::sensors::visual::Grabber::emergencyCleanup();
  raise(signal); // which ends the process now
}
}

void handleCrashes()
{
  static char stack[1 << 16]; // for the case that the usual one has overflowed
  const stack_t own = {stack, 0, sizeof stack};
  sigaltstack(&own, nullptr);
  struct sigaction action = {};
  action.sa_sigaction = &handleCrash;
  action.sa_flags = static_cast<int>(SA_SIGINFO | SA_ONSTACK | SA_RESETHAND);
  for (const int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGBUS, SIGILL})
    sigaction(signal, &action, nullptr);
}
}
