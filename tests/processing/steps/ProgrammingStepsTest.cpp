/*
 * Checks a range of small steps, mostly by literal values. Steps whose result follows from one
 * computation share the table ROWS, which a single test walks through: parameters first, then
 * inputs, then a trigger and a comparison. Steps with a memory, such as the delay, the NaN check
 * and the reset detector, have tests of their own that overwrite a connected matrix in place
 * between triggers. The last tests build whole groups, where loops and opened files matter.
 */
#include "processing/steps/NaNCheck.h"

#include "auxiliaries/GlobalClock.h"
#include "tests/processing/groups.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
constexpr float INF = std::numeric_limits<float>::infinity();
// Both special values show whether a step selects or mixes. Zero times infinity is not a number,
// so a binary switch that still formed the weighted sum would spoil the entries of the input it
// has chosen.
const float NOT_A_NUMBER = std::nanf("");

cv::Mat column(std::initializer_list<float> entries) { return cv::Mat_<float>(entries); }
cv::Mat row(std::initializer_list<float> entries) { return column(entries).reshape(1, 1); }
// The entries fill the matrix row by row, so their number has to be a multiple of the count.
cv::Mat rows(int count, std::initializer_list<float> entries) { return column(entries).reshape(1, count); }

// One case of the table: the step to create, what to set and connect, and the output to compare.
struct Row
{
  // The prefix "lirka.processing." is put in front, so steps in the namespace below it bring their
  // own "steps.".
  const char* step; // the end of its identifier
  std::vector<std::pair<const char*, const char*>> parameters;
  std::vector<std::pair<const char*, cv::Mat>> inputs;
  const char* output;
  cv::Mat expected;
};

// These matrices have to stand above ROWS, because the objects of a file are initialized in the
// order of their definitions. With factor b = 2 the entries are read at 0, 0.5, 1, 1.5 and 2;
// halves round up, which gives 1, 2, 2, 3, 3. Reading beyond an end repeats the last entry there.
const cv::Mat ONE_TO_FIVE = column({1, 2, 3, 4, 5});
// The 1 lies in row 0 and column 2, and the expected positions name the row first. It touches the
// border so that a centroid which needs neighbours on both sides would be noticed.
const cv::Mat PEAK_IN_FIRST_ROW = rows(3, {0, 0, 1, 0, 0, 0, 0, 0, 0});
// Each column is one oscillator, with its two state variables below each other. In the harmonic
// case the first row of the change is the velocity, and the second is -stiffness * position -
// damping * velocity: (1, 0) gives (0, -1) and (0, 1) gives (1, -1). Forced to critical damping, a
// stiffness of 4 means a damping of 2 * 2, hence the -4.
const cv::Mat BANK = rows(2, {1, 0, 0, 1}); // two oscillators: (1, 0) and (0, 1)

