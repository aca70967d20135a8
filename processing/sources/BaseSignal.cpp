#include "processing/sources/BaseSignal.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "processing/matrices.h"

namespace lirka::proc::sources
{
namespace
{
double now() { return aux::globalClock()->getTime().value(); }
}

void BaseSignal::startClock() { mStart = now(); }

/// Steps that compute before this one begin the next run with what it shows now.
void BaseSignal::reset()
{
  startClock();
  show(0);
}

void BaseSignal::configurationLoaded()
{
  Step::configurationLoaded();
  if (getState() != STATE_ACTIVE) // The next cycle of a running one follows the clock.
    changeData([this] { show(0); });
}

void BaseSignal::compute(const Arguments&) { show(now() - mStart); }

void BaseSignal::show(double time)
{
  const double wave = calculateSignal(time + mPhaseShift->getValue(), mPeriod->getValue());
  writable(*mOutput).at<float>(0) = static_cast<float>(mAmplitude->getValue() * wave + mVerticalOffset->getValue());
}
}
