/*
 * Adds up the time of a run from banked milliseconds and, while the clock runs in RealDT, the wall
 * time since the last banking. stop() and setLoopMode() bank that stretch before they change the
 * state it depends on. The smallest time constant of the present fields is kept apart from this,
 * under a mutex of its own. Signals are sent after these locks are released, so that slots may
 * call the clock again without a deadlock.
 */
#include "auxiliaries/GlobalClock.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/PausableClock.h"
#include "auxiliaries/Settings.h"

#include <algorithm>

namespace lirka::aux
{
namespace
{
constexpr double TAU_WITHOUT_FIELDS = 100;
}

template class Singleton<GlobalClock>;

// The connection is the last member, so it is cut first on destruction, before the members that
// its callback uses are gone.
GlobalClock::GlobalClock()
  : mLoopMode(LoopMode::FakeDT),
    mCurrentMinTau(TAU_WITHOUT_FIELDS),
    mTimeFactorConnection(Singleton<Settings>::getInstance()->connectToGlobalTimeFactorChangedSignal(
      [this](double) { globalTimeFactorChanged(); }))
{}

void GlobalClock::start()
{
  const QWriteLocker locker(&mLock);
  // A second start must not move mLastBanking, or the time since the last banking would be lost.
  if (mIsRunning)
    return;
  mLastBanking = PausableClock::now();
  mIsRunning = true;
}

void GlobalClock::stop()
{
  const QWriteLocker locker(&mLock);
  if (!mIsRunning)
    return;
  // Must come before mIsRunning is cleared, since elapsedMilliseconds() gives 0 for a stopped
  // clock.
  bankElapsedTime();
  mTakenSteps = 0;
  mIsRunning = false;
}

void GlobalClock::reset()
{
  const QWriteLocker locker(&mLock);
  setToZero();
}

bool GlobalClock::isRunning() const
{
  const QReadLocker locker(&mLock);
  return mIsRunning;
}

unit::Time GlobalClock::getTime() const
{
  const QReadLocker locker(&mLock);
  return unit::Time::from_value((mBankedMilliseconds + elapsedMilliseconds()) * 0.001);
}

void GlobalClock::addTime(const unit::Time& time)
{
  const QWriteLocker locker(&mLock);
  // A step of 0.02 s is banked as 20, so 50 of them make 1000, for which getTime() gives 1 s.
  mBankedMilliseconds += time.value() / 0.001;
}

void GlobalClock::setLoopMode(unsigned int loopMode)
{
  {
    const QWriteLocker locker(&mLock);
    bankElapsedTime(); // A running clock goes on from here when it begins or ceases to follow the wall clock.
    if (loopMode == mLoopMode)
    {
      mIsRunning = false;
      setToZero();
    }
    mLoopMode = loopMode;
  }
  mLoopModeChangedSignal(loopMode);
}

double GlobalClock::elapsedMilliseconds() const
{
  if (!mIsRunning || mLoopMode != LoopMode::RealDT)
    return 0;
  const auto elapsed = PausableClock::now() - mLastBanking;
  return std::chrono::duration_cast<std::chrono::milliseconds>(elapsed).count();
}

void GlobalClock::bankElapsedTime()
{
  mBankedMilliseconds += elapsedMilliseconds();
  mLastBanking = PausableClock::now();
}

void GlobalClock::setToZero()
{
  mBankedMilliseconds = 0;
  mTakenSteps = 0;
  mLastBanking = PausableClock::now();
  ++mResets;
}

void GlobalClock::globalTimeFactorChanged()
{
  const QWriteLocker locker(&mLock);
  if (mIsRunning)
    mTakenSteps = 0;
}

unsigned int GlobalClock::getNumOfTakenSteps() const
{
  const QReadLocker locker(&mLock);
  return mTakenSteps;
}

void GlobalClock::updateTakenSteps(unsigned int steps)
{
  const QWriteLocker locker(&mLock);
  // Reports of 3, 5 and 4 steps leave 5. One that comes in after stop() is ignored, so a stopped
  // clock keeps a count of 0.
  if (mIsRunning)
    mTakenSteps = std::max(mTakenSteps, steps);
}

void GlobalClock::updateFieldTauMap(boost::weak_ptr<Configurable> field, double tau)
{
  {
    const std::lock_guard<std::mutex> locker(mTauLock);
    mFieldTaus[field] = tau;
  }
  updateCurrentMinTau();
}

// Fields with 20 and 50 give 20; once the first is gone the result is 50, and without either it is
// 100.
void GlobalClock::updateCurrentMinTau()
{
  {
    const std::lock_guard<std::mutex> locker(mTauLock);
    double smallest = std::numeric_limits<double>::infinity();
    // Locking a weak pointer here could make this the last owner of a field, whose destructor calls back.
    for (auto field = mFieldTaus.begin(); field != mFieldTaus.end();)
      if (field->first.expired())
        field = mFieldTaus.erase(field);
      else
        smallest = std::min(smallest, (field++)->second);
    mCurrentMinTau = mFieldTaus.empty() ? TAU_WITHOUT_FIELDS : smallest;
  }
  mCurMinTauChangedSignal();
}

void GlobalClock::AnnouncedTime::set(const unit::Time& time)
{
  // Stored first, so that a slot that calls get() finds the new value.
  seconds = time.value();
  changed(time);
}

Connection GlobalClock::connectToDefaultCPUStepSizeChangedSignal(const TimeSlot& slot)
{
  return mDefaultCPUStepSize.changed.connect(slot);
}

Connection GlobalClock::connectToMinimumComputationTimeChangedSignal(const TimeSlot& slot)
{
  return mMinimumComputationTime.changed.connect(slot);
}

Connection GlobalClock::connectToSimulationStepSizeChangedSignal(const TimeSlot& slot)
{
  return mSimulationStepSize.changed.connect(slot);
}
}