// The switch gives factor * first + (1 - factor) * second: 0.25 * 1 + 0.75 * 3 = 2.5, and a factor
// of 2 extrapolates to 2 * 1 - 3 = -1. Made binary, any factor but 0 chooses the first input, even
// -0.3. The counts are strict: 0.1 does not exceed a threshold of 0.1, NaN exceeds nothing, and
// infinity does not exceed 1e300, which is beyond the range of a float.
const std::vector<Row> ROWS{
  {"steps.Switch",
   {},
   {{"input 1", row({1, 2})}, {"input 2", row({3, 4})}, {"factor", row({0.25})}},
   "mixture",
   row({2.5, 3.5})},
  {"steps.Switch",
   {},
   {{"input 1", row({1, 2})}, {"input 2", column({3, 5})}, {"factor", row({2})}},
   "mixture",
   row({-1, -1})},
  {"steps.Switch",
   {{"make binary", "true"}},
   {{"input 1", row({1, 2})}, {"input 2", row({3, NOT_A_NUMBER})}, {"factor", row({-0.3})}},
   "mixture",
   row({1, 2})},
  {"steps.Switch",
   {{"make binary", "true"}},
   {{"input 1", row({INF, 2})}, {"input 2", row({3, 4})}, {"factor", row({0})}},
   "mixture",
   row({3, 4})},
  {"steps.Switch", {}, {{"input 2", row({3, 4})}}, "mixture", row({0, 0})},

  {"steps.Count", {}, {{"input", rows(3, {0, 1e-9, 2e-8, -1, 0, 0, 0, 0, 0})}}, "output", row({1})},
  {"steps.Count", {{"threshold", "0.1"}}, {{"input", row({0.1, 0.2, NOT_A_NUMBER, INF})}}, "output", row({2})},
  {"steps.Count", {{"threshold", "1e300"}}, {{"input", row({1, INF})}}, "output", row({0})},
  {"steps.Count", {}, {{"input", cv::Mat(2, 2, CV_8U, cv::Scalar(3))}}, "output", row({4})},
  {"steps.Count", {}, {{"input", cv::Mat(std::vector<int>{5, 5, 5}, CV_32F, cv::Scalar(1))}}, "output", row({125})},
  {"steps.CountLarger", {}, {}, "output", row({0})},

  {"steps.PositionOfMaximum", {}, {{"input", row({0, 3, 7, 7, 1})}}, "output", column({0, 2})},
  {"steps.PositionOfMaximum", {}, {{"input", rows(3, {0, 0, 0, 0, 0, 5, 5, 0, 0})}}, "output", column({1, 2})},
  {"steps.PositionOfMaximum",
   {{"NaN if no peak", "true"}},
   {{"input", row({0, 0.05})}},
   "output",
   column({NOT_A_NUMBER, NOT_A_NUMBER})},
  {"steps.PositionOfMaximum", {{"NaN if no peak", "true"}}, {{"input", row({0, 0.2})}}, "output", column({0, 1})},
  {"steps.PositionOfMaximum", {}, {{"input", row({NOT_A_NUMBER, NOT_A_NUMBER})}}, "output", column({0, 0})},
  {"steps.PositionOfMaximum",
   {{"position type", "Centroid"}},
   {{"input", row({0, 0, 1, 1, 0})}},
   "output",
   column({0, 2})},
  {"steps.PositionOfMaximum",
   {{"position type", "Centroid"}, {"NaN if no peak", "true"}},
   {{"input", PEAK_IN_FIRST_ROW}},
   "output",
   column({0, 2})},
  {"steps.PositionOfMaximum",
   {{"position type", "Centroid"}},
   {{"input", rows(3, {0, 0, 0, 0, 0, 9})}},
   "output",
   column({2, 1})},
  {"steps.PositionOfMaximum",
   {{"position type", "Centroid"}, {"NaN if no peak", "true"}},
   {{"input", row({0.1, 0.1})}},
   "output",
   column({NOT_A_NUMBER, NOT_A_NUMBER})},
  {"steps.PositionOfMaximum",
   {{"position type", "Cyclic Mean"}},
   {{"input", column({0, 1, 0, 0})}},
   "output",
   column({2, 0})},
  {"steps.PositionOfMaximum",
   {{"position type", "Cyclic Mean"}},
   {{"input", column({0, 0, 0})}},
   "output",
   column({0, 0})},

  {"steps.MatrixTypeConverter",
   {{"target type", "UInt8"}},
   {{"matrix", column({-3.2, 0.4, 0.6, 300.7})}},
   "converted matrix",
   cv::Mat_<uchar>({4, 1}, {0, 0, 1, 255})},
  {"steps.MatrixTypeConverter",
   {{"target type", "Int8"}},
   {{"matrix", column({-3.2, 0.4, 0.6, 300.7})}},
   "converted matrix",
   cv::Mat_<schar>({4, 1}, {-3, 0, 1, 127})},
  {"steps.MatrixTypeConverter",
   {},
   {{"matrix", cv::Mat(2, 3, CV_8UC3, cv::Scalar(1, 2, 3))}},
   "converted matrix",
   cv::Mat(2, 3, CV_32FC3, cv::Scalar(1, 2, 3))},

  {"DiagonalReadout", {}, {{"input1", column({2, 2})}, {"input2", column({0, 1})}}, "result", column({1, 3, 2})},
  {"DiagonalReadout", {}, {{"input1", row({2, 2})}, {"input2", column({0, 1})}}, "result", column({1, 3, 2})},
  {"DiagonalReadout",
   {},
   {{"input1", column({2, NOT_A_NUMBER})}, {"input2", column({2, 2})}},
   "result",
   column({3, 3, 0})},
  {"DiagonalReadout",
   {},
   {{"input1", column({1, 2, 3, 4})}, {"input2", column({9, 9, 9})}},
   "result",
   column({0, 0, 0, 0, 0})},

  {"steps.LinearLateralShift", {{"offset a", "2"}}, {{"input", ONE_TO_FIVE}}, "output", column({1, 1, 1, 2, 3})},
  {"steps.LinearLateralShift", {{"offset a", "2"}}, {{"input", ONE_TO_FIVE.t()}}, "output", column({1, 1, 1, 2, 3})},
  {"steps.LinearLateralShift", {{"offset a", "-2"}}, {{"input", ONE_TO_FIVE}}, "output", column({3, 4, 5, 5, 5})},
  {"steps.LinearLateralShift", {{"factor b", "2"}}, {{"input", ONE_TO_FIVE}}, "output", column({1, 2, 2, 3, 3})},
  {"steps.LinearLateralShift",
   {},
   {{"input", ONE_TO_FIVE}, {"factor b (optional)", row({0.5})}},
   "output",
   column({1, 3, 5, 5, 5})},
  {"steps.LinearLateralShift", {{"factor b", "0"}}, {{"input", ONE_TO_FIVE}}, "output", column({1, 1, 1, 1, 1})},

  {"steps.HarmonicOscillatorRHS", {{"bank size", "2"}}, {{"state", BANK}}, "state change", rows(2, {0, 1, -1, -1})},
  {"steps.HarmonicOscillatorRHS",
   {{"bank size", "2"}, {"force critically damped", "true"}},
   {{"state", BANK}, {"stiffnesss (bank) (optional)", column({1, 4})}, {"shift (optional)", column({1, 0})}},
   "state change",
   rows(2, {0, 1, 0, -4})},
  {"steps.HopfOscillatorRHS", {{"bank size", "2"}}, {{"state", BANK}}, "state change", rows(2, {0, -1, 1, 0})},
  {"steps.HopfOscillatorRHS",
   {{"shift u by radius fraction", "-1"}},
   {{"state", column({0, 0})}},
   "state change",
   column({0, -1})},
  {"steps.HopfOscillatorRHS",
   {{"bank gamma", "0"}, {"bank alpha", "-1"}},
   {{"state", column({1, 0})}},
   "state change",
   column({-1, 1})},
};
}

