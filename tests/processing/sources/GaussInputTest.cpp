/*
 * Checks the matrix that a GaussInput step offers without being triggered, first with its default
 * settings and then while its number of dimensions changes.
 */
#include "processing/sources/GaussInput.h"

#include "auxiliaries/annotation/SizesRangeHint.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::StepTester;

TEST(GaussInput, showsItsPeakFromTheStart)
{
  const StepTester gauss("lirka.processing.sources.GaussInput");
  const cv::Mat output = gauss.output("Gauss input");
  ASSERT_EQ(cv::Size(50, 50), output.size());
  EXPECT_EQ(1, output.at<float>(24, 24));
  // Three rows off the peak, exp(-0.5) means a width of 3: 3 * 3 / (2 * 3 * 3) = 0.5.
  EXPECT_FLOAT_EQ(std::exp(-0.5f), output.at<float>(27, 24));
}

TEST(GaussInput, remembersEntriesOfDimensionsThatCameAndWent)
{
  const StepTester tester("lirka.processing.sources.GaussInput");
  const auto gauss = tester.as<proc::sources::GaussInput>();
  std::vector<std::string> announced;
  gauss->connectToOutputPropertiesChangedSignal([&](const std::string& output) { announced.push_back(output); });
  gauss->setSize(1, 20);
  // One dimension hides the second entry, 20, which must be back once there are three. Each of the
  // three setter calls announces the output once.
  gauss->setDimensionality(1);
  EXPECT_EQ(cv::Size(1, 50), tester.output("Gauss input").size());
  gauss->setDimensionality(3);
  const cv::Mat output = tester.output("Gauss input");
  ASSERT_EQ(3, output.dims);
  EXPECT_EQ(20, output.size[1]);
  EXPECT_EQ(std::vector<std::string>(3, "step.Gauss input"), announced);
  const auto hint = tester->getOutput("Gauss input")->getAnnotation<aux::annotation::SizesRangeHint>();
  EXPECT_EQ(3u, hint->getRange().size());
}
