/*
 * Tests a coordinate frame that holds its rotation and translation in one 4x4 matrix and takes
 * lengths and angles with units. Each test starts from a new frame, which is the identity, changes
 * it and compares both parts of the pose, or the message of the exception where the change is
 * refused. Further tests cover the start pose from a configuration, a matrix shared with the
 * caller and reading while another thread replaces the matrix.
 */
#include "auxiliaries/LocalCoordinateFrame.h"

#include "auxiliaries/Exceptions.h"

#include <boost/smart_ptr/make_shared.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;
using lirka::unit::DEFAULT_LENGTH_UNIT;
using lirka::unit::DEFAULT_PLANE_ANGLE_UNIT;

namespace
{
const auto QUARTER = CV_PI / 2 * DEFAULT_PLANE_ANGLE_UNIT;
const auto METRE = DEFAULT_LENGTH_UNIT;

class LocalCoordinateFrameTest : public ::testing::Test
{
protected:
  // The translation is a homogeneous column, so its fourth number is 1. The tolerance allows for
  // the rounding of sine and cosine in float.
  void expectPose(const cv::Matx33f& rotation, const cv::Matx41f& translation) const
  {
    EXPECT_LT(cv::norm(frame->getRotation(), rotation), 1e-6) << frame->getRotation();
    EXPECT_LT(cv::norm(frame->getTranslation().getNumbers(), translation), 1e-6) << frame->getTransformation();
  }
  std::string messageOf(const std::function<void()>& action) const
  {
    const cv::Mat before = frame->getTransformation();
    try
    {
      action();
    }
    catch (const ExceptionBase& exception)
    {
      EXPECT_EQ(0, cv::norm(before, frame->getTransformation()));
      return exception.getMessage();
    }
    // Differs from the expected messages, so an action that is accepted by mistake fails the
    // comparison in the test.
    return "nothing thrown";
  }

  boost::shared_ptr<LocalCoordinateFrame> frame = boost::make_shared<LocalCoordinateFrame>();
};
}

TEST_F(LocalCoordinateFrameTest, turnsAboutItsOwnAxesAndMovesAlongThoseOfTheWorld)
{
  expectPose(cv::Matx33f::eye(), {0, 0, 0, 1});
  frame->setTranslation(1. * METRE, 2. * METRE, 3. * METRE);
  frame->rotate(2, QUARTER);
  expectPose({0, -1, 0, 1, 0, 0, 0, 0, 1}, {1, 2, 3, 1});
  // The frame's own x axis points along the world's y by now, yet x grows from 1 to 2: moves
  // follow the world.
  frame->translate(1. * METRE, 0. * METRE, 0. * METRE);
  // The new turn is multiplied from the right, which gives the first row (0, 0, 1). In the other
  // order it would be (0, -1, 0).
  frame->rotate(0, QUARTER);
  expectPose({0, 0, 1, 1, 0, 0, 0, 1, 0}, {2, 2, 3, 1});
}

TEST_F(LocalCoordinateFrameTest, takesTranslationsInEveryForm)
{
  const cv::Mat numbers = (cv::Mat_<float>(4, 1) << 500, 0, 250, 1);
  // 500 and 250 thousandths of a metre are 0.5 and 0.25. The fourth number is no length and stays
  // 1, also when the same matrix is added below.
  const lirka::unit::LengthMatrix millimetres(numbers, 0.001 * METRE);
  frame->setTranslation(millimetres);
  expectPose(cv::Matx33f::eye(), {0.5, 0, 0.25, 1});
  frame->translate(millimetres);
  expectPose(cv::Matx33f::eye(), {1, 0, 0.5, 1});
  frame->translate(std::vector<lirka::unit::Length>(3, 1. * METRE));
  EXPECT_EQ(2. * METRE, frame->getTranslationX());
  EXPECT_EQ(1. * METRE, frame->getTranslationY());
  EXPECT_EQ(1.5 * METRE, frame->getTranslationZ());
  frame->setTranslation(std::vector<float>{2, 0, 0});
  expectPose(cv::Matx33f::eye(), {2, 0, 0, 1});
}

