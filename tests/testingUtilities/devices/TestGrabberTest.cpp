/*
 * Checks a grabber that has one channel for each file name and delivers a single black pixel. The
 * first test leads it through set-up, grabbing, closing and a second set-up; the other carries its
 * settings through a configuration node into a second grabber.
 */
#include "testingUtilities/devices/TestGrabber.h"

#include "tests/LogRecorder.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::dev::sensors::visual;
using lirka::test::dev::TestGrabber;

TEST(TestGrabber, showsBlackPixelsAndCountsItsGrabs)
{
  const LogRecorder log;
  TestGrabber grabber("left.png", "right.png");
  ASSERT_TRUE(grabber.applyParameter());
  EXPECT_EQ(log.texts(aux::LEVEL_MESSAGE),
            std::vector<std::string>{"StereoTestGrabber: Initialize test grabber with 2 channels ...\n"
                                     "Channel 0: capture from Source: left.png\n"
                                     "Channel 1: capture from Source: right.png\n"});
  for (int i = 0; i < 5; ++i)
    grabber.grab();
  EXPECT_EQ(grabber.getCounter(), 5u);
  // Reading the counter has set it back, so the 5 grabs are reported once.
  EXPECT_EQ(grabber.getCounter(), 0u);
  for (const unsigned int channel : {0, 1})
  {
    const cv::Mat image = grabber.getImage(channel);
    // Ends the test on another type, since at<cv::Vec3b>() below relies on three bytes per pixel.
    ASSERT_EQ(image.type(), CV_8UC3);
    EXPECT_EQ(image.total(), 1u);
    EXPECT_EQ(image.at<cv::Vec3b>(0, 0), cv::Vec3b(0, 0, 0));
  }
  EXPECT_EQ(grabber.getSourceInfo(1), "StereoTestGrabber Channel 1 : right.png");

  grabber.closeGrabber();
  EXPECT_THROW(grabber.grab(), GrabberGrabException);
  EXPECT_EQ(grabber.getCounter(), 0u);
  // Setting up again reopens the closed grabber; the failed grab has not been counted.
  EXPECT_TRUE(grabber.applyParameter());
  grabber.grab();
  EXPECT_EQ(grabber.getCounter(), 1u);
}

TEST(TestGrabber, keepsItsFilesAndParameterInConfigurations)
{
  const auto grabber = boost::make_shared<TestGrabber>("/frames/a.png");
  grabber->setTestParam(-5);
  aux::ConfigurationNode node;
  grabber->writeConfiguration(node);
  const auto copy = boost::make_shared<TestGrabber>();
  copy->readConfiguration(node);
  EXPECT_EQ(copy->getSourceFileName(0), "/frames/a.png");
  EXPECT_EQ(copy->getTestParam(), -5);
  // The node held one file, so the copy has channel 0 only.
  EXPECT_THROW(copy->getSourceFileName(1), aux::IndexOutOfRangeException);
}
