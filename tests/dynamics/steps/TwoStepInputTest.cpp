/*
 * Checks a step whose Gaussian peak goes from a first center at 10 to a second one at 40, by a
 * jump or a steady move after a countdown, or by an external switch. `run` passes time in steps of
 * 10 ms, and `target` returns the present center after comparing it with the output matrix.
 * Countdown, movement and switch state last between calls, so the tests add up times and use
 * `callReset` or a low signal to begin anew.
 */
#include "dynamics/steps/TwoStepInput.h"

#include "auxiliaries/math/functions.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
struct TwoStepInput : StepTester
{
  TwoStepInput() : StepTester("lirka.dynamics.steps.TwoStepInput") {}

  dyn::steps::TwoStepInput& step() const { return *as<dyn::steps::TwoStepInput>(); }
  void run(int milliseconds)
  {
    for (int time = 0; time < milliseconds; time += 10)
      advance(0.01);
  }
  /// Checked against the output.
  std::vector<float> target() const
  {
    const std::vector<float> target = step().getCurrentTarget();
    const std::vector<double> centers(target.begin(), target.end()), sigmas(target.size(), 3);
    const std::vector<unsigned int> sizes(target.size(), 50);
    EXPECT_TRUE(
      equalMatrices(aux::math::gaussMatrix(sizes.size(), sizes, 1, sigmas, centers, false), output("twostep"), 1e-5));
    return target;
  }
};

cv::Mat number(double value, int type = CV_32F) { return {1, 1, type, cv::Scalar(value)}; }
using Point = std::vector<float>;
}

TEST(TwoStepInput, jumpsWhenTheCountdownHasEnded)
{
  TwoStepInput input;
  input.run(1000);
  EXPECT_EQ((Point{10, 10}), input.target()); // Nothing has started the countdown.
  input.input("start_countdown", number(1, CV_8U));
  // The countdown takes 500 ms: after 490 the peak has not moved, and the next step completes it.
  input.run(490);
  EXPECT_EQ((Point{10, 10}), input.target());
  input.run(10);
  EXPECT_EQ((Point{40, 40}), input.target());
  input->callReset();
  EXPECT_EQ((Point{10, 10}), input.target());
  // The signal is still connected after the reset, so the countdown begins again without a new
  // input.
  input.run(500);
  EXPECT_EQ((Point{40, 40}), input.target());
  input.disconnect("start_countdown").input("start_countdown", number(0.1));
  input.run(10);
  EXPECT_EQ((Point{10, 10}), input.target());
}

TEST(TwoStepInput, movesInEveryDimension)
{
  const struct
  {
    const char* stops;
    const char* returns;
    unsigned int dimensionality;
    // The way of 30 takes 500 ms, or 0.6 per step. The step that ends the countdown already moves,
    // hence 10.6 after 500 ms, and 24 more steps add 14.4 to make 25. Without a stop the peak runs
    // on to 70, beyond the matrix. Moving back and forth takes precedence over stopping and turns
    // at 40 and at 10.
    std::vector<std::pair<int, float>> path; // the place after some more milliseconds
  } rows[] = {{"true", "false", 2, {{500, 10.6f}, {240, 25}, {250, 40}, {500, 40}}},
              {"false", "false", 1, {{500, 10.6f}, {490, 40}, {500, 70}}},
              {"true", "true", 3, {{500, 10.6f}, {490, 40}, {250, 25}, {250, 10}, {250, 25}}}};
  for (const auto& row : rows)
  {
    TwoStepInput input;
    input.step().setDimensionality(row.dimensionality);
    input.set("continuous move", "true").set("stop moving", row.stops).set("Move Back and Forth", row.returns);
    input.input("start_countdown", number(1));
    for (const auto& [milliseconds, place] : row.path)
    {
      input.run(milliseconds);
      const Point target = input.target();
      ASSERT_EQ(row.dimensionality, target.size());
      for (const float coordinate : target)
        EXPECT_NEAR(place, coordinate, 1e-4) << row.dimensionality;
    }
  }
}

