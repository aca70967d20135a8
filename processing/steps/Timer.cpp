#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::steps
{
namespace
{
const char* const RUN_SIGNAL = "run signal (optional)";
const char* const RESET_SIGNAL = "reset signal (optional)";
}

/// Shows for how many seconds the run signal has been on. When that goes off, the time stands still.
class Timer : public Step
{
public:
  Timer()
  {
    declareInput(RUN_SIGNAL, false);
    declareInput(RESET_SIGNAL, false)->setCheck(typecheck::IsMatrix());
  }

private:
  void compute(const Arguments&) override
  {
    if (getNumberInput(RESET_SIGNAL).value_or(0) != 0)
      return reset();
    const double now = aux::globalClock()->getTime().value();
    if (mStart && *mStart > now) // The clock has begun anew, and the timer with it.
      mStart = 0;
    // A timer whose signal has been disconnected goes on as it was.
    if (getNumberInput(RUN_SIGNAL).value_or(mStart ? 1 : 0) == 0)
      mStart.reset();
    else
      show(now - (mStart ? *mStart : mStart.emplace(now)));
  }

  void reset() override
  {
    mStart.reset();
    show(0);
  }

  void show(double time) { writable(*mOutput).at<float>(0) = static_cast<float>(time); }
  void inputConnectionChanged(const std::string&) override { callComputeWithoutTriggering(); }

  const aux::MatDataPtr mOutput = declareMatrixOutput("time", cv::Mat::zeros(1, 1, CV_32F));
  std::optional<double> mStart; // on the global clock, while the timer runs
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Timer>({"lirka.processing.steps.Timer", "Programming", ":/steps/timer.svg",
                         "Outputs the time in s (in global clock time) since the last reset. Use the optional reset "
                         "signal input to trigger additional re-initializations (for example via a ResetDetector)."});
}
}
