/*
 * Checks that a step multiplies its input by a gain, keeps the type of the input and signals a
 * change of its output only when the shape differs.
 */
#include "processing/steps/StaticGain.h"

#include "tests/processing/StepTester.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

TEST(StaticGain, multipliesInTheTypeOfItsInput)
{
  const struct
  {
    double gain;
    cv::Mat input;
    // The parentheses around the matrices below keep their commas from separating fields.
    cv::Mat output;
  } rows[] = {{-0.5, (cv::Mat_<float>(1, 3) << 1, 0, -4), (cv::Mat_<float>(1, 3) << -0.5f, 0, 2)},
              {2.5, (cv::Mat_<uchar>(1, 2) << 100, 200), (cv::Mat_<uchar>(1, 2) << 250, 255)},
              {-1, (cv::Mat_<uchar>(1, 2) << 100, 200), (cv::Mat_<uchar>(1, 2) << 0, 0)}};
  for (const auto& row : rows)
  {
    StepTester tester("lirka.processing.StaticGain");
    tester.input("input", row.input);
    // The gain changes after the input has come, so the output must follow. For bytes, 200 * 2.5 =
    // 500 ends at 255, and negative products end at 0.
    tester.as<proc::steps::StaticGain>()->setGainFactor(row.gain);
    EXPECT_TRUE(equalMatrices(row.output, tester.output("output"))) << row.gain;
  }
}

TEST(StaticGain, announcesOnlyOutputsOfAnotherShape)
{
  StepTester tester("lirka.processing.StaticGain");
  int announcements = 0;
  tester->connectToOutputPropertiesChangedSignal([&](const std::string&) { ++announcements; });
  tester.input("input", cv::Mat::ones(3, 4, CV_32F)).trigger();
  EXPECT_EQ(1, announcements);
  tester.disconnect("input");
  EXPECT_TRUE(tester.output("output").empty());
  EXPECT_EQ(2, announcements);
  // An empty matrix leaves the output as empty as before, so nothing is announced.
  tester.input("input", cv::Mat()).disconnect("input");
  EXPECT_EQ(2, announcements);
}
