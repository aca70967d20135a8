// Sources whose matrix follows from their parameters alone.
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::test;

namespace
{
struct Pattern
{
  const char* classId;
  const char* settings; // in JSON
  cv::Mat expected;
};

cv::Mat outputOf(const StepTester& step)
{
  return step.output(step->getOrderedDataSlots(proc::DataRole::OUTPUT)[0]->getName());
}

StepTester read(const std::string& classId, const std::string& settings)
{
  StepTester step(classId);
  step->readConfiguration(parse(settings));
  return step;
}
}

TEST(Patterns, followTheirParametersBeforeAnyTrigger)
{
  const std::string box = "lirka.processing.sources.BoxInput",
                    linear = "lirka.processing.sources.LinearSpatialTemplate", vector = "lirka.processing.ConstVector";
  const std::vector<Pattern> patterns = {
    {box.c_str(),
     R"({ "sizes": [3, 4], "widths": [2, 9], "left bounds": [0, 2], "amplitude": 2, "reference level": 0.5 })",
     (cv::Mat_<float>(3, 4) << 0.5, 0.5, 2, 2, 0.5, 0.5, 2, 2, 0.5, 0.5, 0.5, 0.5)},
    {box.c_str(), R"({ "dimensionality": 1, "sizes": [4], "widths": [3], "left bounds": [7] })",
     (cv::Mat_<float>(4, 1) << 0, 0, 0, 1)},
    {box.c_str(), R"({ "sizes": [5000, 1], "widths": [1000] })", cv::Mat::ones(1000, 1, CV_32F)},
    {"lirka.processing.sources.ConstMatrix", R"({ "sizes": [2, 3, 9], "value": 0.1 })",
     cv::Mat(2, 3, CV_32F, cv::Scalar(0.1F))},
    {"lirka.processing.sources.ConstMatrix", R"({ "sizes": [3], "value": 2 })", (cv::Mat_<float>(3, 1) << 2, 2, 2)},
    {"lirka.processing.sources.ConstDiagonalMatrix", R"({ "sizes": [2, 3], "value": 2 })",
     (cv::Mat_<float>(2, 3) << 2, 0, 0, 0, 2, 0)},
    {vector.c_str(), R"({ "number of vector entries": 3, "entries": [1.5, 0, -2] })",
     (cv::Mat_<float>(3, 1) << 1.5, 0, -2)},
    {vector.c_str(), R"({ "number of vector entries": 3, "entries": [1] })", (cv::Mat_<float>(3, 1) << 1, 0, 0)},
    {linear.c_str(), R"({ "size x": 2, "size y": 3, "lowest": 2, "upmost": -1 })",
     (cv::Mat_<float>(2, 3) << 2, 1, 0, 1, 0, -1)},
    {linear.c_str(), R"({ "size x": 1, "size y": 1, "lowest": 3 })", (cv::Mat_<float>(1, 1) << 3)},
    {linear.c_str(), R"({ "size x": 0 })", cv::Mat()},
  };
  const LogRecorder log;
  for (const auto& [classId, settings, expected] : patterns)
    EXPECT_TRUE(equalMatrices(expected, outputOf(read(classId, settings)))) << classId << " " << settings;
  EXPECT_EQ(std::vector<std::string>(), log.errors()) << "from parameters that have not followed the others yet";
}

TEST(Patterns, pointTheirConeFromTheCentreIntoADirection)
{
  const std::string size = R"({ "size x": 5, "size y": 5, "mu th": )";
  const cv::Mat down = outputOf(read("lirka.processing.sources.SpatialTemplate", size + "0 }"));
  EXPECT_EQ(0, down.at<float>(2, 2));
  EXPECT_NEAR(0.98982, down.at<float>(4, 2), 1e-5);
  EXPECT_NEAR(0.0071151, down.at<float>(3, 1), 1e-7);
  EXPECT_NEAR(0, down.at<float>(0, 2), 1e-30);
  for (const char* up : {"3.141592653589793 }", "-3.141592653589793 }"})
  {
    cv::Mat flipped;
    cv::flip(outputOf(read("lirka.processing.sources.SpatialTemplate", size + up)), flipped, 0);
    EXPECT_TRUE(equalMatrices(down, flipped, 1e-6)) << up;
  }
}

TEST(Patterns, areDrawnOnlyWhenTheirParametersChange)
{
  for (const char* classId :
       {"lirka.processing.sources.SpatialTemplate", "lirka.processing.sources.LinearSpatialTemplate"})
  {
    StepTester step(classId);
    const auto output = boost::dynamic_pointer_cast<const aux::MatData>(step->getOutput("spatial pattern"));
    const cv::Mat first = output->getData();
    EXPECT_EQ(first.data, (step.trigger(), output->getData().data)) << classId;
    step.set("size x", "49");
    EXPECT_EQ(49, output->getData().rows) << classId;
  }
}

TEST(Patterns, bringBackTheEntriesOfAVectorThatWasCut)
{
  StepTester vector =
    read("lirka.processing.ConstVector", R"({ "number of vector entries": 3, "entries": [1, 2, 3] })");
  vector.set("number of vector entries", "1");
  EXPECT_EQ(1u, outputOf(vector).total());
  vector.set("number of vector entries", "3");
  EXPECT_TRUE(equalMatrices((cv::Mat_<float>(3, 1) << 1, 2, 3), outputOf(vector)));
}

TEST(Noise, hasTheMeanAndDeviationThatUsersSet)
{
  StepTester noise = read("lirka.dynamics.Noise", R"({ "mean": 5, "standard deviation": 2, "sizes": [200, 200] })");
  cv::Scalar mean, deviation;
  const cv::Mat first = noise.trigger().output("random");
  cv::meanStdDev(first, mean, deviation);
  EXPECT_NEAR(5, mean[0], 0.1);
  EXPECT_NEAR(2, deviation[0], 0.1);
  EXPECT_FALSE(equalMatrices(first, noise.trigger().output("random"), 1));
  noise.set("standard deviation", "0").set("dimensionality", "3");
  EXPECT_TRUE(equalMatrices(cv::Mat({200, 200, 50}, CV_32F, cv::Scalar(5)), noise.trigger().output("random")));
  noise.set("dimensionality", "0");
  EXPECT_TRUE(equalMatrices(cv::Mat(1, 1, CV_32F, cv::Scalar(5)), noise.trigger().output("random")));
}
