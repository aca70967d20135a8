/*
 * Hands its input on while testing it for being empty, NaN or infinite, and outputs the
 * replacement instead of a faulty input if there is one. findFault() picks the flag that belongs
 * to the fault, and remember() sets it and announces the change. A flag outlasts its fault until
 * it is cleared, for instance by a reset, a start or, if so set, the next input without a fault.
 */
#include "processing/steps/NaNCheck.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/ParameterTemplate.h"
#include "processing/ElementDeclarationTemplate.h"

namespace lirka::proc::steps
{
NaNCheck::NaNCheck()
  : MatrixFunction({{"input"}, {"replacement (optional)", {}, OPTIONAL}}, "output", CLEARS_OUTPUT),
    mChecksForNaN(new aux::BoolParameter(this, "check for NaN?", true)),
    mChecksForInf(new aux::BoolParameter(this, "check for Inf?", true)),
    mChecksForEmpty(new aux::BoolParameter(this, "check for Empty?", true)),
    mForgetsByItself(new aux::BoolParameter(this, "automatically reset", false))
{}

void NaNCheck::compute(const Arguments&)
{
  if (getMatrixInput("input"))
    setResult(calculate(getMatrices())); // also of an empty matrix
}

cv::Mat NaNCheck::calculate(const Matrices& inputs)
{
  const cv::Mat &input = inputs[0], &replacement = inputs[1];
  if (Flag* const fault = findFault(input))
  {
    remember(*fault, true);
    return replacement.empty() ? input : replacement;
  }
  // Asking the flags first spares listeners three signals for each good input.
  if (mForgetsByItself->getValue() && (mCaughtNaN || mCaughtInf || mCaughtEmpty))
    forgetAll();
  return input;
}

NaNCheck::Flag* NaNCheck::findFault(const cv::Mat& input)
{
  // Decided before the norm is taken. With this check off, an empty matrix counts as faultless.
  if (input.empty())
    return mChecksForEmpty->getValue() ? &mCaughtEmpty : nullptr;
  // A NaN among the elements makes the sum of squares NaN, and an infinite one without any NaN
  // makes it infinite. So one input raises one flag at most.
  const double norm = cv::norm(input); // One pass finds everything that is not finite.
  if (mChecksForNaN->getValue() && std::isnan(norm))
    return &mCaughtNaN;
  return mChecksForInf->getValue() && norm > std::numeric_limits<float>::max() ? &mCaughtInf : nullptr;
}

void NaNCheck::inputConnectionChanged(const std::string& name)
{
  followInput(name);
  if (name == "input")
    changeData([this] { compute(Arguments()); }); // although the step may be barred from computing with this input
}

void NaNCheck::forgetAll()
{
  for (Flag* const flag : {&mCaughtNaN, &mCaughtInf, &mCaughtEmpty})
    remember(*flag, false);
}

void NaNCheck::remember(Flag& flag, bool isCaught)
{
  // The flag changes at once; only the signal may wait. It is sent even if the flag already had
  // this value.
  flag = isCaught;
  const auto tell = [this] { Q_EMIT caughtNaNChangedSignal(); };
  if (!getSlotLock().postpone(tell)) // Listeners may want the data that is locked.
    tell();
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<NaNCheck>(
  {"lirka.processing.steps.NaNCheck", "Programming", ":/steps/nan_check.svg",
   "If any entry in 'input' is NaN OR Infinite OR empty, give a visual clue. The visual clue will remain until you "
   "reset the step.\n"
   "You can also determine how to replace the input 'input' by the optional input 'replacement'.\n"
   "You can also select a subset of the above checking conditions."});
}
}

#include "moc_NaNCheck.cpp"
