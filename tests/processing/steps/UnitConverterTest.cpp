/*
 * Feeds small matrices to a unit-converting step and compares its output, rendered as number and
 * unit suffix, with the expected text. A single tester is carried through, so each expectation
 * rests on the settings and the last result before it.
 */
#include "auxiliaries/UnitDataTemplate.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::StepTester;

namespace
{
/// Such as "2.5 m s^-1".
std::string textAt(const StepTester& tester)
{
  const auto data = boost::dynamic_pointer_cast<const aux::UnitData>(tester->getOutput("unit value"));
  std::ostringstream text;
  text << data->doubleValueForSuffix() << " " << data->getSuffix();
  return text.str();
}
}

TEST(UnitConverter, givesNumbersAUnit)
{
  StepTester tester("lirka.proc.steps.UnitConverter");
  EXPECT_EQ("1 m s^-1", textAt(tester));
  tester.input("value", cv::Mat_<float>(1, 1, 2.5f)).trigger();
  EXPECT_EQ("2.5 m s^-1", textAt(tester));
  tester.set("conversion factor", "0.5").set("target type", "AngularVelocity");
  // New parameters show at once as a zero in the new unit; the 2.5 still at the input is not
  // converted.
  EXPECT_EQ("0 s^-1 rad", textAt(tester));
  // Bytes are taken as well as floats: 4 * 0.5 = 2.
  tester.input("value", cv::Mat_<uchar>(1, 1, 4)).trigger();
  EXPECT_EQ("2 s^-1 rad", textAt(tester));

  const LogRecorder log;
  tester.input("value", cv::Mat(1, 1, CV_8UC3, cv::Scalar(1, 2, 3))).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_FAULT, tester->getState());
  tester.input("value", cv::Mat_<float>(1, 3, 1.f)).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_BLOCKED, tester->getState());
  // Neither the refused colour pixel nor the refused row of three has touched the last good
  // result.
  EXPECT_EQ("2 s^-1 rad", textAt(tester));
}
