// Steps that compute over time, held against closed solutions over ten seconds.
#include "auxiliaries/GlobalClock.h"
#include "tests/processing/groups.h"

#include <complex>

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
constexpr double STEP = 0.01; // seconds
constexpr double END = 10;

using Function = std::function<double(double)>;

cv::Mat number(double value) { return cv::Mat_<double>(1, 1, value); }
cv::Mat single(float value) { return cv::Mat_<float>(1, 1, value); }

/// A step whose single number follows a function of time. The clock has been running for a second before.
class Signal
{
public:
  Signal(const std::string& name, const char* output, const Function& value)
    : mStep("lirka.processing.steps." + name),
      mOutput(output),
      mValue(value),
      mInput(number(value(0)))
  {
    // The clock is a singleton that other tests move as well, so each Signal has to begin by
    // setting it back.
    clock().reset();
    clock().addTime(unit::Time::from_value(1));
  }

  StepTester& step() { return mStep; }
  // Kept apart from the constructor so that a test can set parameters and further inputs before
  // the signal arrives.
  void connect() { mStep.input("input", mInput); }

  /// The largest difference from the solution from the given time on.
  double findError(const Function& solution, double start)
  {
    double error = 0;
    // Multiplying the index avoids the rounding errors that adding STEP a thousand times would
    // pile up. The last round is i = 1000, at ten seconds.
    for (int i = 1; i * STEP <= END; ++i)
    {
      // The matrix was handed over once and is overwritten in place, so the step sees the new
      // value without being connected again. It is written before the step computes, hence the
      // result for a time rests on the input at that same time.
      mInput.at<double>(0) = mValue(i * STEP);
      clock().addTime(unit::Time::from_value(STEP));
      mStep.advance(STEP);
      // Earlier results are left out of the comparison, yet the step has to compute them to fill
      // its history.
      if (i * STEP >= start)
        error = std::max(error, std::abs(mStep.output(mOutput).at<double>(0) - solution(i * STEP)));
    }
    return error;
  }

  // Static, so that tests which build no Signal can move the same clock.
  static aux::GlobalClock& clock() { return *aux::Singleton<aux::GlobalClock>::getInstance(); }

private:
  StepTester mStep;
  const char* mOutput;
  Function mValue;
  cv::Mat mInput;
};

double cosine(double time) { return std::cos(time); }
double sine(double time) { return std::sin(time); }
double decay(double time) { return std::exp(-time); }
}

TEST(NumericalIntegration, followsClosedSolutions)
{
  const auto findError = [](const char* usesBDF5, const Function& slope, const Function& solution) {
    Signal signal("NumericalIntegration", "integration result", slope);
    // The integration has to start on the solution, or a constant offset would count as an error
    // from the first step on.
    signal.step().set("use BDF5", usesBDF5).input("initial state (optional)", number(solution(0)));
    signal.connect();
    return signal.findError(solution, 0);
  };
  const auto negativeDecay = [](double time) { return -decay(time); };
  // An Euler step errs by half the step times the change of the slope.
  EXPECT_LT(findError("false", cosine, sine), STEP * 1.01);
  // The cosine changes by at most 2, from 1 to -1, which allows an error of 0.01. This slope rises
  // from -1 towards 0, a change of 1, and so allows 0.005. The extra percent leaves room for terms
  // of higher order.
  EXPECT_LT(findError("false", negativeDecay, decay), STEP / 2 * 1.01);
  // The first four steps are Euler steps, whose errors the formula carries on: 2.25 times the squared step and the
  // curvature of the solution, which the sine starts without.
  EXPECT_LT(findError("true", cosine, sine), 10 * std::pow(STEP, 3));
  // With steps of 0.01 the limits are 1e-5 for the sine and about 2.3e-4 for the decay, both far
  // below the 0.005 of a plain Euler run.
  EXPECT_LT(findError("true", negativeDecay, decay), 2.25 * 1.01 * std::pow(STEP, 2));
}