TEST_F(LocalCoordinateFrameTest, takesRotationsRowByRow)
{
  // These numbers are no rotation. They show the order of the rows and that the values are taken
  // as they are.
  frame->setRotation(std::vector<float>{1, 2, 3, 4, 5, 6, 7, 8, 9});
  expectPose({1, 2, 3, 4, 5, 6, 7, 8, 9}, {0, 0, 0, 1});
  frame->setRotation(cv::Mat::eye(4, 4, CV_64F));
  expectPose(cv::Matx33f::eye(), {0, 0, 0, 1});
}

TEST_F(LocalCoordinateFrameTest, beginsWhereItsConfigurationSays)
{
  frame->getParameterAs<DoubleVectorParameter>("initial translation")->setValue({0.1, 0.2, 0.3});
  frame->getParameterAs<DoubleVectorParameter>("initial rotation")->setValue({0, -1, 0, 1, 0, 0, 0, 0, 1});
  ConfigurationNode node, shortRotation, shortTranslation;
  frame->writeConfiguration(node);
  // Setting and writing the parameters does not move the frame; only reading a configuration does.
  expectPose(cv::Matx33f::eye(), {0, 0, 0, 1});
  frame->getParameterAs<DoubleVectorParameter>("initial translation")->setValue({1, 2});
  frame->writeConfiguration(shortTranslation);
  frame->getParameterAs<DoubleVectorParameter>("initial rotation")->setValue({0, -1, 0, 1});
  frame->writeConfiguration(shortRotation);

  frame->readConfiguration(node);
  expectPose({0, -1, 0, 1, 0, 0, 0, 0, 1}, {0.1f, 0.2f, 0.3f, 1});
  // This node has too few numbers for both parts, so the message also shows that the rotation is
  // checked first.
  EXPECT_EQ("Assertion failed: _mInitialRotation->size() >= 9",
            messageOf([&] { frame->readConfiguration(shortRotation); }));
  EXPECT_EQ("Assertion failed: _mInitialTranslation->size() >= 3",
            messageOf([&] { frame->readConfiguration(shortTranslation); }));
}

TEST_F(LocalCoordinateFrameTest, refusesWhatIsTooShort)
{
  // The messages quote the asserted expression letter by letter, so even a changed blank in it
  // breaks these comparisons.
  EXPECT_EQ("Assertion failed: rotation.size() >=9", messageOf([&] { frame->setRotation(std::vector<float>(8)); }));
  EXPECT_EQ("Assertion failed: translation.size() >=3",
            messageOf([&] { frame->setTranslation(std::vector<float>(2)); }));
  EXPECT_EQ("Assertion failed: translation.size() >=3",
            messageOf([&] { frame->translate(std::vector<lirka::unit::Length>(2)); }));
  EXPECT_EQ("Assertion failed: axis <= 2", messageOf([&] { frame->rotate(3, QUARTER); }));
  EXPECT_THROW(frame->setTransformation(cv::Mat(2, 2, CV_32F)), FailedAssertionException);
  // This exception comes from OpenCV itself, and messageOf() would not catch it.
  EXPECT_THROW(frame->setRotation(cv::Mat(2, 2, CV_32F)), cv::Exception);
}

TEST_F(LocalCoordinateFrameTest, sharesAGivenTransformation)
{
  cv::Mat shared = cv::Mat::eye(4, 4, CV_32F);
  frame->setTransformation(shared);
  // Copies of a cv::Mat share their data, and the frame keeps the given matrix, so this later
  // write moves it. Row 0, column 3 is x.
  shared.at<float>(0, 3) = 5;
  EXPECT_EQ(5. * METRE, frame->getTranslationX());
}

TEST_F(LocalCoordinateFrameTest, mayBeReadWhileItIsReplaced)
{
  std::thread writer([&] {
    for (int i = 0; i < 2000; ++i)
      frame->setTransformation(cv::Mat::eye(4, 4, CV_32F) * 2);
  });
  // z is 0 in the first matrix and in each replacement, so the expectation holds whichever of them
  // is met.
  for (int i = 0; i < 2000; ++i)
    EXPECT_EQ(0. * METRE, frame->getTranslationZ());
  writer.join();
}
