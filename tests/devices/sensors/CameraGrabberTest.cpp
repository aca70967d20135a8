/*
 * Checks the camera grabber against a simulated camera that can stall, be unplugged, send damaged
 * pictures or refuse values. The camera is attached to the grabber's first channel; settings may
 * be made before, and applyParameter() then opens the camera and hands them over. After that
 * grab() takes a picture and getImage() shows it. The camera counts its pictures and openings,
 * which tells the tests how fresh an image is and whether a setting opened it anew.
 */
#include "devices/sensors/camera/Grabber.h"

#include "devices/sensors/camera/Decoding.h"
#include "devices/sensors/camera/Property.h"
#include "devices/sensors/camera/PropertyMode.h"
#include "devices/sensors/camera/Setting.h"
#include "devices/sensors/camera/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/devices/sensors/TestCamera.h"
#include "tests/waitFor.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::dev::sensors::camera;
using namespace std::chrono_literals;
using Strings = std::vector<std::string>;

namespace
{
// The log is declared first, so it records from before the grabber is made until after it is gone.
class CameraGrabberTest : public testing::Test
{
protected:
  int numberOfPicture() const { return TestCamera::numberOf(grabber->getImage(0)); }
  static aux::ConfigurablePtr channelOf(Grabber& grabber) { return grabber.getConfigurableChild("channels[0]"); }

  const LogRecorder log;
  const boost::shared_ptr<Grabber> grabber = boost::make_shared<Grabber>();
  const std::shared_ptr<TestCamera> camera = TestCamera::attachTo(channelOf(*grabber));
};
}

TEST_F(CameraGrabberTest, showsFreshPicturesHoweverSeldomItGrabs)
{
  ASSERT_TRUE(grabber->applyParameter());
  EXPECT_EQ(grabber->getSize(0), cv::Size(64, 48));
  EXPECT_EQ(grabber->getSourceInfo(0), "Camera channel 0; Bus-ID: 0; Mode: auto");
  for (int i = 0; i < 3; ++i)
  {
    const int before = camera->pictures;
    // If 100 pictures were taken before, this waits for at least 121, and the image then has to be
    // number 120 or later. An old picture from a queue would fail.
    ASSERT_TRUE(waitFor([&] { return camera->pictures > before + 20; }));
    grabber->grab();
    EXPECT_GT(numberOfPicture(), before + 19);
    // The next round has to get over two damaged pictures without an exception from grab().
    camera->damagedPictures = 2;
  }
}

TEST_F(CameraGrabberTest, holdsNobodyUpWhenTheCameraStalls)
{
  ASSERT_TRUE(grabber->applyParameter());
  camera->isStalled = true;
  const auto begin = std::chrono::steady_clock::now();
  // A thousand calls within one second leave less than 1 ms for each, so grab() cannot wait for
  // the camera; the last picture stays available.
  for (int i = 0; i < 1000; ++i)
    grabber->grab();
  const int last = numberOfPicture();
  EXPECT_LT(std::chrono::steady_clock::now() - begin, 1s);
  camera->isStalled = false;
  EXPECT_TRUE(waitFor([&] { return grabber->grab(), numberOfPicture() > last; }));

  camera->isStalled = true;
  const auto beginOfEnd = std::chrono::steady_clock::now();
  grabber->getAllProperties(0);
  grabber->closeGrabber();
  EXPECT_LT(std::chrono::steady_clock::now() - beginOfEnd, 3s);
  // Closing returns although the stalled camera is still open. It is let go later, once the stall
  // ends.
  EXPECT_EQ(camera->openNow, 1);
  camera->isStalled = false;
  EXPECT_TRUE(waitFor([&] { return camera->openNow == 0; }));
}

TEST_F(CameraGrabberTest, survivesThatSeveralThreadsLookForMissingCameras)
{
  std::vector<std::thread> threads;
  for (unsigned int id = 90; id < 94; ++id) // With more, some would still look for theirs when the process ends.
    threads.emplace_back([id] { EXPECT_FALSE(Grabber(id).applyParameter()); });
  for (std::thread& thread : threads)
    thread.join();
}