TEST(NumericalDifferentiation, followsClosedSolutions)
{
  const auto findError = [](const char* usesFivePoints, const Function& value, const Function& slope) {
    Signal signal("NumericalDifferentiation", "differentiated result", value);
    signal.step().set("use five points", usesFivePoints);
    signal.connect();
    // Counting starts with the fifth step, when five values have come in since the start.
    return signal.findError(slope, 5 * STEP);
  };
  const auto negativeDecay = [](double time) { return -decay(time); };
  // A difference of two neighbouring values errs by about half the step times the second
  // derivative. That derivative is at most 1 in size for both functions, so the limit is about
  // 0.005.
  EXPECT_LT(findError("false", sine, cosine), STEP / 2 * 1.01);
  EXPECT_LT(findError("false", decay, negativeDecay), STEP / 2 * 1.01);
  // The one-sided formula over five points errs by a fifth of the step's fourth power times the
  // fifth derivative, here about 2e-9.
  EXPECT_LT(findError("true", sine, cosine), std::pow(STEP, 4) / 5 * 1.05);
  EXPECT_LT(findError("true", decay, negativeDecay), std::pow(STEP, 4) / 5 * 1.05);
}

TEST(ExponentialSmoothing, dampsASineAsTheTransferFunctionOfItsRecurrenceSays)
{
  // At 20 rad/s the sine turns by 0.2 rad in each step, so a period has about 31 samples.
  constexpr double alpha = 0.2, beta = 0.3, frequency = 20; // rad/s
  // The forecast F follows from the input X and the last error by F = G (X - F/z).
  const std::complex<double> delay = std::polar(1.0, -frequency * STEP);
  // Dividing by 1 - 1/z stands for summing up all values so far.
  const std::complex<double> sum = 1.0 / (1.0 - delay);
  // The last error reaches the forecast on two ways: weighted with alpha it is summed up once, and
  // through the trend, weighted with alpha * beta, it is summed up twice.
  const std::complex<double> gain = alpha * sum * (1.0 + beta * sum);
  // This is F = G (X - F/z) solved for F / X.
  const std::complex<double> response = gain / (1.0 + gain * delay);
  Signal signal("ExponentialSmoothing", "forecast", [&](double time) { return std::sin(frequency * time); });
  signal.step().set("data smoothing factor", "0.2").set("trend smoothing factor", "0.3");
  signal.connect();
  // The sine is the imaginary part of a turning pointer; the response scales the pointer and
  // shifts its phase.
  const auto solution = [&](double time) { return std::imag(response * std::polar(1.0, frequency * time)); };
  // The formula describes the settled state. What remains of the start shrinks by the root of 1 -
  // alpha, about 0.89, in each step, so after the 500 steps of the first half nothing measurable
  // is left.
  EXPECT_LT(signal.findError(solution, END / 2), 1e-9);
}

TEST(ExponentialSmoothing, findsBackToAPictureAfterAFlash)
{
  StepTester smoothing("lirka.processing.steps.ExponentialSmoothing");
  // The flash has the value 200, which still fits into a byte, so nothing is cut off by
  // saturation.
  const cv::Mat picture(2, 3, CV_8UC3, cv::Scalar::all(50)), flash = picture * 4;
  smoothing.input("input", picture);
  const auto smooth = [&](const cv::Mat& next, int times) {
    // The new picture is put into the data object that is already connected. The constness has to
    // be cast away for this, but the step keeps its connection and with it its history.
    const auto input = boost::dynamic_pointer_cast<const aux::MatData>(smoothing->getInput("input"));
    boost::const_pointer_cast<aux::MatData>(input)->setData(next);
    for (int i = 0; i < times; ++i)
      smoothing.trigger();
    return smoothing.output("forecast");
  };
  smooth(picture, 5);
  // The flash has to leave a trace first, otherwise the return to the picture below would prove
  // nothing.
  EXPECT_FALSE(equalMatrices(picture, smooth(flash, 30)));
  EXPECT_TRUE(equalMatrices(picture, smooth(picture, 200)));
}

