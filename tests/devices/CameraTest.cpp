/*
 * Creates the simulated camera through the component factory and checks that its picture changes
 * from 2 x 2 to the configured size once it has communicated.
 */
#include "devices/Camera.h"

#include "auxiliaries/MatData.h"
#include "devices/ComponentDeclaration.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;

TEST(Camera, showsPicturesOfTheSizeThatWasRead)
{
  const auto camera = boost::dynamic_pointer_cast<dev::Camera>(
    aux::Singleton<dev::ComponentFactory>::getInstance()->allocate("lirka.dev.SimulatedCamera"));
  ASSERT_TRUE(camera);
  EXPECT_EQ(camera->getData().size(), cv::Size(2, 2));
  aux::ConfigurationNode node;
  node.put("pictureSizeX", 480);
  node.put("pictureSizeY", 640);
  camera->readConfiguration(node);
  camera->start();
  camera->waitUntilCommunicated();
  // cv::Size takes the width first, so pictureSizeX is the number of rows, 480, and pictureSizeY
  // the number of columns.
  EXPECT_EQ(camera->getData().size(), cv::Size(640, 480));
  EXPECT_EQ(cv::countNonZero(camera->getData()), 0);
}
