/*
 * Looks through a camera mounted on a robot arm and finds a blue block in the rendered picture.
 * Tests turn the joint or change the configuration, then compare the block's pixel with one worked
 * out from the geometry. turnJoint() returns only after the new angle has been measured and passed
 * on, so the next picture shows it.
 */
#include "devices/gui/MountedCameraViewer.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Block.h"
#include "auxiliaries/gl/Scene.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"

#include <QApplication>
#include <boost/property_tree/json_parser.hpp>
#include <gtest/gtest.h>

using namespace lirka;

namespace
{
/// A camera at the origin, which looks upwards at a small blue block.
class MountedCameraViewerTest : public testing::Test
{
protected:
  MountedCameraViewerTest()
  {
    const auto place = boost::make_shared<aux::LocalCoordinateFrame>();
    place->setTranslation(std::vector<float>{.5f, .25f, 5});
    scene->addObjectVisualization(boost::make_shared<aux::gl::Block>(place, .1, .1, .1, 0, 0, 1));
  }

  /// The pixel in which the block is seen.
  cv::Point2d find()
  {
    const QImage picture = viewer->grabFramebuffer();
    cv::Point2d sum;
    int count = 0;
    for (int y = 0; y < picture.height(); ++y)
      for (int x = 0; x < picture.width(); ++x)
        if (const QColor color = picture.pixelColor(x, y); color.blue() > 2 * color.red() + 40)
        {
          sum += cv::Point2d(x, y);
          ++count;
        }
    // Without a blue pixel the result lies outside the picture, and nothing is divided by zero.
    return count ? sum / count : cv::Point2d(-1, -1);
  }
  void turnJoint(float angle) const
  {
    chain->setStepSize(unit::Time::from_value(.001));
    chain->startCommunication(false);
    chain->setJointAngle(0, angle);
    // Exact comparison works because the simulated joint ends on the very value it was told.
    while (chain->getJointAngle(0) != angle)
      chain->waitUntilCommunicated();
    chain->stopCommunication();
    chain->updatedUserSideMeasurementSlot();
  }

  const LogRecorder log;
  const boost::shared_ptr<aux::gl::Scene> scene = boost::make_shared<aux::gl::Scene>();
  const boost::shared_ptr<robots::Arm> chain = boost::make_shared<robots::Arm>();
  const boost::shared_ptr<dev::gui::MountedCameraViewer> viewer =
    boost::make_shared<dev::gui::MountedCameraViewer>(scene, chain, false);
};

void expectNear(const cv::Point2d& expected, const cv::Point2d& actual)
{
  EXPECT_NEAR(expected.x, actual.x, 2);
  EXPECT_NEAR(expected.y, actual.y, 2);
}
}

TEST_F(MountedCameraViewerTest, movesWithTheJoint)
{
  expectNear({420, 290}, find());
  turnJoint(static_cast<float>(CV_PI / 2));
  // Seen from the centre (320, 240), the block moves from (100, 50) to (50, -100), a quarter turn.
  expectNear({370, 140}, find());
}

TEST_F(MountedCameraViewerTest, keepsHowItIsMounted)
{
  aux::ConfigurationNode mounted, written;
  std::istringstream text(R"({"coordinate frame": {"initial translation": [0.25, 0, 0]}, "mounting joint": 7,
                              "image width": 320, "image height": 240})");
  boost::property_tree::read_json(text, mounted);
  viewer->readConfiguration(mounted);
  EXPECT_EQ(QSize(320, 240), viewer->size());
  turnJoint(static_cast<float>(CV_PI));
  // Half a turn carries the camera to x = -0.25, so the block is 0.75 and 0.25 away. At 100 pixels
  // per unit this is (-75, -25) from the centre (160, 120).
  expectNear({85, 95}, find());
  mounted.erase("coordinate frame");
  // A frame that is not mentioned stays as it was.
  viewer->readConfiguration(mounted);
  expectNear({85, 95}, find());

  // Written while the joint is turned. What is stored must be the mounting itself and not the
  // present pose, or the block would be elsewhere once the joint is back at 0.
  viewer->writeConfiguration(written);
  turnJoint(0);
  viewer->readConfiguration(written);
  expectNear({185, 145}, find());

  written.put_child("calibration matrix", {});
  EXPECT_THROW(viewer->readConfiguration(written), aux::FailedAssertionException);
}