namespace
{
/// Oscillators and the integration that feeds their state back, wired as users do.
cv::Mat findErrorOfLoop(const std::string& oscillator, const std::map<std::string, std::string>& parameters,
                        const cv::Mat& start, const std::function<cv::Mat(double)>& solution)
{
  constexpr double step = 0.001;
  const proc::GroupPtr root = test::createGroup();
  root->create("lirka.processing.steps." + oscillator, "oscillator");
  root->create("lirka.processing.steps.NumericalIntegration", "integration");
  for (const auto& [name, value] : parameters)
    test::stepOf(root, "oscillator")->getParameterAs<aux::DoubleParameter>(name)->setValue(std::stod(value));
  const proc::StepPtr integration = test::stepOf(root, "integration");
  const auto initialState = boost::make_shared<aux::MatData>(start);
  // The delay input carries the same step length as the trigger arguments below.
  const auto delay = boost::make_shared<aux::MatData>(number(step));
  integration->setInput("initial state (optional)", initialState);
  integration->setInput("delay (optional)", delay);
  root->connectSlots("oscillator.state change", "integration.input");
  // This closes the loop. Only the integration is triggered from here on, and the oscillator
  // answers to the new state through the connection. The slope that is integrated thus belongs to
  // the state before, as in an explicit Euler step.
  root->connectSlots("integration.integration result", "oscillator.state");
  const auto state = boost::dynamic_pointer_cast<const aux::MatData>(integration->getOutput("integration result"));
  cv::Mat worst = cv::Mat::zeros(start.size(), CV_32F);
  for (int i = 1; i * step <= END; ++i)
  {
    const auto time = unit::Time::from_value(i * step);
    integration->onTrigger(boost::make_shared<proc::StepTime>(unit::Time::from_value(step), time), proc::TriggerPtr());
    // The largest error is kept for each entry of the state. Start and solution have to be float
    // matrices of the same size, because cv::max does not mix types.
    worst = cv::max(worst, cv::abs(state->getData() - solution(i * step)));
  }
  return worst;
}
}

TEST(HarmonicOscillatorRHS, givesADampedOscillationTogetherWithAnIntegration)
{
  // The damped frequency is the root of 4 - 0.16, about 1.96 rad/s.
  const double damping = 0.8, stiffness = 4, frequency = std::sqrt(stiffness - damping * damping / 4);
  const auto solution = [&](double time) -> cv::Mat {
    const double size = std::exp(-damping / 2 * time), angle = frequency * time;
    // The sine term makes the velocity vanish at the start, to match the initial state (1, 0). The
    // second entry below is the derivative of this position.
    const double position = size * (std::cos(angle) + damping / 2 / frequency * std::sin(angle));
    return (cv::Mat_<float>(2, 1) << position, -size * stiffness / frequency * std::sin(angle));
  };
  // The error goes roughly as 0.002 t exp(-0.4 t). It peaks after 2.5 seconds at about 0.0018 for
  // the position and about twice that for the velocity, whose amplitude is stiffness / frequency,
  // close to 2.
  const cv::Mat error = findErrorOfLoop("HarmonicOscillatorRHS", {{"bank stiffness", "4"}, {"bank damping", "0.8"}},
                                        (cv::Mat_<float>(2, 1) << 1, 0), solution);
  // Euler steps let the amplitude grow by half the step times the stiffness each second, while it decays.
  EXPECT_LT(cv::norm(error, cv::NORM_INF), 0.004);
}

TEST(HopfOscillatorRHS, staysOnItsCircleTogetherWithAnIntegration)
{
  // The radius 2 is the root of alpha = 4, so the start (2, 0) already lies on the circle and the
  // angle grows by omega = 3 each second.
  const auto solution = [](double time) -> cv::Mat {
    return (cv::Mat_<float>(2, 1) << 2 * std::cos(3 * time), 2 * std::sin(3 * time));
  };
  const cv::Mat error = findErrorOfLoop("HopfOscillatorRHS", {{"bank alpha", "4"}, {"bank omega", "3"}},
                                        (cv::Mat_<float>(2, 1) << 2, 0), solution);
  // Euler steps push the state outwards a little each time, but the pull back to the circle keeps
  // this from adding up.
  EXPECT_LT(cv::norm(error, cv::NORM_INF), 0.01);
}

namespace
{
struct Moment
{
  // A reading of the global clock in seconds, not a duration.
  double time;
  float input;
  float expected;
};

// Feeds a fresh step with one number per moment and checks the output after each computation. The
// times have to begin at or after the start and must not decrease.
void expectSequence(const std::string& name, const char* output, const std::vector<Moment>& moments,
                    const std::map<std::string, std::string>& parameters = {}, double start = 0)
{
  aux::GlobalClock& clock = Signal::clock();
  clock.reset();
  clock.addTime(unit::Time::from_value(start));
  StepTester step("lirka.processing.steps." + name);
  for (const auto& [parameter, value] : parameters)
    step.set(parameter, value);
  cv::Mat_<float> input(1, 1, moments.front().input);
  step.input("input", input);
  for (const auto& [time, value, expected] : moments)
  {
    SCOPED_TRACE(name + " at " + std::to_string(time));
    input(0) = value;
    // The clock moves by what is missing to the moment: from 5 to 5.1 by 0.1, and by nothing when
    // the same moment comes twice.
    clock.addTime(unit::Time::from_value(time) - clock.getTime());
    step.trigger();
    EXPECT_TRUE(equalMatrices(single(expected), step.output(output), 1e-4));
  }
}
}

