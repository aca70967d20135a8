/*
 * Keeps a step's two limits apart and has the step recompute when either changes. Equal limits
 * cause a warning and a raised upper limit instead; that change comes back through the same signal
 * and then recomputes.
 */
#include "processing/IntervalLimits.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Step.h"

namespace lirka::proc
{
IntervalLimits::IntervalLimits(Step* step)
  : mLower(new aux::DoubleParameter(step, "lower limit", 0)),
    mUpper(new aux::DoubleParameter(step, "upper limit", 1))
{
  for (const auto& limit : {mLower, mUpper})
    QObject::connect(limit.get(), &aux::Parameter::valueChanged, step, [this, step] { limitChanged(*step); });
}

void IntervalLimits::limitChanged(Step& step) const
{
  if (lower() != upper())
    return step.recompute();
  // From "a::b::Name" the message takes "Name"; without a colon, rfind() + 1 wraps to 0 and keeps
  // the whole name.
  const std::string className = aux::objectTypeToString(step);
  aux::Singleton<aux::Log>::getInstance()->warning("The lower and upper limit of the "
                                                     + className.substr(className.rfind(':') + 1)
                                                     + " step are equal. The upper limit was now reset.",
                                                   className, "Reset upper limit");
  mUpper->setValue(lower() + 0.1, true); // This leads here again.
}
}
