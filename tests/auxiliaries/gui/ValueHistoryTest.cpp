/*
 * Checks a history that collects numbers with their times and offers them as a matrix, whose
 * annotation holds their ages. Tests either add samples directly, with made-up times, or let the
 * history read the one number in its source while that is locked or changes its type.
 */
#include "auxiliaries/gui/ValueHistory.h"

#include "auxiliaries/annotation/Dimensions.h"
#include "tests/waitFor.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
using Numbers = std::vector<double>;

class ValueHistoryTest : public testing::Test
{
protected:
  Numbers values() const { return history.getSamples()->getData(); }
  Numbers ages() const
  {
    return history.getSamples()->getAnnotation<annotation::Dimensions>()->getSamplingPositions(0);
  }

  const MatDataPtr source = boost::make_shared<MatData>(cv::Mat1b(1, 1, uchar(3)));
  gui::ValueHistory history{source};
};
}

TEST_F(ValueHistoryTest, keepsTheLatestSamplesWithTheirAges)
{
  for (const double second : {1, 2, 4, 8})
    history.add(10 * second, second, 3);
  // The last argument limits the number of samples, so the 10 drops out. Ages count back from the
  // latest time, 8: 2 - 8 = -6 and 4 - 8 = -4.
  EXPECT_EQ(Numbers({20, 40, 80}), values());
  EXPECT_EQ(Numbers({-6, -4, 0}), ages());
  history.add(90, 9, 2);
  EXPECT_EQ(Numbers({80, 90}), values());
}

TEST_F(ValueHistoryTest, followsTheClockWhenItStandsOrIsReset)
{
  history.add(1, 5, 9);
  // A second sample at the same time is ignored, whereas an earlier time, as below, discards all
  // that was kept.
  history.add(2, 5, 9);
  EXPECT_EQ(Numbers({1}), values());
  history.add(3, 0.5, 9);
  EXPECT_EQ(Numbers({3}), values());
  EXPECT_EQ(Numbers({0}), ages());
}

TEST_F(ValueHistoryTest, keepsTheFormerValueWhileAStepComputesTheNext)
{
  {
    // While this lock is held, readSource must answer at once with the value it remembers, even
    // after the source has got its 4.
    const QWriteLocker lock(&source->getLock());
    EXPECT_EQ(3, history.readSource());
    source->setData(cv::Mat1b(1, 1, uchar(4)));
    EXPECT_EQ(3, history.readSource());
  }
  EXPECT_TRUE(waitFor([&] { return history.readSource() == 4; }));
}

TEST_F(ValueHistoryTest, readsSingleValuesOfAnyType)
{
  EXPECT_EQ(3, history.readSource());
  // Of several channels the first one counts.
  source->setData(cv::Mat(1, 1, CV_32FC3, cv::Scalar(0.5, 7, 7)));
  EXPECT_EQ(0.5, history.readSource());
  // Neither an empty matrix nor one with two elements is a single value, so there is no result,
  // not even the former one.
  for (const cv::Mat& other : {cv::Mat(), cv::Mat(cv::Mat1b::zeros(2, 1))})
  {
    source->setData(other);
    EXPECT_FALSE(history.readSource());
  }
}
