/*
 * Checks a step that moves a point towards a target like a damped spring, with its position,
 * velocity and acceleration as outputs. The helper sets parameters from text or lists and lets
 * calls be chained, and advance then integrates one time step of the given length. Expected values
 * follow from the spring equation with the defaults seen here: stiffness 4, damping 4 and a start
 * at 4 in both dimensions. Further tests cover jumps, circular ranges, the coupling of stiffness
 * and damping, and changes of the dimensionality.
 */
#include "processing/ExternalData.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <boost/property_tree/ptree.hpp>

using namespace lirka;
using proc::DataSlot;
using proc::Triggerable;
using test::equalMatrices;

namespace
{
using List = std::vector<double>;

// The inner matrix merely refers to the memory of the list; the conversion to float gives the
// result its own, so it may outlive a temporary list.
cv::Mat column(const List& values) { return cv::Mat_<float>(cv::Mat(values)).clone(); }

struct Oscillator : test::StepTester
{
  Oscillator() : StepTester("lirka.dynamics.HarmonicOscillator") {}

  aux::DoubleVectorParameter& list(const std::string& name) const
  {
    return dynamic_cast<aux::DoubleVectorParameter&>(*(*this)->getParameter(name));
  }
  // Declaring set here hides the overloads of the base class, so this one passes texts on. It
  // returns the derived type to let a list follow in the same chain.
  Oscillator& set(const std::string& name, const std::string& text)
  {
    StepTester::set(name, text);
    return *this;
  }
  Oscillator& set(const std::string& name, const List& values)
  {
    list(name).setValue(values);
    return *this;
  }
};
}

TEST(HarmonicOscillator, fallsTowardsItsTarget)
{
  Oscillator oscillator;
  // The acceleration is -4 * 4 = -16, which makes the velocity -0.16 after 0.01 s. The position
  // already uses this new velocity: 4 - 0.16 * 0.01 = 3.9984.
  oscillator.input("lambda", column({0, 0})).advance(0.01);
  EXPECT_TRUE(equalMatrices(column({3.9984, 3.9984}), oscillator.output("p"), 1e-6));
  EXPECT_TRUE(equalMatrices(column({-0.16, -0.16}), oscillator.output("pDot"), 1e-6));
  EXPECT_TRUE(equalMatrices(column({-16, -16}), oscillator.output("pDotDot"), 1e-6));
}

TEST(HarmonicOscillator, overshootsOnlyWithLittleDamping)
{
  // With a damping ratio of 0.5 the first overshoot is exp(-pi * 0.5 / sqrt(0.75)), about 0.163 of
  // the way, which takes the point from 4 to -0.65. The 20 s simulated below are needed for the
  // ratio of 2, which creeps towards the target most slowly.
  for (const auto& [dampingRatio, lowest] : {std::pair("1", 0.0), std::pair("0.5", -0.65), std::pair("2", 0.0)})
  {
    Oscillator oscillator;
    oscillator.set("D", dampingRatio).input("lambda", cv::Mat::zeros(1, 2, CV_32F)); // A row is a vector, too.
    double reached = 4;
    for (int step = 0; step < 20000; ++step)
    {
      const cv::Mat position = oscillator.advance(0.001).output("p");
      ASSERT_EQ(cv::Size(1, 2), position.size());
      reached = std::min<double>(reached, position.at<float>(1));
    }
    EXPECT_NEAR(lowest, reached, 0.01) << dampingRatio;
    EXPECT_TRUE(equalMatrices(column({0, 0}), oscillator.output("p"), 1e-3)) << dampingRatio;
  }
}

TEST(HarmonicOscillator, comesToRestWhileItHasNoTarget)
{
  Oscillator oscillator;
  oscillator.input("lambda", column({0, 0})).advance(0.01);
  // Without a target just the damping acts: the first velocity shrinks by the factor 1 - 4 * 0.01
  // = 0.96. The second dimension still has one and accelerates by -4 * 3.9984 + 4 * 0.16 =
  // -15.3536, which gives -0.313536.
  oscillator.disconnect("lambda").input("lambda", column({std::nan(""), 0})).advance(0.01);
  EXPECT_TRUE(equalMatrices(column({-0.16 * 0.96, -0.313536}), oscillator.output("pDot"), 1e-5));
  oscillator.disconnect("lambda").input("lambda", column({-INFINITY, 0})).advance(0.01);
  oscillator.disconnect("lambda").input("lambda", column({0, 0})).advance(0.01);
  EXPECT_LT(oscillator.output("p").at<float>(0), 4);
  EXPECT_GT(oscillator.output("p").at<float>(0), 3.9);
}

TEST(HarmonicOscillator, jumpsWhereThePeakDetectorTellsItTo)
{
  // A peak of 0.5 is not enough for a jump, while 0.6 is. The target equals the start, so nothing
  // but a jump can move the point.
  for (const auto& [peak, position] : {std::pair(0.5, List{4, 4}), std::pair(0.6, List{1, 2})})
  {
    Oscillator oscillator;
    oscillator.input("lambda", column({4, 4})).input("overwriteInput", column({1, 2})).advance(0.01);
    EXPECT_TRUE(equalMatrices(column({4, 4}), oscillator.output("p"))) << "without a peak detector";
    oscillator.input("overwritePeakDetector", cv::Mat(1, 1, CV_64F, cv::Scalar(peak))).advance(0.01);
    EXPECT_TRUE(equalMatrices(column(position), oscillator.output("p"))) << peak;
  }
}

