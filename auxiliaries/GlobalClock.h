#pragma once

#include "auxiliaries/CycleGate.h"
#include "auxiliaries/LazySignal.h"
#include "auxiliaries/Singleton.h"
#include "units/Units.h"

#include <QReadWriteLock>
#include <boost/signals2/connection.hpp>
#include <boost/signals2/signal.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>
#include <chrono>
#include <map>
#include <mutex>
#include <shared_mutex>

namespace lirka::aux
{
class Configurable;

/// The time of an architecture's run, and the settings that its triggers share.
/// Reached through globalClock(), from any thread.
///
/// In the loop mode "real deltaT" the clock follows the wall clock while it runs. In every other mode only addTime()
/// moves it. Setters announce a value even when it stays the same, in the calling thread and without any lock.
class GlobalClock
{
public:
  using TimeSlot = boost::function<void(unit::Time)>;

  void start();
  void stop();
  /// Back to 0; a running clock runs on.
  void reset();
  /// How often it has gone back to 0, which tells equal times apart.
  unsigned int countResets() const { return mResets; }
  bool isRunning() const;
  unit::Time getTime() const;
  void addTime(const unit::Time& time);
  /// Held for a cycle of simulated time and for a reset, in which the time is new while what has not computed yet shows
  /// the last one.
  std::shared_timed_mutex& getCycleMutex() { return mCycleMutex; }
  /// Passed after each of these cycles.
  CycleGate& getCycleGate() { return mCycleGate; }

  /// The id of a LoopMode.
  unsigned int getLoopMode() const { return mLoopMode; }
  /// Setting the present mode again stops the clock and resets it.
  void setLoopMode(unsigned int loopMode);
  /// Whether the trigger stepper steps as fast as it can.
  bool isBatchMode() const { return mIsBatchMode; }
  void setBatchMode(bool isBatchMode) { mIsBatchMode = isBatchMode; }

  /// The step size of looped triggers that have none of their own.
  unit::Time getDefaultCPUStepSize() const { return mDefaultCPUStepSize.get(); }
  void setDefaultCPUStepSize(unit::Time time) { mDefaultCPUStepSize.set(time); }
  unit::Time getMinimumComputationTime() const { return mMinimumComputationTime.get(); }
  void setMinimumComputationTime(unit::Time time) { mMinimumComputationTime.set(time); }
  /// What one step of the trigger stepper adds to the time.
  unit::Time getSimulationStepSize() const { return mSimulationStepSize.get(); }
  void setSimulationStepSize(unit::Time time) { mSimulationStepSize.set(time); }

  /// The most steps that a trigger has reported since the clock was started or reset.
  unsigned int getNumOfTakenSteps() const;
  void updateTakenSteps(unsigned int steps);

  /// Enters the time constant of a neural field.
  void updateFieldTauMap(boost::weak_ptr<Configurable> field, double tau);
  /// Forgets fields that are gone. Fields call this from their destructors.
  void updateCurrentMinTau();
  /// The smallest time constant of all present fields, 100 when there is none.
  double getCurrentMinTau() const { return mCurrentMinTau; }

  Connection connectToDefaultCPUStepSizeChangedSignal(const TimeSlot& slot);
  Connection connectToMinimumComputationTimeChangedSignal(const TimeSlot& slot);
  Connection connectToSimulationStepSizeChangedSignal(const TimeSlot& slot);
  Connection connectToLoopModeChangedSignal(const boost::function<void(unsigned int)>& slot)
  {
    return mLoopModeChangedSignal.connect(slot);
  }
  Connection connectToCurMinTauChangedSignal(const Callback<>& slot) { return mCurMinTauChangedSignal.connect(slot); }

private:
  friend class Singleton<GlobalClock>;
  GlobalClock();

  struct AnnouncedTime
  {
    explicit AnnouncedTime(double seconds) : seconds(seconds) {}
    unit::Time get() const { return unit::Time::from_value(seconds); }
    void set(const unit::Time& time);

    std::atomic<double> seconds;
    boost::signals2::signal<void(unit::Time)> changed;
  };

  void globalTimeFactorChanged();
  double elapsedMilliseconds() const;
  void bankElapsedTime();
  void setToZero();

  // Guards the time and the count of steps, and each change of the loop mode.
  mutable QReadWriteLock mLock;
  bool mIsRunning = false;
  std::chrono::steady_clock::time_point mLastBanking;
  // Step sizes are mostly whole milliseconds, which add up without rounding errors.
  double mBankedMilliseconds = 0;
  unsigned int mTakenSteps = 0;
  std::atomic<unsigned int> mResets{0};
  std::atomic<unsigned int> mLoopMode;
  std::atomic<bool> mIsBatchMode{false};
  std::shared_timed_mutex mCycleMutex;
  CycleGate mCycleGate;

  AnnouncedTime mDefaultCPUStepSize{0.02};
  AnnouncedTime mMinimumComputationTime{0};
  AnnouncedTime mSimulationStepSize{0.02};
  LazySignal<void(unsigned int)> mLoopModeChangedSignal;

  std::mutex mTauLock;
  std::map<boost::weak_ptr<Configurable>, double> mFieldTaus;
  std::atomic<double> mCurrentMinTau;
  LazySignal<void()> mCurMinTauChangedSignal;

  boost::signals2::scoped_connection mTimeFactorConnection;
};

extern template class Singleton<GlobalClock>;
inline boost::shared_ptr<GlobalClock> globalClock() { return Singleton<GlobalClock>::getInstance(); }
}
