/*
 * Checks PictureGrabber with small pictures written to temporary folders, each of one brightness,
 * so that a single pixel tells which file a channel shows. Single pictures, pairs and a
 * configuration written and read back are covered, and LogRecorder holds the errors that failed
 * openings leave.
 */
#include "devices/sensors/visual/PictureGrabber.h"

#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <fstream>
#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>

using namespace lirka;
using namespace lirka::dev::sensors::visual;

namespace
{
// Writes a single colour channel, whereas brightnessOf() accepts three only, so the grabber has to
// convert what it reads.
std::string writePicture(const QTemporaryDir& folder, const char* name, int brightness)
{
  const std::string file = folder.filePath(name).toStdString();
  cv::imwrite(file, cv::Mat(3, 4, CV_8UC1, cv::Scalar(brightness)));
  return file;
}

int brightnessOf(const PictureGrabber& grabber, unsigned int channel = 0)
{
  const cv::Mat image = grabber.getImage(channel);
  // An empty matrix has type 0, which is CV_8UC1, so it gives -1 as well and no pixel is accessed.
  return image.type() == CV_8UC3 ? image.at<cv::Vec3b>(1, 1)[2] : -1;
}
}

TEST(PictureGrabber, showsAnotherPictureWhenItsFileNameChanges)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  PictureGrabber grabber;
  int changes = 0;
  // The function runs inside the call that emits the signal. The grab in it would hang if the
  // grabber still held a lock that grab() needs.
  QObject::connect(&grabber, &PictureGrabber::pictureChanged, [&] {
    ++changes;
    grabber.grab(); // as steps do
  });
  const std::string dark = writePicture(folder, "dark.png", 20);
  grabber.setSourceFile(dark);
  EXPECT_TRUE(grabber.isCreated());
  EXPECT_EQ(brightnessOf(grabber), 20);
  EXPECT_EQ(grabber.getSourceInfo(0), dark);
  EXPECT_TRUE(grabber.applyParameter());
  grabber.setSourceFile(writePicture(folder, "bright.png", 200));
  EXPECT_EQ(brightnessOf(grabber), 200);
  // Two new file names and the applyParameter() between them give one signal each.
  EXPECT_EQ(changes, 3);

  const std::string directory = folder.path().toStdString();
  // The path exists but is no picture. The previous picture must vanish rather than stay on show.
  grabber.setSourceFile(directory);
  EXPECT_FALSE(grabber.isCreated());
  EXPECT_TRUE(grabber.getImage(0).empty());
  EXPECT_EQ(log.errors(),
            std::vector<std::string>{"PictureGrabber: FileNameChanged: Grabbing failed on Channel 0 from \"" + directory
                                     + "\""});
  EXPECT_THROW(grabber.getSourceFile(1), aux::IndexOutOfRangeException);
}

TEST(PictureGrabber, saysWhichPictureIsTooLarge)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  const std::string file = folder.filePath("large.pgm").toStdString();
  // A header alone is enough: it announces 1.6 billion pixels, more than the 2^30 that OpenCV
  // accepts by default.
  std::ofstream(file) << "P5 40000 40000 255\n";
  PictureGrabber grabber;
  grabber.setSourceFile(file);
  // The second attempt, as setSourceFile() has already tried to open the picture.
  EXPECT_FALSE(grabber.applyParameter());
  EXPECT_EQ(log.errors().size(), 2u);
}

TEST(PictureGrabber, saysWhichPictureOfAPairIsMissing)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  // Only the second file is missing, so the message has to name channel 1.
  PictureGrabber pair(writePicture(folder, "left.png", 20), "/missing.png");
  EXPECT_FALSE(pair.applyParameter());
  EXPECT_EQ(log.errors(),
            std::vector<std::string>{"StereoPictureGrabber Channel 1: Could not read from \"/missing.png\""});
  EXPECT_THROW(pair.grab(), GrabberGrabException);
}

TEST(PictureGrabber, readsItsChannelsFromAConfiguration)
{
  const QTemporaryDir folder;
  const auto pair =
    boost::make_shared<PictureGrabber>(writePicture(folder, "left.png", 20), writePicture(folder, "right.png", 30));
  aux::ConfigurationNode node;
  pair->writeConfiguration(node);
  // Starts without any file, so both pictures can come only from the node. Their different
  // brightness would reveal swapped channels.
  const auto copy = boost::make_shared<PictureGrabber>();
  copy->readConfiguration(node);
  EXPECT_EQ(brightnessOf(*copy, 0), 20);
  EXPECT_EQ(brightnessOf(*copy, 1), 30);
}
