/*
 * Sums up the input times the elapsed time, element by element. Each computation takes the shown
 * result or a fresh start value, reads the time step and, if time has passed, moves the state on
 * and keeps the old one in a short history. That history also serves as the mark of a running
 * integration: while it is empty, the start value is worked out anew each time, and restart()
 * returns to this by clearing it. The state is held in doubles between computations, and the
 * output is a rounded copy of it.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/TemporalFunction.h"

#include <deque>

namespace lirka::proc::steps
{
/// Integrates a signal over time, by Euler steps or by a formula of the fifth order.
class NumericalIntegration : public TemporalFunction
{
public:
  NumericalIntegration()
    : TemporalFunction(
      {{"input"}, {INITIAL_STATE, {}, OPTIONAL}, {"delay (optional)", {}, OPTIONAL}, {RESET_SIGNAL, {}, OPTIONAL}},
      "integration result")
  {
    tellOfMisfits("The initial state must have as many rows, columns and channels as the input.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // The initial state may have changed since it was connected.
    const cv::Mat shown = hasBegun() ? getLastResult() : restart(inputs);
    const double step = getTimeStep(inputs[2]);
    // Written as a negation so that a step that is not a number ends here too. Leaving before the
    // history is touched keeps the same moment from being counted twice.
    if (!(step > 0)) // The clock has been reset, or another trigger has come at the same moment.
      return shown;
    // Taken over from the shown matrix only once. Later results are rounded to the output's depth,
    // and reading them back would lose the digits that the doubles keep.
    if (!hasBegun())
      mState = exactly(shown);
    cv::Mat slope = inputs[0];
    // Matrices of different depths cannot be added. The converted slope gets memory of its own, so
    // the input stays as it is.
    if (slope.depth() != mState.depth())
      slope.convertTo(slope, mState.depth());
    // The formula needs the current state and four former ones, so the first four steps after a
    // start are Euler steps and the fifth is the first to use it. The history grows in either
    // mode, so the parameter can be switched on midway.
    const cv::Mat next = mUsesBDF5->getValue() && mFormerStates.size() == MOST_FORMER_STATES
                           ? stepByBDF5(slope, step)
                           : cv::Mat(mState + step * slope);
    // This must come before mState is replaced. The history shares the old matrix without copying
    // it, and the assignment below only points mState to another one.
    mFormerStates.push_front(mState);
    // Drops the oldest state. The minimum matters while there are fewer than four, as a plain
    // resize would fill up with empty matrices.
    mFormerStates.resize(std::min<size_t>(mFormerStates.size(), MOST_FORMER_STATES));
    mState = next;
    cv::Mat result;
    next.convertTo(result, shown.depth());
    return result;
  }

  /// Small steps would lose digits to a large sum of floats, and be wrong by percents after hours.
  static cv::Mat exactly(const cv::Mat& state)
  {
    cv::Mat exact;
    state.convertTo(exact, CV_64F);
    return exact;
  }

  bool hasBegun() const { return !mFormerStates.empty(); }

  cv::Mat stepByBDF5(const cv::Mat& slope, double step) const
  {
    const std::deque<cv::Mat>& former = mFormerStates; // the newest first
    // The weights of the states add up to 137, so a state at rest stays where it is. With slope 1,
    // step 1 and the states 4, 3, 2, 1, 0 the sum is 1200 - 900 + 400 - 75 + 0 + 60 = 685, and 685
    // / 137 = 5.
    return (300 * mState - 300 * former[0] + 200 * former[1] - 75 * former[2] + 12 * former[3] + 60 * step * slope)
           / 137;
  }

  cv::Mat restart(const Matrices& inputs) override
  {
    mFormerStates.clear();
    if (inputs[1].empty())
      return floatZerosLike(inputs[0]);
    cv::Mat state; // Whole numbers would never move, since each step is rounded away.
    // OpenCV numbers its depths so that integers come before CV_32F and CV_64F after it. The
    // maximum thus turns CV_32S into CV_32F and leaves doubles alone.
    inputs[1].convertTo(state, std::max(inputs[1].depth(), CV_32F));
    return state;
  }

  bool beginsWith(const std::string& input) const override { return input == INITIAL_STATE; }
  bool startsAnewOnReset() const override { return mStartsAnewOnReset->getValue(); }

  void inputConnectionChanged(const std::string& name) override
  {
    TemporalFunction::inputConnectionChanged(name);
    if (name == RESET_SIGNAL) // Detectors announce each change of their value.
      changeData([this] {
        // A missing signal counts as 0 and changes nothing.
        if (getNumberInput(RESET_SIGNAL).value_or(0) != 0)
          startAnew();
      });
    if (name == INITIAL_STATE) // Architectures may list it behind the input.
      changeData([this] {
        // A running integration is not disturbed. It takes up the new initial state at its next
        // restart.
        if (!hasBegun())
          startAnew();
      });
  }

  static constexpr const char* INITIAL_STATE = "initial state (optional)";
  static constexpr const char* RESET_SIGNAL = "reset signal (optional)";
  static constexpr size_t MOST_FORMER_STATES = 4;
  const boost::intrusive_ptr<aux::BoolParameter> mStartsAnewOnReset =
    new aux::BoolParameter(this, "initialize on reset", true);
  const boost::intrusive_ptr<aux::BoolParameter> mUsesBDF5 = new aux::BoolParameter(this, "use BDF5", false);
  // Holds a valid state only while the history is not empty, since restart() does not clear it.
  cv::Mat mState;
  std::deque<cv::Mat> mFormerStates;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<NumericalIntegration>(
  {"lirka.processing.steps.NumericalIntegration", "Numerics", ":/steps/numerical_integration.svg",
   "Integrates the input numerically over time, element-wise.\n"
   "Uses Euler Step as a default. Optionally, you can use a BDF5 (backwards differentiation formula fifth order) "
   "method which will yield better results than the Euler step for non-stochastic signals, especially for stiff "
   "differential equations.\n"
   "The initial state input is also optional and will be used when initialzing the state if available. If not, a "
   "zero valued tensor of appropriate size will be the initial state. You can choose to re-initialize the values on "
   "an architecture reset via the corresponding parameter.\n"
   "The delay input is optional and can be used to override the internal estimate of 'dt', the time step, which "
   "comes from the global clock. (Hint: There is a buffer in the Field step which will yields the accurate deltaT "
   "that was used for that field, since actual time steps will differ especially if architectures get large. So use "
   "this input and connect it to the aforementioned deltaT buffer of fields to get precice intergration regarding "
   "the Field as source of a signal.). \n"
   "The optional reset signal input can be used to trigger additional re-initializations (for example from a "
   "ResetDetector step)."});
}
}
