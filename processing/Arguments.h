#pragma once

#include "units/Units.h"

#include <QReadWriteLock>
#include <boost/noncopyable.hpp>

namespace lirka::proc
{
/// What a trigger hands to every step that it reaches.
class Arguments : public boost::noncopyable
{
public:
  virtual ~Arguments() = default;
  QReadWriteLock* getLock() { return &mLock; }

private:
  QReadWriteLock mLock;
};

/// By how much time a step shall advance, and the time of the global clock at which it was told so.
class StepTime : public Arguments
{
public:
  StepTime(const unit::Time& stepTime, const unit::Time& globalTimeStamp, unsigned int clockResets = 0)
    : mStepTime(stepTime),
      mGlobalTimeStamp(globalTimeStamp),
      mClockResets(clockResets)
  {}

  const unit::Time& getStepTime() const { return mStepTime; }
  const unit::Time& getGlobalTimeStamp() const { return mGlobalTimeStamp; }
  /// Those before the time stamp, which may be the same again after each of them.
  unsigned int countClockResets() const { return mClockResets; }

private:
  unit::Time mStepTime;
  unit::Time mGlobalTimeStamp;
  unsigned int mClockResets;
};
}