TEST_F(CameraGrabberTest, saysWhenThereIsNoCameraOrNoMorePicture)
{
  ASSERT_TRUE(grabber->applyParameter());
  camera->isUnplugged = true;
  // The condition is never true, so only the exception ends the waiting early. Pictures taken
  // before the unplugging may still come first.
  EXPECT_THROW(waitFor([&] { return grabber->grab(), false; }), dev::sensors::visual::GrabberGrabException);
  EXPECT_FALSE(grabber->isCreated());
  EXPECT_FALSE(grabber->applyParameter());
  Grabber missing(12345);
  EXPECT_FALSE(missing.applyParameter());
  // The errors come from the failed grab(), the failed reopening and the missing camera, in this
  // order.
  EXPECT_EQ(
    log.errors(),
    (Strings{"Grabber: Channel 0: cvCapture.read() error!", "Grabber Channel 0: The test's camera is unplugged.",
             "Grabber Channel 0: CvVideoCapture-Backend error: Couldn't create capture object for camera with "
             "ID 12345"}));
}

TEST_F(CameraGrabberTest, opensTheCameraAnewWhenItsSettingsChange)
{
  int changes = 0;
  QObject::connect(grabber.get(), &Grabber::frameSizeChanged, [&] { ++changes; });
  const auto channel = boost::dynamic_pointer_cast<Channel>(channelOf(*grabber));
  channel->setCameraId(1, false);
  EXPECT_EQ(camera->timesOpened, 0);
  ASSERT_TRUE(grabber->applyParameter());
  channel->setCameraId(2, false);
  grabber->setCameraVideoMode(0, 3);
  // One opening by applyParameter(), one for the new id and one for the new mode; the id set
  // before had opened nothing. The refused mode 3 gives a warning only, and the grabber stays in
  // use.
  EXPECT_EQ(camera->timesOpened, 3);
  EXPECT_EQ(changes, 2);
  EXPECT_TRUE(grabber->isCreated());
  EXPECT_EQ(log.warnings(), Strings{"Property mode couldn't set to 3"});
}

TEST_F(CameraGrabberTest, givesTheCameraWhatUsersSetAndShowsTheRest)
{
  camera->properties = {{cv::CAP_PROP_BRIGHTNESS, 100},  {cv::CAP_PROP_EXPOSURE, 50},
                        {cv::CAP_PROP_AUTO_EXPOSURE, 3}, {cv::CAP_PROP_FOCUS, 7},
                        {cv::CAP_PROP_FRAME_WIDTH, 640}, {cv::CAP_PROP_AUTOFOCUS, 0}};
  // Modes and values set before the camera is open are kept and handed over by applyParameter().
  grabber->setPropertyMode(0, Property::PROP_EXPOSURE, PropertyMode::MANUAL);
  grabber->setProperty(Property::PROP_EXPOSURE, 20);
  grabber->setPropertyMode(0, Property::PROP_FOCUS, PropertyMode::AUTO);
  ASSERT_TRUE(grabber->applyParameter());
  const auto value = [&](const char* property) {
    return channelOf(*grabber)->getParameterAs<aux::DoubleParameter>(std::string("properties.") + property + ".value");
  };
  EXPECT_EQ(camera->properties[cv::CAP_PROP_EXPOSURE], 20);
  EXPECT_EQ(camera->properties[cv::CAP_PROP_AUTO_EXPOSURE], 1);
  EXPECT_EQ(camera->properties[cv::CAP_PROP_AUTOFOCUS], 1);
  EXPECT_EQ(value("brightness")->getValue(), 100);
  // A property without a chosen mode shows the camera's value and cannot be edited, whereas the
  // manual exposure can.
  EXPECT_TRUE(value("brightness")->isConstant());
  EXPECT_FALSE(value("exposure shutter")->isConstant());
  // The camera's former mode, 3, has to be put back, as it would otherwise keep the manual 1 that
  // was set above.
  grabber->setPropertyMode(0, Property::PROP_EXPOSURE, PropertyMode::BACKEND_DEFAULT);
  EXPECT_EQ(camera->properties[cv::CAP_PROP_AUTO_EXPOSURE], 3) << "Pictures would stay dark, even in other programs.";

  grabber->setPropertyMode(0, Property::PROP_BRIGHTNESS, PropertyMode::MANUAL);
  // Switching to manual starts from the camera's current value, so the picture doesn't change
  // until a new value is set.
  EXPECT_EQ(grabber->getProperty(Property::PROP_BRIGHTNESS), 100);
  grabber->setProperty(Property::PROP_BRIGHTNESS, 30);
  EXPECT_EQ(grabber->getPropertyValue(0, Property::PROP_BRIGHTNESS), 30);
  EXPECT_TRUE(log.warnings().empty());
  grabber->setProperty(Property::PROP_BRIGHTNESS, 300);
  // The value is read back after setting: the camera kept 255 instead of 300, which is a warning
  // and no exception.
  EXPECT_EQ(log.warnings(), Strings{"Property brightness couldn't set to 300. New value: 255"});
  EXPECT_THROW(grabber->setProperty(Property::PROP_HUE, 3e9), PropertyNotSetException);
  EXPECT_THROW(grabber->setPropertyMode(0, Property::PROP_HUE, 7), PropertyNotSetException);
  // A refused mode leaves the previous one in force.
  EXPECT_EQ(grabber->getPropertyMode(0, Property::PROP_HUE), PropertyMode::BACKEND_DEFAULT);
}