TEST(NumericsSteps, takeTheTimeFromTheGlobalClock)
{
  // Nothing tells how long the first step was when the clock has just begun.
  expectSequence("NumericalIntegration", "integration result", {{0.1, 2, 0}, {0.2, 2, 0.2}, {0.3, 2, 0.4}});
  // A clock that already stood at 5 gives the first step a length of 0.1, so it adds 2 * 0.1. The
  // repeated moment has no length and adds nothing.
  expectSequence("NumericalIntegration", "integration result", {{5.1, 2, 0.2}, {5.1, 2, 0.2}, {5.2, 2, 0.4}}, {}, 5);
  // The first value has no predecessor and gives 0, then follow (1 - 0) / 0.1 and (3 - 1) / 0.1.
  expectSequence("NumericalDifferentiation", "differentiated result", {{0.1, 0, 0}, {0.2, 1, 10}, {0.3, 3, 20}});
  // Steps outside the limits only renew the value from which the next one starts.
  expectSequence("NumericalDifferentiation", "differentiated result",
                 {{0.1, 0, 0}, {0.2, 1, 10}, {0.201, 5, 10}, {0.301, 6, 10}, {2.301, 8, 10}, {2.401, 9, 10}});
  // The times do not matter here. The 6.25 fits a level of 3 and a trend of 2 after two values:
  // the level becomes (4 + 5) / 2 = 4.5, the trend (1.5 + 2) / 2 = 1.75, and the forecast is their
  // sum.
  expectSequence("ExponentialSmoothing", "forecast", {{0.1, 1, 1}, {0.1, 3, 3}, {7, 4, 6.25}},
                 {{"data smoothing factor", "0.5"}, {"trend smoothing factor", "0.5"}});
}

TEST(NumericsSteps, startAnewWhenTheyAreResetOrGetAnotherInputButNotAtEachAnnouncement)
{
  StepTester integration("lirka.processing.steps.NumericalIntegration");
  const auto input = boost::make_shared<aux::MatData>(single(1));
  // The delay input fixes the step length, so the clock plays no part. Each computation adds 0.5
  // times the input to the state, which begins at 7.
  integration.input("delay (optional)", single(0.5)).input("initial state (optional)", single(7));
  integration->setInput("input", input);
  const auto expectNext = [&](float expected) {
    EXPECT_TRUE(equalMatrices(single(expected), integration.trigger().output("integration result")));
  };
  expectNext(7.5);
  integration->setInput("input", input); // as the step before announces a parameter
  expectNext(8);
  integration->callReset();
  expectNext(7.5);
  // With the parameter off, a reset leaves the 7.5 in place and the sum goes on to 8.
  integration.set("initialize on reset", "false")->callReset();
  expectNext(8);
  integration.input("reset signal (optional)", single(0));
  expectNext(8.5);
  // A signal of 1 restarts the integration even though "initialize on reset" is still off.
  integration.disconnect("reset signal (optional)").input("reset signal (optional)", single(1));
  expectNext(7.5);
  // Another input means a new start: 7 + 0.5 * 2 = 8, where going on from 7.5 would give 8.5.
  integration.disconnect("input").input("input", single(2));
  expectNext(8);
}

TEST(NumericalIntegration, beginsWithTheInitialStateWheneverThatCame)
{
  StepTester integration("lirka.processing.steps.NumericalIntegration");
  cv::Mat_<float> state(1, 1, 7.F);
  integration.input("delay (optional)", single(0.5)).input("input", single(1));
  integration.input("initial state (optional)", state);
  // The initial state shows in the output before anything has been computed.
  EXPECT_TRUE(equalMatrices(single(7), integration.output("integration result")));
  state(0) = 3; // as while the user still prepares the run
  // The first computation reads the initial state again and so starts from 3, not from the 7 seen
  // at the connection.
  EXPECT_TRUE(equalMatrices(single(3.5), integration.trigger().output("integration result")));
  integration.disconnect("initial state (optional)").input("initial state (optional)", single(9));
  // Once the integration runs, a new initial state no longer changes the sum: 3.5 + 0.5, and not
  // 9.5.
  EXPECT_TRUE(equalMatrices(single(4), integration.trigger().output("integration result")));
}