TEST(ProgrammingSteps, giveWhatTheirFormulasSay)
{
  for (const Row& row : ROWS)
  {
    StepTester step(std::string("lirka.processing.") + row.step);
    // The row is a reference into the vector, so the distance from its beginning is the index that
    // a failure reports.
    SCOPED_TRACE("row " + std::to_string(&row - ROWS.data()) + ": " + row.step);
    // Parameters come before the inputs, since a step may judge an input by them, as the
    // oscillators do with the size of their bank.
    for (const auto& [parameter, value] : row.parameters)
      step.set(parameter, value);
    for (const auto& [input, matrix] : row.inputs)
      step.input(input, matrix);
    EXPECT_TRUE(equalMatrices(row.expected, step.trigger().output(row.output), 1e-6));
  }
}

TEST(PositionOfMaximum, refusesTheCyclicMeanOfAPlane)
{
  StepTester step("lirka.processing.steps.PositionOfMaximum");
  step.set("position type", "Cyclic Mean").input("input", PEAK_IN_FIRST_ROW).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_FAULT, step->getState());
  step.set("position type", "Maximum");
  // Changing the parameter is enough to bring the step back from its fault; the new output is
  // there without another trigger.
  EXPECT_TRUE(equalMatrices(column({0, 2}), step.output("output")));
}

