#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/matrices.h"
#include "processing/steps/RemembersInputs.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
/// Shows 1 for a moment when the architecture is reset or, with an input, when that is switched on. Steps behind may
/// react to the announcement of each change, as integrations do.
class ResetDetector : public Step, public RemembersInputs
{
public:
  ResetDetector() { declareInput(INPUT, false)->setCheck(typecheck::IsMatrix()); }

  /// Others must be able to see the reset while it is announced, so this is done before the base locks the data.
  void callReset() override
  {
    announce(true, [this] { return !getMatrixInput(INPUT) || isSwitchedOn(); });
    announce(false, [this] { return isSwitchedOn(); });
    Step::callReset();
  }

private:
  void compute(const Arguments&) override
  {
    if (!mIsAnnouncingReset && show(isSwitchedOn()))
      emitOutputPropertiesChangedSignal(OUTPUT);
  }

  void inputConnectionChanged(const std::string&) override
  {
    changeData([this] {
      mIsInputActive = false;
      if (show(isSwitchedOn()))
        emitOutputPropertiesChangedSignal(OUTPUT);
    });
  }

  /// Goes past the base, which leaves announcements to a thread that is computing: the reset would be over by then.
  void announce(bool isReset, const std::function<bool()>& detect)
  {
    bool hasChanged = false;
    changeData([&] {
      mIsAnnouncingReset = isReset;
      mIsInputActive = mIsInputActive && !isReset;
      hasChanged = show(detect());
    });
    if (hasChanged)
      Connectable::emitOutputPropertiesChangedSignal(OUTPUT);
  }

  /// Whether any element has become another number than 0.
  bool isSwitchedOn()
  {
    const aux::ConstMatDataPtr input = getMatrixInput(INPUT);
    if (!input || input->isEmpty())
      return false;
    const bool wasActive = mIsInputActive;
    mIsInputActive = cv::countNonZero(input->getData().reshape(1)) > 0;
    return mIsInputActive && !wasActive;
  }

  /// Returns whether the output has changed.
  bool show(bool isDetected)
  {
    const float value = isDetected ? 1 : 0;
    return std::exchange(writable(*mOutput).at<float>(0), value) != value;
  }

  static constexpr const char* INPUT = "boost signal (optional)";
  static constexpr const char* OUTPUT = "reset detected";
  const aux::MatDataPtr mOutput = declareMatrixOutput(OUTPUT, cv::Mat::ones(1, 1, CV_32F));
  // Guarded by the lock of the output
  bool mIsInputActive = false;
  bool mIsAnnouncingReset = false;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ResetDetector>(
  {"lirka.processing.steps.ResetDetector", "Programming", ":/steps/reset_detector.svg",
   "Emits a scalar one iff a reset was detected and a zero otherwise. Resets occur either when the architecture "
   "resets if no input is provided, or, if the optional input is provided, when any element in that input tensor "
   "changes(!) from zero to non-zero, i.e. a Boost signal is connected and it gets activated."});
}
}