TEST(NumericalIntegration, addsSmallStepsToALargeSum)
{
  for (const char* usesBDF5 : {"false", "true"})
  {
    StepTester integration("lirka.processing.steps.NumericalIntegration");
    integration.set("use BDF5", usesBDF5).input("delay (optional)", single(0.02)).input("input", single(1));
    integration.input("initial state (optional)", single(1e5)); // as after a day
    // Near 1e5 neighbouring floats lie 0.0078 apart. A sum kept as a float would turn each 0.02
    // into 0.0234 and reach about 11.7 instead of 10, so the step has to add more precisely than
    // its output shows.
    for (int i = 0; i < 500; ++i)
      integration.trigger();
    EXPECT_TRUE(equalMatrices(single(1e5 + 10), integration.output("integration result"), 0.01));
  }
}

TEST(NumericalDifferentiation, startsAnewWhenTheClockIsReset)
{
  StepTester step("lirka.processing.steps.NumericalDifferentiation");
  cv::Mat_<float> input(2, 3, 0.F);
  step.input("input", input);
  const auto expectNext = [&](float value, float expected) {
    // Assigning a number fills the existing matrix, which the step already holds as its input.
    input = value;
    Signal::clock().addTime(unit::Time::from_value(0.5));
    EXPECT_TRUE(equalMatrices(cv::Mat_<float>(2, 3, expected), step.trigger().output("differentiated result")));
  };
  Signal::clock().reset();
  expectNext(1, 0);
  expectNext(2, 2);
  expectNext(4, 4);
  Signal::clock().reset();
  // The clock now reads 0.5 while the previous value was taken at 1.5. Such a negative length
  // gives no slope, but the new value becomes the base for the next step.
  expectNext(5, 0);

  // With the architecture, the step is reset, too, and counts from its next value on.
  expectNext(5, 0);
  expectNext(6, 2);
  Signal::clock().reset();
  step->callReset();
  expectNext(7, 0);
  expectNext(8, 2);
}

TEST(NumericalDifferentiation, takesStepsAsLongAsItsLimit)
{
  Signal::clock().reset();
  StepTester step("lirka.processing.steps.NumericalDifferentiation");
  cv::Mat_<double> input(1, 1, 0.);
  step.input("input", input);
  for (int i = 1; i <= 50; ++i)
  {
    // Adding 0.002 over and over may leave differences a rounding error below it, and those steps
    // have to count too.
    Signal::clock().addTime(unit::Time::from_value(0.002));
    input(0) = i * i;
    // Neighbouring squares differ by 2i - 1, so the values run 0, 3, 5 up to 99.
    const double change = i == 1 ? 0 : 2 * i - 1;
    // At the end the slope is 49500, where floats are about 0.004 apart, so the tolerance below
    // can only be met in double precision.
    const cv::Mat_<double> result = step.trigger().output("differentiated result"); // which begins as a float
    EXPECT_NEAR(change / 0.002, result(0), 1e-6) << i;
  }
}

TEST(NumericsSteps, takePicturesOfBytes)
{
  cv::Mat picture(2, 3, CV_8UC3, cv::Scalar::all(9));
  StepTester differentiation("lirka.processing.steps.NumericalDifferentiation");
  differentiation.input("delay (optional)", single(0.5)).input("input", picture).trigger();
  // The bytes fall from 9 to 4 within half a second. The slope of -10 needs a signed result with
  // fractions, hence the float matrix with three channels.
  picture = cv::Scalar::all(4);
  EXPECT_TRUE(equalMatrices(cv::Mat(2, 3, CV_32FC3, cv::Scalar::all(-10)),
                            differentiation.trigger().output("differentiated result")));
  StepTester integration("lirka.processing.steps.NumericalIntegration");
  integration.input("delay (optional)", single(0.1)).input("input", picture);
  EXPECT_TRUE(equalMatrices(cv::Mat(2, 3, CV_32FC3, cv::Scalar::all(0.4)),
                            integration.trigger().output("integration result"), 1e-6));
  // The reset discards the 0.4 summed up so far, so the next result is the new initial state 4
  // plus 4 * 0.1.
  integration->callReset();
  integration.input("initial state (optional)", picture);
  EXPECT_TRUE(equalMatrices(cv::Mat(2, 3, CV_32FC3, cv::Scalar::all(4.4)),
                            integration.trigger().output("integration result"), 1e-6));
}
