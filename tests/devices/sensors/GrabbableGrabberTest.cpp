/*
 * Checks a grabber that takes its pictures from objects in the program instead of a camera.
 * applyParameter() registers it with each object, grab() copies their pictures, and closing,
 * reading a configuration or destruction ends the registration. Drawing allows one grabber at a
 * time and fails the test if it is destroyed while registered.
 */
#include "devices/sensors/visual/GrabbableGrabber.h"

#include "auxiliaries/Grabbable.h"
#include "tests/LogRecorder.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::dev::sensors::visual;

namespace
{
/// Keeps a strict account of its grabber.
class Drawing : public aux::Grabbable
{
public:
  ~Drawing() override { EXPECT_FALSE(mIsRegistered); }

  cv::Mat& grabImage() override { return picture; }
  // The first caller gets the lock; further ones get null, which means refused, until the grabber
  // is deregistered.
  QReadWriteLock* registerGrabber() override { return std::exchange(mIsRegistered, true) ? nullptr : &mLock; }
  void deregisterGrabber(QReadWriteLock* lock) override
  {
    EXPECT_EQ(lock, &mLock);
    EXPECT_TRUE(std::exchange(mIsRegistered, false));
  }

  cv::Mat picture{2, 3, CV_8UC1, cv::Scalar(10)};

private:
  QReadWriteLock mLock;
  bool mIsRegistered = false;
};

const std::string REFUSAL =
  "Error while register the grabber in the grabbable object (perhaps already an other grabber active?)";
}

TEST(GrabbableGrabber, copiesWhatTheObjectDraws)
{
  // Declared before the grabber, so they outlive it and it can deregister before their destructors
  // check.
  Drawing left, right;
  right.picture = cv::Scalar(20);
  GrabbableGrabber grabber(&left, &right, "Eyes");
  ASSERT_TRUE(grabber.applyParameter());
  grabber.grab();
  // This overwrites the pixels in place, so the image keeps its 10 only if grab() made a copy.
  left.picture = cv::Scalar(99);
  EXPECT_EQ(grabber.getImage(0).at<uchar>(1, 2), 10);
  EXPECT_EQ(grabber.getImage(1).at<uchar>(1, 2), 20);
  grabber.grab();
  EXPECT_EQ(grabber.getImage(0).at<uchar>(1, 2), 99);
}

TEST(GrabbableGrabber, leavesObjectsThatServeOthersAlone)
{
  const LogRecorder log;
  Drawing drawing, other;
  GrabbableGrabber first(&drawing);
  ASSERT_TRUE(first.applyParameter());
  // The grabber fails at its second object and has to give back the first. Otherwise the next line
  // would be refused at once and the destructor of "other" would complain.
  EXPECT_FALSE(GrabbableGrabber(&other, &drawing, "second").applyParameter());
  EXPECT_FALSE(GrabbableGrabber(&other, &other, "twice the same").applyParameter());
  EXPECT_EQ(log.errors(), (std::vector<std::string>{REFUSAL, REFUSAL}));
  first.grab();
  EXPECT_FALSE(first.getImage(0).empty());
}

TEST(GrabbableGrabber, letsGoOfItsObjectsWhenItIsClosedOrConfigured)
{
  const LogRecorder log;
  Drawing drawing;
  GrabbableGrabber closed(&drawing);
  ASSERT_TRUE(closed.applyParameter());
  closed.closeGrabber();
  EXPECT_FALSE(closed.applyParameter());
  EXPECT_EQ(log.errors(), std::vector<std::string>{"GrabbableGrabber: Channel 0 has nothing to grab from"});
  EXPECT_THROW(closed.grab(), GrabberGrabException);

  // Registering works again only because closeGrabber() has let go of the drawing.
  const auto configured = boost::make_shared<GrabbableGrabber>(&drawing);
  EXPECT_TRUE(configured->applyParameter());
  aux::ConfigurationNode node;
  configured->writeConfiguration(node);
  // Reading even its own configuration drops the objects, so there is nothing left to grab from.
  configured->readConfiguration(node);
  EXPECT_THROW(configured->grab(), GrabberGrabException);
}