TEST_F(CameraGrabberTest, turnsRawPicturesIntoColours)
{
  camera->type = CV_8UC1;
  grabber->setDecodeFilter(Decoding::FROM_RG);
  ASSERT_TRUE(grabber->applyParameter());
  grabber->grab();
  EXPECT_EQ(grabber->getImage(0).type(), CV_8UC3);
  camera->type = CV_8UC3;
  // A picture that already has three channels cannot be decoded as a raw one. Grabbing goes on
  // until the first of them arrives, and the failure has to be a grabber's exception.
  EXPECT_THROW(waitFor([&] { return grabber->grab(), false; }), dev::sensors::visual::GrabberGrabException);
}

TEST_F(CameraGrabberTest, readsItsSettingsWithoutOpeningAnyCamera)
{
  grabber->setCameraVideoMode(0, 4);
  grabber->setPropertyMode(0, Property::PROP_GAIN, PropertyMode::MANUAL);
  grabber->setProperty(Property::PROP_GAIN, 17);
  aux::ConfigurationNode node, again;
  grabber->writeConfiguration(node);
  const auto copy = boost::make_shared<Grabber>();
  copy->readConfiguration(node);
  EXPECT_EQ(copy->getCameraVideoMode(0), 4u);
  EXPECT_EQ(copy->getProperty(Property::PROP_GAIN), 17);
  copy->writeConfiguration(again);
  // Writing what was read gives the same tree, so no setting is lost or altered on the way.
  EXPECT_EQ(node, again);
  EXPECT_TRUE(log.errors().empty());

  // A grabber that shows a camera already goes on with the new settings.
  ASSERT_TRUE(grabber->applyParameter());
  channelOf(*grabber)->readConfiguration(node.get_child("channels").front().second);
  // The first opening is by applyParameter(), the second by reading the configuration. The
  // settings made at the start opened nothing.
  EXPECT_EQ(camera->timesOpened, 2);
  EXPECT_TRUE(grabber->isCreated());
}

TEST_F(CameraGrabberTest, listsSettingsAndProperties)
{
  EXPECT_EQ(grabber->getAllSettings(0),
            (Strings{"all settings of channel 0:", "camera video mode:\tauto", "camera framesize:\t-1 x -1"}));
  const Strings lines = grabber->getAllProperties(0);
  // One heading and five lines for each of 13 properties: 1 + 13 * 5 = 66.
  ASSERT_EQ(lines.size(), 66u);
  EXPECT_EQ(Strings(lines.begin(), lines.begin() + 6),
            (Strings{"All properties of channel 0:", "\tId: 10", "\tName: PROP_BRIGHTNESS", "\tDescription: brightness",
                     "\tValue: -3", "\tRaw-Value: -1"}));
  EXPECT_THROW(grabber->getCameraId(1), aux::IndexOutOfRangeException);
  EXPECT_EQ(Grabber(2, 5, false, 0, 0).getCameraId(1), 5u);
}
