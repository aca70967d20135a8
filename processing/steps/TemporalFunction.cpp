/*
 * Keeps functions with a memory in step with their first input and the global clock. Changed
 * connections and computations both lead to followFirstInput(), which compares the input with the
 * one remembered and, if it counts as another, restarts the time measurement and lets restart()
 * supply the result. A reset goes straight to startAnew() and leaves the time alone. Steps that
 * are not looped also start anew after loading, in a postponed call that then triggers them.
 */
#include "processing/steps/TemporalFunction.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "processing/Announcement.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"

#include <cmath>

namespace lirka::proc::steps
{
TemporalFunction::TemporalFunction(const std::vector<MatrixInput>& inputs, const std::string& output, bool isLooped)
  : MatrixFunction(inputs, output, KEEPS_OUTPUT, isLooped)
{}

double TemporalFunction::getElapsedTime()
{
  const double now = aux::globalClock()->getTime().value();
  constexpr double PRECISION = 1e9; // Differences of times are a little off, which limits for them would notice.
  // The exchange stores the new time while it yields the old one, so that each call measures from
  // the call before. Rounding turns 0.3 - 0.2, which is 0.09999999999999998 in doubles, into 0.1.
  return std::round((now - std::exchange(mLastTime, now)) * PRECISION) / PRECISION;
}

double TemporalFunction::getTimeStep(const cv::Mat& given)
{
  // Has to be read before getElapsedTime() overwrites the last time. That call is made even if a
  // number is given, so that a later step without one does not cover the whole time since.
  const bool isStartOfClock = mLastTime == 0;
  const double elapsed = getElapsedTime();
  return firstNumberIn(given).value_or(isStartOfClock ? 0 : elapsed);
}

cv::Mat TemporalFunction::floatZerosLike(const cv::Mat& input)
{
  return input.empty() ? cv::Mat() : cv::Mat(input.dims, input.size.p, CV_32FC(input.channels()), cv::Scalar::all(0));
}

void TemporalFunction::startAnew() { setResult(restart(getMatrices())); }

void TemporalFunction::reset()
{
  if (startsAnewOnReset())
    startAnew();
}

void TemporalFunction::forgetInputs(bool alsoTheirSize)
{
  // Without its size, the result shrinks to a single zero of the same type; otherwise it keeps its
  // shape.
  const auto resultLike = [=](const cv::Mat& last) {
    return alsoTheirSize && !last.empty() ? cv::Mat(cv::Mat::zeros(1, 1, last.type())) : zerosLike(last);
  };
  if (startsAnewOnReset())
    changeData([&] { setResult(resultLike(getLastResult())); });
}

void TemporalFunction::inputConnectionChanged(const std::string& name)
{
  followInput(name);
  changeData([this] { followFirstInput(); });
}

/// Until all is connected and has computed, inputs hold what they never had in the architecture. Steps with threads of
/// their own have not looked at it yet.
void TemporalFunction::configurationLoaded()
{
  MatrixFunction::configurationLoaded();
  if (isLooped())
    return;
  const boost::weak_ptr<aux::Configurable> step = shared_from_this();
  Announcement::postpone([step] {
    if (const auto self = boost::dynamic_pointer_cast<TemporalFunction>(step.lock()))
      self->exceptionWrappedCall(
        [&] {
          self->changeData([&] { self->startAnew(); });
          self->onTrigger(ArgumentsPtr(), TriggerPtr());
        },
        "An exception occurred while the step started", STATE_FAULT);
  });
}

void TemporalFunction::compute(const Arguments& arguments)
{
  followFirstInput(); // A trigger may be faster than the announcement of another size.
  MatrixFunction::compute(arguments);
}

void TemporalFunction::followFirstInput()
{
  const aux::ConstDataPtr input = getFirstInput()->getData();
  const auto matrix = boost::dynamic_pointer_cast<const aux::MatData>(input);
  const bool hasOtherShape = mFirstShape.follow(matrix ? matrix->getData() : cv::Mat());
  // The same shape suffices if the step continues with other inputs. If not, it must also be the
  // same data object.
  if (!hasOtherShape && (mContinuesWithOthers || mFirstInput.lock() == input))
    return;
  mFirstInput = input;
  // Called only to set the last time, so that the next step is measured from this restart.
  getElapsedTime();
  startAnew();
}
}
