#include "processing/crashHandling.h"

#include "auxiliaries/PausableClock.h"
#include "auxiliaries/SignalStack.h"
#include "auxiliaries/StackTrace.h"
#include "auxiliaries/StandbyThread.h"
#include "auxiliaries/contains.h"
#include "devices/Component.h"
#include "devices/sensors/visual/Grabber.h"
#include "devices/sensors/visual/VideoWriter.h"

#include <array>
#include <atomic>
#include <csignal>
#include <execinfo.h>
#include <fstream>
#include <iostream>
#include <sstream>
#include <unistd.h>

namespace lirka::proc
{
namespace
{
/// What the thread that has crashed leaves to another one.
struct Fault
{
  void* calls[1 << 19]; // more than fit on a stack
  int callCount;        // 0 as long as there was no fault
  int signal;
  bool isInMainThread;
  const siginfo_t* info;
  const ucontext_t* context;
} fault;

void (*rescue)() = nullptr;

std::string describe(int signal, const siginfo_t& info, const ucontext_t& context)
{
  constexpr long long NEAR = 1 << 16; // bytes beyond the stack, which only an overflow touches
  const long long distance = reinterpret_cast<long long>(info.si_addr) - context.uc_mcontext.gregs[REG_RSP];
  if (signal == SIGSEGV && std::llabs(distance) < NEAR)
    return "EXCEPTION_STACK_OVERFLOW";
  return signal == SIGSEGV || signal == SIGBUS ? "EXCEPTION_ACCESS_VIOLATION"
                                               : "(unknown error type: " + std::to_string(signal) + ")";
}

/// Not open where no file can be made, as in a full or missing home.
std::ofstream openReport(std::string& fileName)
try
{
  std::ofstream report;
  lirka::aux::openCrashFile(report, fileName);
  return report;
}
catch (const std::exception&)
{
  return {};
}

void writeReport()
{
  std::ostringstream report;
  report << "Application crash reason: " << describe(fault.signal, *fault.info, *fault.context) << "\n"
         << lirka::aux::StackTrace(fault.context, fault.calls, fault.callCount) << "\n";
  std::string fileName;
  std::ofstream file = openReport(fileName);
  if (file << report.str() << std::flush)
    std::cout << "A stack trace has been written to " << fileName << std::endl;
  else
    std::cerr << report.str();
}

void rescueWork()
{
  lirka::dev::Component::suppressAllInteraction(true); // A reset would end the brake meanwhile.
  if (rescue)
    rescue();
}

void saveWhatIsLeft()
{
  if (fault.callCount > 0)
    writeReport();
  lirka::dev::sensors::visual::VideoWriter::closeAll();
  if (fault.callCount > 0 && !fault.isInMainThread)
    rescueWork();
  lirka::dev::sensors::visual::Grabber::emergencyCleanup();
}

lirka::aux::StandbyThread* savingThread = nullptr;

constexpr std::array FAULTS{SIGSEGV, SIGABRT, SIGFPE, SIGBUS, SIGILL};
/// By these the process is asked to end. A terminal sends the second one when it is closed.
constexpr std::array REQUESTS{SIGINT, SIGHUP, SIGQUIT, SIGTERM};

/// When one thread crashes, others often follow over the same broken data. They must not end the process before its
/// robots are braked.
void leaveToFirstThread()
{
  static std::atomic<pid_t> first{0};
  pid_t other = 0;
  if (!first.compare_exchange_strong(other, gettid()) && other != gettid())
    for (;;)
      pause();
}

/// Calls through a null pointer or into a deleted object end where no function is, and so nothing would lead on to
/// those who made them.
void returnFromNowhere(const siginfo_t& info, ucontext_t& context)
{
  greg_t& instruction = context.uc_mcontext.gregs[REG_RIP];
  greg_t& stack = context.uc_mcontext.gregs[REG_RSP];
  if (info.si_signo != SIGSEGV || reinterpret_cast<greg_t>(info.si_addr) != instruction)
    return;
  instruction = *reinterpret_cast<greg_t*>(stack) - 1; // within the call, which is followed by other lines
  stack += sizeof(greg_t);
}

void endBy(int signal)
{
  std::signal(signal, SIG_DFL);
  raise(signal);
}

/// Whoever catches exceptions around the code that has crashed must not go on with it.
void handleCrash(int signal, siginfo_t* info, void* data) noexcept
{
  leaveToFirstThread();
  static bool isRescuing = false;
  if (isRescuing) // which has failed, too
    return endBy(signal);
  constexpr unsigned int PATIENCE = 30; // seconds, after which the alarm ends what hangs
  std::signal(SIGALRM, SIG_DFL);
  alarm(PATIENCE);
  lirka::dev::Component::handleCrash(); // before all that may fail in a broken process
  if (lirka::aux::contains(FAULTS, signal))
  {
    auto* const context = static_cast<ucontext_t*>(data);
    returnFromNowhere(*info, *context);
    fault.signal = signal;
    fault.isInMainThread = gettid() == getpid();
    fault.info = info;
    fault.context = context;
    fault.callCount = backtrace(fault.calls, std::size(fault.calls));
  }
  constexpr int PATIENCE_WITH_OTHER = 10;
  if (!savingThread || !savingThread->work(PATIENCE_WITH_OTHER))
    saveWhatIsLeft(); // The other may need a lock that this thread has.
  if (fault.isInMainThread)
  {
    constexpr unsigned int PATIENCE_WITH_RESCUE = 5;
    alarm(PATIENCE_WITH_RESCUE);
    isRescuing = true;
    rescueWork();
  }
  endBy(signal);
}

/// Whoever started the program may have had it ignored, as nohup does.
bool isIgnored(int signal)
{
  struct sigaction present = {};
  sigaction(signal, nullptr, &present);
  return present.sa_handler == SIG_IGN;
}
}

void brakeBefore(int signal)
{
  if (isIgnored(signal))
    return;
  struct sigaction action = {};
  action.sa_sigaction = &handleCrash;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  if (!lirka::aux::contains(FAULTS, signal)) // Whoever asks again does not want to wait.
    action.sa_flags |= static_cast<int>(SA_RESETHAND);
  sigaction(signal, &action, nullptr);
}

namespace
{
/// Long enough for every component to make a step.
void waitForComponents()
{
  timespec time{0, 300'000'000};       // nanoseconds
  while (nanosleep(&time, &time) != 0) // Other signals may come.
    ;
}

/// Robots would drive on while the process stands still. Afterwards architectures see where they are, and go on.
void standStill(int signal)
{
  const int error = errno;
  if (gettid() != getpid()) // The main thread can wait, but that of a component has to tell its device.
  {
    tgkill(getpid(), getpid(), signal);
    errno = error;
    return;
  }
  lirka::dev::Component::suppressAllInteraction(true);
  waitForComponents();
  struct sigaction own = {};
  sigaction(signal, nullptr, &own);
  std::signal(signal, SIG_IGN); // drops those of users who pressed it again, which would stop the process once more
  std::signal(signal, SIG_DFL);
  sigset_t blocked; // among them this signal, as long as it is handled
  sigset_t released;
  sigemptyset(&released);
  sigaddset(&released, signal);
  pthread_sigmask(SIG_UNBLOCK, &released, &blocked);
  raise(signal); // returns when the process goes on
  pthread_sigmask(SIG_SETMASK, &blocked, nullptr);
  sigaction(signal, &own, nullptr);
  lirka::dev::Component::suppressAllInteraction(false);
  errno = error;
}

void handlePauses()
{
  lirka::aux::PausableClock::watch();
  constexpr int CTRL_Z = SIGTSTP;
  if (isIgnored(CTRL_Z))
    return;
  struct sigaction action = {};
  action.sa_handler = &standStill;
  action.sa_flags = SA_RESTART;
  sigaction(CTRL_Z, &action, nullptr);
}
}

void handleFaults()
{
  constexpr size_t SIZE_FOR_RESCUE = 1 << 20;
  static const lirka::aux::SignalStack signalStack(SIZE_FOR_RESCUE);
  if (!savingThread)
    savingThread = new lirka::aux::StandbyThread(&saveWhatIsLeft);
  void* call;
  backtrace(&call, 1); // The first time it loads a library, for which a handler may lack the memory.
  for (const int signal : FAULTS)
    brakeBefore(signal);
  handlePauses();
}

void handleCrashes()
{
  handleFaults();
  for (const int signal : REQUESTS)
    brakeBefore(signal);
  std::signal(SIGPIPE, SIG_IGN); // Nobody may read any more what is written while robots are braked.
}

void rescueWorkBy(void (*function)()) { rescue = function; }
}
