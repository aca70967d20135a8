/*
 * Checks the memory trace of the preshape step, which grows towards strong input and decays where
 * input is weak. The local Preshape tester sets the shape, and the tests then connect inputs,
 * advance the time and compare the trace with a direct computation of the update. Further tests
 * cover what clears the trace and what must leave it alone: new shapes, configurations, stored
 * data, unusable parameters and the action "reset memory". One of them places the step in a group
 * to see that changes reach the steps behind it without a further time step.
 */
#include "dynamics/fields/Preshape.h"

#include "auxiliaries/annotation/SizesRangeHint.h"
#include "tests/processing/groups.h"

using namespace lirka;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
// With the threshold at 0.5, the second and third values count as strong, the first and last as
// weak.
const cv::Mat INPUT = (cv::Mat_<float>(4, 1) << 0.2f, 1, 3, -1);

struct Preshape : StepTester
{
  Preshape() : StepTester("lirka.dynamics.Preshape") {}

  // The dimensionality has to come first, since changing it adjusts the number of sizes; only then
  // does a list of the new length fit. An empty list makes a single element.
  void shape(const std::vector<unsigned int>& sizes)
  {
    as<dyn::Preshape>()->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(sizes.size());
    as<dyn::Preshape>()->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(sizes);
  }
};

/// One Euler step of 20 ms with the default parameters.
float advanced(float trace, float input, float gain)
{
  // The sigmoid blends build-up (20 ms of 100 ms, hence 0.2) and decay (20 ms of 1000 ms, hence
  // 0.02). For a trace of 0 and an input of 1, the strength is 0.5 * (1 + 500 / 501), about 0.999,
  // and the trace becomes about 0.2.
  const double distance = 1000 * (input - 0.5);
  const double strength = 0.5 * (1 + distance / (1 + std::abs(distance)));
  return static_cast<float>(trace + gain * (0.2 * strength * (input - trace) - 0.02 * (1 - strength) * trace));
}
}

TEST(Preshape, buildsUpWhereInputIsStrongAndDecaysElsewhere)
{
  // A gain of 1 is tested by leaving the peak detector unconnected. With a gain of 0 the trace has
  // to stay at zero, as neither build-up nor decay takes place.
  for (const float gain : {1.0f, 0.5f, 0.0f})
  {
    Preshape preshape;
    preshape.shape({4});
    if (gain != 1)
      preshape.input("peak detector", (cv::Mat_<float>(1, 1) << gain));
    cv::Mat expected = cv::Mat::zeros(4, 1, CV_32F);
    // The second input is weak where the first was strong, and is a row.
    for (const cv::Mat& input : {INPUT, cv::Mat(1 - INPUT.t())})
    {
      // Disconnecting leaves the slot to the next input alone, while the trace carries over. The
      // second input is 0.8, 0, -2, 2, so the first and last places now build up and the others
      // decay.
      preshape.input("input", input).advance(0.02).advance(0.02).disconnect("input");
      for (int step = 0; step < 2; ++step)
        for (int i = 0; i < 4; ++i)
          expected.at<float>(i) = advanced(expected.at<float>(i), input.at<float>(i), gain);
    }
    EXPECT_TRUE(equalMatrices(expected, preshape.output("activation"), 1e-6)) << gain;
  }
}

