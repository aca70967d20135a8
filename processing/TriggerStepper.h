#pragma once

#include "auxiliaries/AbandonableThread.h"
#include "processing/pointers.h"
#include "units/Units.h"

#include <atomic>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

namespace lirka::aux
{
class GlobalClock;
class Recorder;
}

namespace lirka::proc
{
/// Runs looped triggers in simulated time: each step advances the global clock and then lets all triggers perform one
/// cycle beside each other.
class TriggerStepper
{
public:
  TriggerStepper();
  virtual ~TriggerStepper();

  /// Those of the next run.
  void setTriggers(const std::vector<LoopedTriggerPtr>& triggers);
  /// Lets a trigger that has come during a run take part in it.
  void join(const LoopedTriggerPtr& trigger);
  /// Does nothing while it runs.
  void run();
  /// Returns when everything has stopped. Not to be called from the stepper's own thread.
  void stop();
  bool isRunning() const { return mIsRunning; }

private:
  using Triggers = std::vector<LoopedTriggerPtr>;
  /// They last for a whole run, since OpenCV keeps some memory for each thread that has ever used it.
  using Threads = std::map<LoopedTriggerPtr, aux::AbandonableThread>;

  void runFunc(Triggers triggers);
  void stepUntilStopped(Triggers& triggers);
  void startNewcomers(Triggers& triggers);
  void stepTriggers(const Triggers& triggers, Threads& threads);
  static void computeCycle(const Triggers& triggers, Threads& threads, unit::Time step);

  // Kept, since a program may end while its architecture still runs.
  const boost::shared_ptr<aux::GlobalClock> mClock;
  const boost::weak_ptr<aux::Recorder> mRecorder; // which then has its recording to finish
  std::mutex mMutex; // guards the thread object and the triggers
  std::thread mThread;
  std::atomic<bool> mStopRequested{false};
  std::atomic<bool> mIsRunning{false};
  Triggers mTriggers;
  std::mutex mNewcomersMutex; // The other one is held by whoever waits for the end of a run.
  Triggers mNewcomers;
};
}