TEST(OscillatorBank, judgesItsInputsByTheSizeOfTheBank)
{
  StepTester step("lirka.processing.steps.HopfOscillatorRHS");
  step.input("state", BANK).input("omegas (bank) (optional)", column({1, 2}));
  // The bank has one oscillator at first, so two columns do not fit.
  EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR, step->getInputValidity("state"));
  step.set("bank size", "2");
  // The size is judged anew when the parameter changes, without connecting the state again.
  EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, step->getInputValidity("state"));
  // While the frequencies come from the input, the parameter has no effect and is locked.
  EXPECT_TRUE(step->getParameter("bank omega")->isConstant());
  // The second oscillator (0, 1) turns with omega 2, so its first variable changes by -2, while
  // the first one keeps its 1.
  EXPECT_TRUE(equalMatrices(rows(2, {0, -2, 1, 0}), step.trigger().output("state change")));
  EXPECT_TRUE(step.disconnect("omegas (bank) (optional)")->getParameter("bank alpha")->isConstant() == false);
}

TEST(Delay, showsTheInputOfSomeComputationsAgo)
{
  const auto expectOutputs = [](const char* length, const std::vector<float>& expected) {
    cv::Mat_<float> input(1, 1, 10.F);
    StepTester step("lirka.processing.steps.Delay");
    step.set("number of time steps", length).input("input", input);
    for (const float value : expected)
    {
      // The matrix is changed in place, so at the first trigger the input is 11 while the
      // connection saw 10.
      input(0) += 1;
      EXPECT_TRUE(equalMatrices(row({value}), step.trigger().output("output"))) << input(0);
    }
  };
  // The first computation shows its own input, the next ones that of the connection.
  expectOutputs("1", {11, 10, 12, 13, 14});
  // At the fifth trigger the input is 15 and the output 12, the input of three computations
  // before.
  expectOutputs("3", {11, 10, 10, 10, 12, 13});
  // This is the largest 32-bit number, where one more place would wrap around to 0. The step has
  // to accept it and still answer at once, so it cannot depend on filling all places beforehand.
  expectOutputs("4294967295", {11, 10, 10, 10});
}

TEST(Delay, mayBeChangedAndResetWhileItRuns)
{
  cv::Mat_<float> input(1, 1, 0.F);
  StepTester step("lirka.processing.steps.Delay");
  step.input("input", input);
  const auto expectNext = [&](const std::vector<float>& expected) {
    for (const float value : expected)
    {
      input(0) += 1;
      EXPECT_TRUE(equalMatrices(row({value}), step.trigger().output("output"))) << input(0);
    }
  };
  // The inputs are 1, 2 and 3 here, and 3 is still waiting when the length changes.
  expectNext({1, 0, 2});
  step.set("number of time steps", "3"); // The present input fills the new places.
  // The inputs go from 4 to 7. The waiting 3 and the two new places come out first, then the 4 of
  // three computations ago.
  expectNext({3, 3, 3, 4});
  step.set("number of time steps", "1"); // Only the oldest stays.
  // Of the waiting 5, 6 and 7 the 5 stays. The next output is the 8 that came in meanwhile.
  expectNext({5, 8});
  step->callReset();
  // The reset works like a new connection with the input at 9: the first computation shows its own
  // 10, then the 9 appears, then 11.
  expectNext({10, 9, 11});
}

TEST(Delay, measuresTheTimeBetweenComputations)
{
  StepTester step("lirka.processing.steps.Delay");
  aux::GlobalClock& clock = *aux::Singleton<aux::GlobalClock>::getInstance();
  clock.reset();
  step.input("input", row({1}));
  // A first computation has no predecessor from which to measure, so it reports 0.
  EXPECT_TRUE(equalMatrices(row({0}), step.trigger().output("last time step")));
  clock.addTime(unit::Time::from_value(0.25));
  EXPECT_TRUE(equalMatrices(row({0.25}), step.trigger().output("last time step")));
  step->callReset();
  // The reset clears the output at once, without a computation.
  EXPECT_TRUE(equalMatrices(row({0}), step.output("last time step")));
  step.trigger();
  clock.reset(); // as an experiment does after it has reset the steps
  // The clock fell from 0.25 to 0 since the last computation; the negative difference must show as
  // 0.
  EXPECT_TRUE(equalMatrices(row({0}), step.trigger().output("last time step")));
}