TEST(Preshape, takesInputsOfItsOwnShape)
{
  const int cube[] = {5, 6, 7};
  // A single dimension accepts a row too, and no dimensions mean one element. The last two rows
  // use the same cube of 210 elements: the order of the sizes has to match, not just their
  // product.
  const struct
  {
    std::vector<unsigned int> sizes;
    cv::Mat input;
    bool fits;
  } rows[] = {{{50, 50}, cv::Mat::zeros(50, 50, CV_32F), true},
              {{50, 50}, cv::Mat::zeros(50, 50, CV_64F), false},
              {{50, 50}, cv::Mat::zeros(50, 40, CV_32F), false},
              {{}, cv::Mat::zeros(1, 1, CV_32F), true},
              {{}, cv::Mat(), false},
              {{7}, cv::Mat::zeros(1, 7, CV_32F), true},
              {{1, 7}, cv::Mat::zeros(1, 7, CV_32F), true},
              {{5, 6, 7}, cv::Mat(3, cube, CV_32F), true},
              {{5, 7, 6}, cv::Mat(3, cube, CV_32F), false}};
  for (const auto& row : rows)
  {
    Preshape preshape;
    preshape.shape(row.sizes);
    preshape.input("input", row.input).advance(0.01);
    // An unfit input has to block the step, which ends once the input is replaced, rather than put
    // it into a fault. The difference of the addresses is the index of the row.
    EXPECT_EQ(row.fits, preshape->getState() != Triggerable::STATE_BLOCKED) << &row - rows;
    EXPECT_NE(Triggerable::STATE_FAULT, preshape->getState()) << &row - rows;
  }
}

TEST(Preshape, startsAnewInEachShape)
{
  Preshape preshape;
  preshape.input("input", cv::Mat(50, 50, CV_32F, cv::Scalar(1))).advance(0.01);
  const auto step = preshape.as<dyn::Preshape>();
  const auto sizes = step->getParameterAs<aux::UIntVectorParameter>("sizes");
  std::vector<std::string> announced;
  // Connected before the shape changes, so that the list holds each announcement of that change;
  // one is expected.
  step->connectToOutputPropertiesChangedSignal([&](const std::string& output) { announced.push_back(output); });
  step->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(3);
  EXPECT_EQ(std::vector<unsigned int>(3, 50), sizes->getValue());
  const cv::Mat trace = preshape.output("activation");
  ASSERT_EQ(3, trace.dims);
  // All elements are laid out in one row for counting. The trace from the plane must not reappear
  // in the cube.
  EXPECT_EQ(0, cv::countNonZero(trace.reshape(1, 1)));
  EXPECT_EQ(std::vector<std::string>{"step.activation"}, announced);
  // The range gives the last index and not the size: 50 - 1 = 49.
  EXPECT_EQ(49, step->getOutput("activation")->getAnnotation<aux::annotation::SizesRangeHint>()->getRange()[2].upper);

  // A refused shape of 50 million elements must leave the trace as well as the sizes.
  EXPECT_THROW(sizes->setValue(std::vector<unsigned int>{5000, 5000, 2}), aux::RangeException);
  EXPECT_TRUE(equalMatrices(trace, preshape.output("activation")));
}

TEST(Preshape, keepsItsTraceWhenAConfigurationLeavesItsShape)
{
  Preshape preshape;
  preshape.input("input", cv::Mat(50, 50, CV_32F, cv::Scalar(1))).advance(0.01);
  const cv::Mat trace = preshape.output("activation");
  aux::ConfigurationNode configuration;
  preshape->writeConfiguration(configuration);
  // Reading sets dimensionality and sizes again, to the values they already have. Since a new
  // shape clears the trace, the step has to notice that nothing has changed.
  preshape->readConfiguration(configuration);
  EXPECT_TRUE(equalMatrices(trace, preshape.output("activation")));
}

TEST(Preshape, keepsItsTraceWhenAStoredTimeScaleIsUnusable)
{
  Preshape preshape;
  preshape.input("input", cv::Mat(50, 50, CV_32F, cv::Scalar(1))).advance(0.01);
  const cv::Mat trace = preshape.output("activation");
  // The decay cannot be computed with a time scale of 0. The step has to find out before it writes
  // to the trace, or what was learned would be lost with the fault.
  preshape.set("time scale decay", "0").advance(0.01);
  EXPECT_EQ(Triggerable::STATE_FAULT, preshape->getState());
  EXPECT_TRUE(equalMatrices(trace, preshape.output("activation")));

  // The action has to work in the fault state too, without a step in between.
  preshape->callAction("reset memory");
  EXPECT_EQ(0, cv::countNonZero(preshape.output("activation")));
}

