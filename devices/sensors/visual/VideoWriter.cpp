#include "devices/sensors/visual/VideoWriter.h"

#include "auxiliaries/Log.h"
#include "devices/sensors/visual/Instances.h"
#include "devices/sensors/visual/RecordingFormat.h"
#include "devices/sensors/visual/keepFormerFiles.h"

#include <QFileInfo>
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <map>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>
#include <sstream>

namespace lirka::dev::sensors::visual
{
namespace
{
/// Those of OpenCV that take files. Numbered names may stand for a series of pictures.
std::vector<int> backEndsFor(const std::string& file)
{
  const bool isNumbered = file.find_first_of("0123456789%", file.rfind('/')) != std::string::npos;
  return isNumbered ? std::vector<int>{cv::CAP_FFMPEG, cv::CAP_IMAGES} : std::vector<int>{cv::CAP_FFMPEG};
}

std::string absolute(const std::string& file)
{
  return QFileInfo(QString::fromStdString(file)).absoluteFilePath().toStdString();
}
}

cv::VideoCapture openVideo(const std::string& file)
{
  const std::string path = absolute(file);
  for (const int backEnd : backEndsFor(path))
    if (cv::VideoCapture video(path, backEnd); video.isOpened())
      return video;
  return {};
}

namespace
{
/// OpenCV leaves out frames that have other channels than the video, and tells nobody.
cv::Mat withColors(const cv::Mat& frame, bool isColored)
{
  static const std::map<std::pair<int, bool>, int> conversions = {
    {{1, true}, cv::COLOR_GRAY2BGR},
    {{3, false}, cv::COLOR_BGR2GRAY},
    {{4, true}, cv::COLOR_BGRA2BGR},
    {{4, false}, cv::COLOR_BGRA2GRAY},
  };
  const auto conversion = conversions.find({frame.channels(), isColored});
  if (conversion == conversions.end())
    return frame;
  cv::Mat converted;
  cv::cvtColor(frame, converted, conversion->second);
  return converted;
}

/// OpenCV writes beyond its memory when it encodes narrower frames as Motion JPEG.
bool isTooNarrow(cv::Size size, unsigned int code)
{
  constexpr int NARROWEST = 8;
  return code == RecordingFormat::RECORD_MJPG && size.width < NARROWEST;
}

/// Some containers take Motion JPEG or raw frames, but nobody finds them there again. A picture holds a single frame,
/// unless its name has a place for a number.
bool wouldBeLost(const std::string& file, unsigned int code)
{
  const QFileInfo name(QString::fromStdString(file));
  if (cv::haveImageWriter(file)) // which tells nobody when it cannot write
    return !name.fileName().contains('%') || !QFileInfo(name.path()).isWritable();
  static const QStringList mpegStreams{"mpg", "mpeg", "vob", "ts", "mts", "m2ts"};
  const QString container = name.suffix().toLower();
  const bool isRaw = code == RecordingFormat::RECORD_RAW;
  return (isRaw && container == "mov")
         || ((isRaw || code == RecordingFormat::RECORD_MJPG) && mpegStreams.contains(container));
}

/// OpenCV does not tell. Disks that are as good as full may refuse a frame.
bool isDiskFull(const std::string& file)
{
  constexpr uintmax_t LEAST_ROOM = 1 << 20;
  std::error_code error; // with which there seems to be much room
  const auto disk = std::filesystem::space(std::filesystem::path(file).parent_path(), error);
  return disk.available < LEAST_ROOM && disk.capacity > 0; // Some disks on networks tell nothing.
}
}

VideoWriter::VideoWriter() { Instances<VideoWriter>::add(this); }

VideoWriter::~VideoWriter() { Instances<VideoWriter>::remove(this); }

void VideoWriter::closeAll()
{
  Instances<VideoWriter>::visitAfterCrash([](VideoWriter& writer) {
    if (const std::unique_lock<std::timed_mutex> isFree(writer.mMutex, std::chrono::seconds(1)); isFree)
      writer.mWriter.release();
  });
}

void VideoWriter::close()
{
  const std::lock_guard<std::timed_mutex> guard(mMutex);
  mWriter.release();
}

bool VideoWriter::open(const std::string& file, unsigned int code, double frameRate, cv::Size size, bool isColored)
{
  constexpr double HIGHEST_RATE = 1000; // Files lose frames above it.
  const std::lock_guard<std::timed_mutex> guard(mMutex);
  mWriter.release();
  mFile = absolute(file);
  mSize = size;
  mIsColored = isColored;
  mHasComplained = false;
  if (isTooNarrow(size, code) || wouldBeLost(mFile, code) || !keepFormerFiles(mFile))
    return false;
  const int backEnd = cv::haveImageWriter(mFile) ? cv::CAP_IMAGES : cv::CAP_FFMPEG;
  return mWriter.open(mFile, backEnd, static_cast<int>(code), std::min(frameRate, HIGHEST_RATE), size, isColored);
}

bool VideoWriter::isOpened() const
{
  const std::lock_guard<std::timed_mutex> guard(mMutex);
  return mWriter.isOpened();
}

void VideoWriter::write(const cv::Mat& frame)
{
  const std::lock_guard<std::timed_mutex> guard(mMutex);
  if (!mWriter.isOpened())
    return;
  const bool fits = frame.size() == mSize;
  if (fits)
    mWriter.write(withColors(frame, mIsColored));
  if (mHasComplained || (fits && !isDiskFull(mFile)))
    return;
  mHasComplained = true;
  std::ostringstream text;
  if (fits)
    text << "The disk is full. \"" << mFile << "\" will lack frames, or cannot be read at all.";
  else
    text << "\"" << mFile << "\" holds frames of " << mSize << " and leaves out those of " << frame.size() << ".";
  aux::Singleton<aux::Log>::getInstance()->error(text.str(), "lirka::dev::sensors::visual::VideoWriter::write()");
}
}