TEST(TwoStepInput, movesAnewInEachTrial)
{
  TwoStepInput input;
  input.set("continuous move", "true");
  for (int trial = 1; trial <= 2; ++trial)
  {
    input.input("start_countdown", number(1));
    // 50 steps for the countdown, the last of which moves, and 24 more lead to 25. The second
    // trial reaches the same place only if the low signal has reset both countdown and movement.
    input.run(740);
    EXPECT_NEAR(25, input.target()[0], 1e-4) << trial;
    input.disconnect("start_countdown").input("start_countdown", number(0)).advance(0.01);
    EXPECT_EQ(10, input.target()[0]) << trial;
    input.disconnect("start_countdown");
  }
}

TEST(TwoStepInput, togglesWithTheExternalSwitch)
{
  TwoStepInput input;
  input.set("external Switch", "true");
  // Only a rise above 0.5 toggles, and the switch must fall below 0.5 before it can do so again.
  // Exactly 0.5 changes nothing, so the 1 after it does not toggle, but the 0.6 after 0.4 does.
  const std::pair<double, float> sequence[] = {{0.5, 10}, {0.6, 40}, {1, 40}, {0.5, 40}, {1, 40}, {0.4, 40}, {0.6, 10}};
  for (const auto& [value, place] : sequence)
  {
    input.input("external_switch", number(value, CV_64F)).advance(0.01);
    EXPECT_EQ((Point{place, place}), input.target()) << value;
    input.disconnect("external_switch");
  }
}

TEST(TwoStepInput, beginsEachTrialAlikeWithASwitchThatStaysOn)
{
  TwoStepInput input;
  input.set("external Switch", "true").input("external_switch", number(1));
  for (int trial = 1; trial <= 2; ++trial)
  {
    input.run(20);
    EXPECT_EQ((Point{40, 40}), input.target()) << trial;
    // The reset must also forget that the switch was on. Otherwise the lasting signal would be no
    // new rise, and the second trial would stay at 10.
    input->callReset();
  }
}

TEST(TwoStepInput, followsItsCentersWhileASwitchChoosesBetweenThem)
{
  TwoStepInput input;
  input.set("external Switch", "true").input("external_switch", number(0)).advance(0.01);
  // The first center is in use, so its change shows after the next step, and toggling still leads
  // to the second one.
  input.step().setCenter(0, 20);
  input.run(10);
  EXPECT_EQ((Point{20, 10}), input.target());
  input.disconnect("external_switch").input("external_switch", number(1)).advance(0.01);
  EXPECT_EQ((Point{40, 40}), input.target());
}

TEST(TwoStepInput, startsAnewInEachShape)
{
  TwoStepInput input;
  input.input("start_countdown", number(1));
  input.run(500);
  std::vector<std::string> announced;
  input->connectToOutputPropertiesChangedSignal([&](const std::string& output) { announced.push_back(output); });
  // A new size starts the countdown over and returns to the first center at once, without a step
  // in between. The signal is connected only now, so that just this change is counted.
  input.step().setSize(0, 60);
  EXPECT_TRUE(equalMatrices(aux::math::gaussMatrix(2, {60, 50}, 1, {3, 3}, {10, 10}, false), input.output("twostep")));
  EXPECT_EQ(std::vector<std::string>{"step.twostep"}, announced);
  input.run(490);
  EXPECT_EQ(10, input.step().getCurrentTarget().at<float>(0));
  input.run(10);
  EXPECT_EQ(40, input.step().getCurrentTarget().at<float>(0));
}

TEST(TwoStepInput, isControlledBySingleNumbers)
{
  TwoStepInput input;
  // The input blocks the step even though the external switch is not turned on in its settings.
  input.input("external_switch", cv::Mat::zeros(2, 1, CV_32F)).advance(0.01);
  EXPECT_EQ(Triggerable::STATE_BLOCKED, input->getState());
}
