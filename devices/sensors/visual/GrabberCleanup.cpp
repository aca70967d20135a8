#include "auxiliaries/Log.h"
#include "devices/sensors/visual/Grabber.h"
#include "devices/sensors/visual/Instances.h"

#include <csignal>
#include <iostream>
#include <unistd.h>

namespace lirka::dev::sensors::visual
{
Grabber::Grabber(const std::string& name, const std::vector<GrabberChannelPtr>& channels)
  : aux::LoopedThread(unit::Time::from_value(0.02), unit::Time::from_value(0.00001), unit::Time::from_value(0.001),
                      aux::LoopMode::RealDT),
    mChannels(new Channels(this, "channels", channels))
{
  for (const GrabberChannelPtr& channel : channels)
    channel->postConstructor();
  setName(name);
  getParameterAs<aux::StringParameter>("name")->setDefault(name);             // for files that tell none
  mChannels->setAllowedTypes({mChannels->getTypeOfObject(channels.front())}); // It can do nothing with others.
  Instances<Grabber>::add(this);
}

Grabber::~Grabber() { Instances<Grabber>::remove(this); }

void Grabber::doCleanUp()
{
  endThread();
  cleanUpStopped();
}

void Grabber::cleanUpStopped()
{
  if (mIsCleanedUp.exchange(true))
    return;
  stopRecording();
  onCleanUp();
  mIsCreated = false;
}

void Grabber::emergencyCleanup()
{
  aux::Singleton<aux::Log>::getInstance()->message("Emergency Cleanup",
                                                   "lirka::dev::sensors::visual::Grabber::emergencyCleanup()");
  Instances<Grabber>::visitAfterCrash([](Grabber& grabber) {
    grabber.requestStop();
    grabber.wait(unit::Time::from_value(1));
    if (!grabber.isRunning() || grabber.isCurrentThread())
      grabber.cleanUpStopped();
  });
}

void Grabber::installCrashHandler()
{
  for (const int signal : {SIGINT, SIGABRT, SIGSEGV})
    std::signal(signal, &Grabber::interruptSignalHandler);
  aux::Singleton<aux::Log>::getInstance()->message("Crash handler installed",
                                                   "lirka::dev::sensors::visual::Grabber::installCrashHandler()");
}

void Grabber::interruptSignalHandler(int signal)
{
  // Cleaning up may need what the crashed thread holds.
  std::signal(SIGALRM, [](int) { _exit(1); });
  alarm(5);
  const char* const name = signal == SIGINT    ? "SIGINT"
                           : signal == SIGSEGV ? "SIGSEGV"
                           : signal == SIGABRT ? "SIGABRT"
                                               : "UNKNOWN";
  std::cout << "Signal " << name << " (" << signal << ") caught! Terminate program!" << std::endl;
  emergencyCleanup();
  _exit(1);
}
}