TEST(Preshape, learnsAndForgetsAlsoForTheStepsBehind)
{
  const proc::GroupPtr group = test::createGroup();
  group->create("lirka.dynamics.Preshape", "trace");
  group->create("lirka.processing.StaticGain", "gain");
  group->connectSlots("trace.activation", "gain.input");
  const proc::StepPtr trace = test::stepOf(group, "trace"), gain = test::stepOf(group, "gain");
  const auto countIn = [&](const proc::StepPtr& step) {
    // The gain and the looped step both name their output "output", so one lambda serves for the
    // two.
    return cv::countNonZero(boost::dynamic_pointer_cast<const aux::MatData>(step->getOutput("output"))->getData());
  };
  const auto countPassedOn = [&] { return countIn(gain); };
  group->create("lirka.processing.steps.NoopLooped", "looped");
  group->connectSlots("gain.output", "looped.input");
  Preshape other;
  other.input("input", cv::Mat(50, 50, CV_32F, cv::Scalar(1))).advance(0.02);
  aux::ConfigurationNode learned;
  // The data goes under the name of the element that is to read it, as in the file of a group.
  other->writeData(learned.put_child("trace", {}));
  group->readData(learned);
  // No time step has run since reading: the gain must have been recomputed because its input
  // changed.
  EXPECT_EQ(50 * 50, countPassedOn());
  // The looped step takes on the new values only with this call, which a group needs after reading
  // its data.
  group->beginAfterReading();
  EXPECT_EQ(50 * 50, countIn(test::stepOf(group, "looped"))) << "as after a reset";
  trace->callAction("reset memory");
  EXPECT_EQ(0, countPassedOn());
}

TEST(Preshape, tellsHowToGoOnAfterAFileHasBroughtATraceOfAnotherShape)
{
  Preshape preshape, former;
  former.shape({3});
  preshape.shape({4});
  aux::ConfigurationNode stored, fitting;
  former->writeData(stored);
  preshape->writeData(fitting);
  preshape.input("input", INPUT);
  // Reading accepts a trace of 3 elements for a step of 4. The fault appears with the next step,
  // and reading a fitting trace ends it.
  preshape->readData(stored);
  preshape.advance(0.02);
  EXPECT_EQ(Triggerable::STATE_FAULT, preshape->getState());
  preshape->readData(fitting); // from the file that was meant
  preshape.advance(0.02);
  EXPECT_NE(Triggerable::STATE_FAULT, preshape->getState());

  preshape->readData(stored);
  preshape.advance(0.02);
  EXPECT_NE(std::string::npos, preshape->getStateAnnotation().find("\"reset memory\""))
    << preshape->getStateAnnotation();

  preshape->callAction("reset memory");
  preshape.advance(0.02);
  EXPECT_NE(Triggerable::STATE_FAULT, preshape->getState());
  // The reset returns to the shape of the parameters, not to the 3 rows that came from the file.
  EXPECT_EQ(4, preshape.output("activation").rows);
}

TEST(Preshape, tellsWhatTheExportCannotCarry)
{
  Preshape preshape;
  const auto step = preshape.as<dyn::Preshape>();
  const auto sigmoid = step->getParameterAs<aux::ObjectParameter>("sigmoid");
  std::string reason;
  // The default transfer function already rules out an export, so the type has to be changed
  // before the threshold can be the obstacle.
  EXPECT_FALSE(step->isXMLExportable(reason));
  EXPECT_EQ("The XML export only supports \"ExpSigmoid\" as the transfer function.", reason);
  sigmoid->setType("lirka.aux.math.ExpSigmoid");
  EXPECT_TRUE(step->isXMLExportable(reason));
  step->getParameterAs<aux::DoubleParameter>("sigmoid.threshold")->setValue(0.1);
  EXPECT_FALSE(step->isXMLExportable(reason));
  EXPECT_EQ("The XML export only supports 0 as the threshold for the ExpSigmoid transfer function.", reason);
}
