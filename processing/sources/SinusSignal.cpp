/*
 * Turns time into a sine or cosine that repeats once per period; the base class asks for the
 * values.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/sources/BaseSignal.h"

namespace lirka::proc::sources
{
/// A sine or cosine wave.
class SinusSignal : public BaseSignal
{
private:
  double calculateSignal(double time, double period) const override
  {
    // A time of 0.5 in a period of 2 gives a quarter turn, where the sine is 1 and the cosine
    // about 0.
    const double angle = time / period * 2 * M_PI;
    if (!std::isfinite(angle)) // as with a period of 0, in which nothing can swing
      return 0;
    return mIsCosine->getValue() ? std::cos(angle) : std::sin(angle);
  }

  const boost::intrusive_ptr<aux::BoolParameter> mIsCosine = new aux::BoolParameter(this, "make cos", false);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<SinusSignal>({"lirka.processing.sources.SinusSignal", "Sources", ":/steps/sinus_signal.svg",
                               "Generates a sine signal in time. The Global clock serves as timing signal. You can "
                               "switch the sine to a cosine by a GUI parameter."});
}
}
