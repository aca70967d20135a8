/*
 * Drives looped triggers through simulated time on a thread of its own. run() gives the thread a
 * copy of the trigger list; the thread prepares the triggers, starts the clock, steps until stop()
 * asks it to end, then lets the triggers quit and stops the clock. Each cycle advances the clock
 * by one step, hands that step to the triggers and waits for all it has begun. mMutex guards
 * starting, stopping and the list for the next run, mNewcomersMutex the triggers that join during
 * a run.
 */
#include "processing/TriggerStepper.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/contains.h"
#include "devices/Component.h"
#include "devices/RunningComponents.h"
#include "processing/LoopedTrigger.h"

#include <future>
#include <iostream>

namespace lirka::proc
{
namespace
{
using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds SHORTEST_STEP(20);

/// By the wall clock. Users can only slow the simulation down to watch it; for speed there is the batch mode.
Clock::duration leastDurationOfStep(const aux::GlobalClock& clock)
{
  // The cap of an hour keeps huge values within the range of the clock's integer duration. A
  // choice of 0.005 s ends up as 20 ms, one of 0.5 s stays 500 ms.
  const std::chrono::duration<double> chosen(std::min(clock.getMinimumComputationTime().value(), 3600.));
  return std::max<Clock::duration>(SHORTEST_STEP, std::chrono::duration_cast<Clock::duration>(chosen));
}

/// Robots live in real time, simulated ones too. Without a pause between the cycles they would obey seconds late.
bool isDrivingRobots()
{
  const std::vector<dev::ComponentPtr> components = dev::RunningComponents::getInstance().list();
  return std::any_of(components.begin(), components.end(),
                     [](const dev::ComponentPtr& component) { return component->getCommander() != nullptr; });
}

/// The simulation goes on whatever happens in one step.
template<class Call> void callContained(const Call& call)
{
  try
  {
    call();
  }
  catch (const std::runtime_error& error)
  {
    std::cout << "Caught an error: " << error.what() << std::endl;
  }
  catch (...)
  {
    std::cout << "Caught something else while running!" << std::endl;
  }
}
}

TriggerStepper::TriggerStepper() : mClock(aux::globalClock()), mRecorder(aux::Singleton<aux::Recorder>::getInstance())
{}

TriggerStepper::~TriggerStepper() { stop(); }

void TriggerStepper::setTriggers(const std::vector<LoopedTriggerPtr>& triggers)
{
  // A running thread has its own copy, so a new list takes effect with the next run().
  const std::lock_guard<std::mutex> guard(mMutex);
  mTriggers = triggers;
}

void TriggerStepper::join(const LoopedTriggerPtr& trigger)
{
  const std::lock_guard<std::mutex> guard(mNewcomersMutex);
  if (mIsRunning)
    mNewcomers.push_back(trigger);
}

void TriggerStepper::run()
{
  const std::lock_guard<std::mutex> guard(mMutex);
  if (mIsRunning)
    return;
  if (mThread.joinable())
    mThread.join();
  // An earlier stop() has left this set; unless it is cleared before the thread starts, the
  // stepping would end at once.
  mStopRequested = false;
  mIsRunning = true; // before the thread exists, so that a second start or a stop right now sees it
  try
  {
    mThread = std::thread([this, triggers = mTriggers] { runFunc(triggers); });
  }
  catch (const std::system_error&)
  {
    mIsRunning = false;
    std::cout << " Starting the Thread did somehow not work!" << std::endl;
  }
}

void TriggerStepper::stop()
{
  // Held while joining, so the stepper thread must not take mMutex, or both would wait forever.
  // That is why it gets its triggers as a copy and newcomers have a mutex of their own. For the
  // same reason no trigger may call this from that thread.
  const std::lock_guard<std::mutex> guard(mMutex);
  mStopRequested = true;
  if (mThread.joinable())
    mThread.join();
}

void TriggerStepper::runFunc(Triggers triggers)
{
  for (const LoopedTriggerPtr& trigger : triggers)
    callContained([&] { trigger->prepareStart(); });
  mClock->start();
  stepUntilStopped(triggers);
  for (const LoopedTriggerPtr& trigger : triggers)
    callContained([&] { trigger->processQuit(); });
  mClock->stop();
  // Clearing the list and the flag under one lock leaves no gap: join() comes either before and is
  // cleared, or after and adds nothing.
  const std::lock_guard<std::mutex> guard(mNewcomersMutex);
  mNewcomers.clear(); // The next run is given all triggers anew.
  mIsRunning = false;
}

void TriggerStepper::stepUntilStopped(Triggers& triggers)
{
  Threads threads;
  while (!mStopRequested)
  {
    startNewcomers(triggers);
    // Taken before the computation, whose time therefore counts: with 20 ms to fill and 15 ms of
    // computing, 5 ms of pause remain.
    const Clock::time_point earliestEnd = Clock::now() + leastDurationOfStep(*mClock);
    callContained([&] { stepTriggers(triggers, threads); });
    mClock->getCycleGate().pass(mStopRequested);
    // Sleeps in slices of at most 20 ms, so that a stop is noticed soon even when a step is to
    // last a second.
    while (!mStopRequested && Clock::now() < earliestEnd && (!mClock->isBatchMode() || isDrivingRobots()))
      std::this_thread::sleep_until(std::min(earliestEnd, Clock::now() + SHORTEST_STEP));
  }
}

void TriggerStepper::startNewcomers(Triggers& triggers)
{
  Triggers newcomers;
  {
    const std::lock_guard<std::mutex> guard(mNewcomersMutex);
    // Swapping empties the list at once, so prepareStart() runs without the lock and join() need
    // not wait for it.
    newcomers.swap(mNewcomers);
  }
  for (const LoopedTriggerPtr& trigger : newcomers)
    if (!aux::contains(triggers, trigger)) // else it was away for a while
    {
      triggers.push_back(trigger);
      callContained([&] { trigger->prepareStart(); });
    }
}

void TriggerStepper::stepTriggers(const Triggers& triggers, Threads& threads)
{
  // Without triggers the clock gets no time added.
  if (triggers.empty())
    return;
  const unit::Time step = mClock->getSimulationStepSize();
  // Held from the advance of the clock until the recording, so whoever takes this mutex meets only
  // whole cycles. The time is added first, so that the triggers compute with the new one.
  const std::lock_guard<std::shared_timed_mutex> guard(mClock->getCycleMutex());
  mClock->addTime(step);
  computeCycle(triggers, threads, step);
  if (const auto recorder = mRecorder.lock())
    recorder->recordCycle();
}

void TriggerStepper::computeCycle(const Triggers& triggers, Threads& threads, unit::Time step)
{
  std::vector<std::future<void>> cycles;
  // Declared after the futures, so it runs before they are destroyed, also when begin() throws.
  // The tasks refer to entries of the trigger list and must not outlive this call.
  const aux::CallOnScopeExit waitForAll([&] {
    for (const std::future<void>& cycle : cycles)
      cycle.wait();
  });
  for (const LoopedTriggerPtr& trigger : triggers)
    if (!trigger->isRunning())
      cycles.push_back(threads[trigger].begin([&trigger, step] { trigger->stepContained(step); }));
}
}