TEST(NaNCheck, remembersWhatItHasCaughtAndReplacesIt)
{
  StepTester tester("lirka.processing.steps.NaNCheck");
  const auto check = tester.as<proc::steps::NaNCheck>();
  cv::Mat_<double> input(1, 2, 1.0);
  tester.input("input", input);
  // Returns the flags in the order NaN, infinity, empty, after one computation with the given
  // second entry.
  const auto catchesWith = [&](double value) {
    input(1) = value;
    tester.trigger();
    return std::vector<bool>{check->getCaughtNaN(), check->getCaughtInf(), check->getCaughtEmpty()};
  };
  EXPECT_EQ((std::vector<bool>{false, false, false}), catchesWith(1));
  // 1e39 is finite as a double but beyond the largest float, about 3.4e38, and therefore counts as
  // infinite.
  EXPECT_EQ((std::vector<bool>{false, true, false}), catchesWith(1e39));
  // The flag for infinity stays up although this input has none: flags are kept from one
  // computation to the next.
  EXPECT_EQ((std::vector<bool>{true, true, false}), catchesWith(NAN));
  tester.input("replacement (optional)", row({5}));
  EXPECT_EQ((std::vector<bool>{true, true, false}), catchesWith(NAN));
  // The replacement takes the place of the whole matrix, so the output gets its size and not that
  // of the input.
  EXPECT_TRUE(equalMatrices(row({5}), tester.output("output")));
  EXPECT_EQ((std::vector<bool>{true, true, false}), catchesWith(2));
  // As soon as the input is good again it passes through, while the flags still tell of the past.
  EXPECT_TRUE(equalMatrices(input, tester.output("output")));

  int changes = 0;
  QObject::connect(check.get(), &proc::steps::NaNCheck::caughtNaNChangedSignal, [&changes] { ++changes; });
  tester.set("automatically reset", "true");
  // With the automatic reset the flags describe the latest computation only.
  EXPECT_EQ((std::vector<bool>{false, false, false}), catchesWith(2));
  EXPECT_EQ(3, changes);
  tester.disconnect("input").input("input", cv::Mat());
  EXPECT_TRUE(check->getCaughtEmpty()) << "although the step may not compute then";
}

TEST(Noop, sharesTheMatrixOfItsInput)
{
  for (const char* name : {"Noop", "NoopLooped"})
  {
    cv::Mat_<float> input(2, 2, 1.F);
    StepTester step(std::string("lirka.processing.steps.") + name);
    step.input("input", input).trigger();
    // There is no trigger after this assignment, so the output can follow only if it shares the
    // memory of the input.
    input = 2;
    EXPECT_TRUE(equalMatrices(input, step.output("output"))) << name;
    EXPECT_TRUE(step.disconnect("input").output("output").empty()) << name;
  }
}

TEST(StepsThatGrow, stopBeforeTheyUseUpTheMemory) // as when they feed themselves
{
  StepTester joining("lirka.processing.steps.ConcatVertically");
  // Each half takes 25 MB. Joined they would have 50000 rows, and the annotation has to name the
  // size that was refused.
  const cv::Mat half(25000, 1000, CV_8U, cv::Scalar(0));
  joining.input("input above", half).input("input below", half).trigger();
  EXPECT_NE(std::string::npos, joining->getStateAnnotation().find("50000 x 1000")) << joining->getStateAnnotation();

  const proc::GroupPtr root = test::createGroup();
  // The names are what follows the first dot. Without a dot, find gives npos, and npos + 1 wraps
  // around to 0, so "DiagonalReadout" stays whole.
  for (const char* type : {"sources.GaussInput", "DiagonalReadout", "steps.NoopLooped"})
    root->create(std::string("lirka.processing.") + type, std::string(type).substr(std::string(type).find('.') + 1));
  const auto readout = test::stepOf(root, "DiagonalReadout");
  // The Gauss input gives the loop its first matrix. Afterwards its place is taken by the result
  // of the readout, which closes the loop.
  root->connectSlots("GaussInput.Gauss input", "NoopLooped.input");
  for (const char* input : {"DiagonalReadout.input1", "DiagonalReadout.input2"})
    root->connectSlots("NoopLooped.output", input);
  root->disconnectSlots("GaussInput.Gauss input", "NoopLooped.input");
  root->connectSlots("DiagonalReadout.result", "NoopLooped.input");
  // Two inputs of length n give a result of length 2n - 1, so n - 1 doubles in each round and
  // would grow about a million times in twenty. The readout has to end in a fault before that.
  for (int i = 0; i < 20; ++i)
    test::stepOf(root, "NoopLooped")->onTrigger(proc::ArgumentsPtr(), proc::TriggerPtr());
  EXPECT_EQ(proc::Triggerable::STATE_FAULT, readout->getState()) << readout->getStateAnnotation();
}

