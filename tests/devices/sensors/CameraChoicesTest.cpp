// The names that files hold, and the ids that OpenCV is handed as they are.
#include "devices/sensors/camera/Decoding.h"
#include "devices/sensors/camera/FrameRate.h"
#include "devices/sensors/camera/Property.h"
#include "devices/sensors/camera/Setting.h"
#include "devices/sensors/camera/VideoMode.h"

#include <gtest/gtest.h>
#include <opencv2/imgproc.hpp>
#include <opencv2/videoio.hpp>

using namespace lirka::dev::sensors::camera;

// The ids reach OpenCV unconverted, so one that differs from its constant would select another
// conversion or property without any error.
TEST(CameraChoices, haveTheIdsOfOpenCV)
{
  EXPECT_EQ(Decoding::type().get("RG_TO_BGR").id(), static_cast<unsigned int>(cv::COLOR_BayerRG2BGR));
  EXPECT_EQ(Setting::type().get("SETTING_FPS").id(), static_cast<unsigned int>(cv::CAP_PROP_FPS));
  const std::vector<unsigned int> properties = {cv::CAP_PROP_BRIGHTNESS,
                                                cv::CAP_PROP_SATURATION,
                                                cv::CAP_PROP_HUE,
                                                cv::CAP_PROP_GAIN,
                                                cv::CAP_PROP_EXPOSURE,
                                                cv::CAP_PROP_WHITE_BALANCE_BLUE_U,
                                                cv::CAP_PROP_SHARPNESS,
                                                cv::CAP_PROP_AUTO_EXPOSURE,
                                                cv::CAP_PROP_GAMMA,
                                                cv::CAP_PROP_TEMPERATURE,
                                                cv::CAP_PROP_WHITE_BALANCE_RED_V,
                                                cv::CAP_PROP_ZOOM,
                                                cv::CAP_PROP_FOCUS};
  // The comparison covers the order as well as the ids, so a property that is added, removed or
  // moved has to be changed here too.
  const auto& offered = Property::type().list();
  EXPECT_EQ(std::vector<unsigned int>(offered.begin(), offered.end()), properties);
}

TEST(CameraChoices, keepTheirNamesInFiles)
{
  EXPECT_EQ(FrameRate::type().get(2).name(), "FRAMERATE_1_875");
  // The name spells "Framerate" while the class is FrameRate. It is a stored name, so it has to
  // stay like this even if the class is renamed, or files that hold it would no longer match.
  EXPECT_EQ(FrameRate::type().get(1).name(), "lirka::dev::sensors::camera::Framerate::UNDEFINED");
  // This is 2^32 - 3, the unsigned form of -3.
  EXPECT_EQ(FrameRate::type().get("FRAMERATE_NOT_SET").id(), 4294967293);
  // The name is what files hold; the pretty string is separate text, so changing it leaves files
  // readable.
  EXPECT_EQ(VideoMode::type().get("MODE_BY_NUM_9").prettyString(), "mode #9");
}
