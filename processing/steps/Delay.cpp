#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/TemporalFunction.h"

#include <algorithm>
#include <deque>

namespace lirka::proc::steps
{
/// Shows the input of some computations ago, and how much time lies between the last two. The first computation shows
/// its own input; what the input was when the delay began fills the time until the second one comes out.
class Delay : public TemporalFunction
{
public:
  Delay() : TemporalFunction({{"input"}}, "output", false)
  {
    copyAnnotations();
    declareSizing({mLength});
    onChangeOf({mLength}, [this] { changeData([this] { adaptToLength(); }); });
  }

private:
  /// One matrix for many steps: users may delay by more than there is memory for.
  struct Run
  {
    cv::Mat matrix;
    size_t steps;
  };

  cv::Mat calculate(const Matrices& inputs) override
  {
    const double elapsed = std::max(0., getElapsedTime()); // The clock may have been reset since.
    writable(*mTimeStep).at<float>(0) = mIsFirst ? 0 : static_cast<float>(elapsed);
    const cv::Mat input = inputs[0].clone();
    if (std::exchange(mIsFirst, false))
      return input;
    const cv::Mat output = mRuns.front().matrix;
    if (--mRuns.front().steps == 0)
      mRuns.pop_front();
    mRuns.push_back({input, 1});
    return output;
  }

  cv::Mat restart(const Matrices& inputs) override
  {
    mIsFirst = true;
    writable(*mTimeStep).setTo(0);
    mRuns = {{inputs[0].clone(), mLength->getValue()}};
    return mRuns.front().matrix;
  }

  /// Drops the newest inputs, or lets the present one come more often.
  void adaptToLength()
  {
    const size_t length = mLength->getValue();
    size_t steps = 0;
    auto run = mRuns.begin();
    for (; run != mRuns.end() && steps < length; ++run)
    {
      run->steps = std::min(run->steps, length - steps);
      steps += run->steps;
    }
    mRuns.erase(run, mRuns.end());
    if (steps < length)
      mRuns.push_back({getMatrices().front().clone(), length - steps});
  }

  const aux::MatDataPtr mTimeStep = declareMatrixOutput("last time step", cv::Mat::zeros(1, 1, CV_32F));
  const boost::intrusive_ptr<aux::UIntParameter> mLength = new aux::UIntParameter(this, "number of time steps", 1, 1);
  std::deque<Run> mRuns = {{cv::Mat(), 1}}; // the oldest first
  bool mIsFirst = true;
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Delay>({"lirka.processing.steps.Delay", "Programming", ":/steps/delay.svg",
                         "Delays an input for exactly one time-step. Also provides the measured actual time "
                         "difference between those two last time-steps."});
}
}