TEST(ResetDetector, findsWhenItsInputIsSwitchedOn)
{
  cv::Mat_<float> input(2, 2, 0.F);
  StepTester step("lirka.processing.steps.ResetDetector");
  // Without an input the detector reports a reset from the beginning.
  EXPECT_TRUE(equalMatrices(row({1}), step.output("reset detected")));
  step.input("boost signal (optional)", input);
  // Only the change from off to on counts: the 1 at index 3 follows another 1 and gives 0, while
  // the one at index 5 comes after a 0.
  const std::vector<float> signal{0, 0, 1, 1, 0, 1}, expected{0, 0, 1, 0, 0, 1};
  for (size_t i = 0; i < signal.size(); ++i)
  {
    // One entry of the four is enough to switch the signal on.
    input(1, 1) = signal[i];
    EXPECT_TRUE(equalMatrices(row({expected[i]}), step.trigger().output("reset detected"))) << i;
  }
}

TEST(ResetDetector, findsNothingWhenAFileIsOpenedWhoseSignalIsOn)
{
  const proc::GroupPtr root = test::createGroup();
  test::addValue(root, "signal");
  root->create("lirka.processing.steps.NoopLooped", "looped");
  root->create("lirka.processing.steps.ResetDetector", "detector");
  root->connectSlots("signal.Gauss input", "looped.input");
  root->connectSlots("looped.output", "detector.boost signal (optional)");
  const proc::GroupPtr opened = test::read(test::write(root));
  const auto shownBy = [&](const char* step, const char* output) {
    return boost::dynamic_pointer_cast<const aux::MatData>(test::stepOf(opened, step)->getOutput(output))->getData();
  };
  EXPECT_TRUE(equalMatrices(row({1}), shownBy("looped", "output")));
  // The signal is on right after opening, but it was not switched on during a run, so this must
  // not pass for a reset.
  EXPECT_TRUE(equalMatrices(row({0}), shownBy("detector", "reset detected")));
}

TEST(ResetDetector, letsAnIntegrationStartAnew)
{
  const proc::GroupPtr root = test::createGroup();
  root->create("lirka.processing.steps.ResetDetector", "detector");
  root->create("lirka.processing.steps.NumericalIntegration", "integration");
  const proc::StepPtr integration = test::stepOf(root, "integration"), detector = test::stepOf(root, "detector");
  const auto one = boost::make_shared<aux::MatData>(row({1}));
  integration->setInput("input", one);
  integration->setInput("delay (optional)", one);
  root->connectSlots("detector.reset detected", "integration.reset signal (optional)");
  // A detector shows 1 until its first computation, which would keep the integration starting
  // anew. This trigger takes the 1 back.
  detector->onTrigger(proc::ArgumentsPtr(), proc::TriggerPtr());
  const auto integrate = [&] {
    integration->onTrigger(proc::ArgumentsPtr(), proc::TriggerPtr());
    return boost::dynamic_pointer_cast<const aux::MatData>(integration->getOutput("integration result"))
      ->getData()
      .at<float>(0);
  };
  // Input and delay are both 1, so the result counts the computations since the last start.
  EXPECT_EQ(1, integrate());
  EXPECT_EQ(2, integrate());
  detector->callReset();
  // The reset makes the detector show 1 again, and the integration begins from zero instead of
  // going on to 3.
  EXPECT_EQ(1, integrate());
}