TEST(HarmonicOscillator, takesTheShorterWayRoundACircle)
{
  // A step of sqrt(0.1) s from rest moves the point by a tenth of its acceleration. From 350 to 10
  // the short way is +20, so the acceleration is 4 * 20 = 80 and the next position 358. From 355
  // the point gets to 371, which is 11 on the circle. A position of 725 leaves the step with one
  // turn less, as 365.
  const struct
  {
    List range;
    double position, target, acceleration, next;
  } rows[] = {
    {{0, 360}, 350, 10, 80, 358},   {{0, 360}, 355, 35, 160, 11}, {{0, 360}, 5, 325, -160, 349},
    {{-180, 180}, 10, -10, -80, 2}, {{0, 360}, 725, 725, 0, 365}, {{-180, 180}, 170, -170, 80, 178},
    {{0, 360}, 350, 1090, 80, 358}}; // The last target has gone round several times, as the direction of a robot may.
  for (const auto& row : rows)
  {
    Oscillator oscillator;
    oscillator.set("dimensionality", "1")
      .set("cyclic restrictions", "true")
      .set("Initial Position", List{row.position});
    oscillator.set("lower restrictions", List{row.range[0]}).set("upper restrictions", List{row.range[1]});
    oscillator.input("lambda", column({row.target})).advance(std::sqrt(0.1));
    EXPECT_NEAR(row.acceleration, oscillator.output("pDotDot").at<float>(0), 1e-3) << row.position;
    EXPECT_NEAR(row.next, oscillator.output("p").at<float>(0), 1e-3) << row.position;
  }
}

TEST(HarmonicOscillator, needsARangeForEachDimensionThatIsACircle)
{
  const LogRecorder log;
  Oscillator oscillator;
  // Switching the circles on fills up lists that are too short, and so does a higher
  // dimensionality later. Setting a short list while they are on does not, which is why the last
  // step ends in a fault.
  oscillator.set("upper restrictions", List{360}).set("cyclic restrictions", "true");
  EXPECT_EQ((List{0, 0}), oscillator.list("lower restrictions").getValue());
  EXPECT_EQ((List{360, 360}), oscillator.list("upper restrictions").getValue());
  oscillator.set("dimensionality", "3").input("lambda", column({0, 0, 0})).advance(0.01);
  EXPECT_EQ(Triggerable::STATE_CLEAR, oscillator->getState()) << oscillator->getStateAnnotation();
  oscillator.set("upper restrictions", List{360}).advance(0.01);
  EXPECT_EQ(Triggerable::STATE_FAULT, oscillator->getState());
  EXPECT_NE(std::string::npos, oscillator->getStateAnnotation().find("restrictions"))
    << oscillator->getStateAnnotation();
}

TEST(HarmonicOscillator, letsStiffnessAndDampingFollowEachOther)
{
  // The damping is 2 * D * sqrt(K), and the edited value determines the other: K = 9 gives B = 6,
  // and B = 2 gives K = 1. A negative K becomes 0, while a negative B ends as its magnitude, since
  // K is derived from its square. With D = 0 the two are independent, and the other keeps its
  // default of 4.
  const struct
  {
    const char* dampingRatio;
    const char* edited;
    double value, stiffness, damping;
  } rows[] = {{"1", "K", 9, 9, 6},  {"1", "B", 2, 1, 2},  {"0.3", "K", 0.1, 0.1, 0.6 * std::sqrt(0.1)},
              {"1", "K", -4, 0, 0}, {"1", "B", -2, 1, 2}, {"1", "B", -4, 4, 4},
              {"0", "K", 9, 9, 4},  {"0", "B", 9, 4, 9}};
  for (const auto& row : rows)
  {
    Oscillator oscillator;
    oscillator.set("D", row.dampingRatio).set(row.edited, List{row.value, row.value});
    for (int i = 0; i < 2; ++i)
    {
      EXPECT_DOUBLE_EQ(row.stiffness, oscillator.list("K").getValue()[i]) << row.edited << row.value;
      EXPECT_DOUBLE_EQ(row.damping, oscillator.list("B").getValue()[i]) << row.edited << row.value;
    }
  }
}

TEST(HarmonicOscillator, startsAnewInAnotherDimensionality)
{
  Oscillator oscillator;
  oscillator.input("lambda", column({0, 0})).advance(0.01);
  std::vector<std::string> announced;
  oscillator->connectToOutputPropertiesChangedSignal([&](const std::string& name) { announced.push_back(name); });
  oscillator.set("dimensionality", "3");
  EXPECT_EQ((std::vector<std::string>{"step.p", "step.pDot", "step.pDotDot"}), announced);
  EXPECT_TRUE(equalMatrices(column({0, 0, 0}), oscillator.output("pDot")));
  EXPECT_EQ(DataSlot::VALIDITY_ERROR, oscillator->getInputValidity("lambda"));
  EXPECT_EQ(Triggerable::STATE_CLEAR, oscillator->getState());
  // The old target had two elements and no longer fits. The third dimension starts at 4 like the
  // others, so it alone moves.
  oscillator.disconnect("lambda").input("lambda", column({4, 4, 0})).advance(0.01);
  EXPECT_TRUE(equalMatrices(column({4, 4, 3.9984}), oscillator.output("p"), 1e-6));
  // A new start takes effect without another call of advance, and the velocity is zero again.
  oscillator.set("Initial Position", List{1, 2, 0});
  EXPECT_TRUE(equalMatrices(column({1, 2, 0}), oscillator.output("p"), 1e-4));
  EXPECT_TRUE(equalMatrices(column({0, 0, 0}), oscillator.output("pDot"), 1e-4));
}
