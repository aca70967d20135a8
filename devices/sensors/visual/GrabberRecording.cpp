#include "auxiliaries/Log.h"
#include "devices/sensors/visual/Grabber.h"
#include "devices/sensors/visual/keepFormerFiles.h"

#include <opencv2/imgcodecs.hpp>

namespace lirka::dev::sensors::visual
{
namespace
{
/// Where the file name's extension begins, or its end. Folders may have dots as well.
size_t findExtension(const std::string& path)
{
  const size_t dot = path.rfind('.');
  const size_t slash = path.rfind('/');
  const bool hasExtension = dot != std::string::npos && (slash == std::string::npos || dot > slash);
  return hasExtension ? dot : path.size();
}

std::string withExtension(const std::string& name, const std::string& extension)
{
  return findExtension(name) == name.size() ? name + extension : name;
}

constexpr char SNAPSHOT_EXTENSION[] = ".jpg";
constexpr char RECORD_EXTENSION[] = ".avi";

template<class SetName> void nameAll(unsigned int channels, std::string name, const SetName& setName)
{
  const size_t extension = findExtension(name);
  for (unsigned int i = 0; i < channels && !name.empty(); ++i)
  {
    const std::string addition = channels > 1 ? Grabber::getChannelSaveFilenameAddition(i) : "";
    setName(i, name.substr(0, extension) + addition + name.substr(extension));
  }
}
}

void Grabber::setSnapshotName(const std::string& name)
{
  nameAll(getNumChannels(), name, [this](unsigned int i, const std::string& file) { setSnapshotName(i, file); });
}

void Grabber::setRecordName(const std::string& name)
{
  nameAll(getNumChannels(), name, [this](unsigned int i, const std::string& file) { setRecordName(i, file); });
}

void Grabber::setSnapshotName(unsigned int channel, const std::string& name)
{
  const GrabberChannelPtr target = getGrabberChannel(channel);
  if (!name.empty())
    target->snapshotFile->setValue(withExtension(name, SNAPSHOT_EXTENSION));
}

void Grabber::setRecordName(unsigned int channel, const std::string& name)
{
  const GrabberChannelPtr target = getGrabberChannel(channel);
  if (!name.empty())
    target->recordFile->setValue(withExtension(name, RECORD_EXTENSION));
}

std::string Grabber::getSnapshotName(unsigned int channel) const
{
  return getGrabberChannel(channel)->snapshotFile->getPath(true);
}

std::string Grabber::getRecordName(unsigned int channel) const
{
  return getGrabberChannel(channel)->recordFile->getPath(true);
}

void Grabber::saveSnapshot(unsigned int channel) const
{
  cv::Mat image;
  {
    const GrabberChannelPtr source = getGrabberChannel(channel);
    const QReadLocker locker(&mImageLock);
    image = source->image;
  }
  const std::string number = std::to_string(channel);
  if (image.empty())
    LIRKA_THROW(GrabberSnapshotException, "[Grabber::saveSnapshot] Channel " + number + ": Image matrix is empty!");
  const std::string file = getSnapshotName(channel);
  std::string reason = "\"" + file + "\" cannot be written.";
  try
  {
    if (keepFormerFiles(file) && cv::imwrite(file, image))
      return;
  }
  catch (const std::exception& exception)
  {
    reason = exception.what();
  }
  LIRKA_THROW(GrabberSnapshotException, copyOfName() + " Channel " + number + ": could not save snapshot! " + reason);
}

void Grabber::saveSnapshotAllCams() const
{
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    saveSnapshot(i);
}

void Grabber::startRecording(double frameRate, unsigned int code, bool isColored, bool startsThread)
{
  if (mIsRecording.exchange(true))
    return log(aux::LEVEL_WARNING, copyOfName() + ": Grabber is already recording", "startRecording");
  const unsigned int recording = openVideoWriters(frameRate, code, isColored);
  if (recording < getNumChannels())
    LIRKA_THROW(GrabberRecordingException, "Start recording: only " + std::to_string(recording) + " of "
                                             + std::to_string(getNumChannels()) + " recording!");
  if (!startsThread || mIsGrabbing || isRunning())
    return;
  log(aux::LEVEL_MESSAGE, copyOfName() + ": Grabbing started on recording", "startRecording");
  mIsStartedByRecording = true;
  start();
}

/// Returns how many channels record.
unsigned int Grabber::openVideoWriters(double frameRate, unsigned int code, bool isColored)
{
  std::vector<cv::Mat> images;
  {
    const QReadLocker locker(&mImageLock);
    images = copyOfImages();
  }
  unsigned int recording = 0;
  for (unsigned int i = 0; i < images.size(); ++i)
  {
    const GrabberChannelPtr channel = getGrabberChannel(i);
    const std::string file = getRecordName(i);
    bool isOpen = false;
    {
      const std::lock_guard<std::mutex> guard(mRecordingMutex);
      isOpen = channel->videoWriter.open(file, code, frameRate, images[i].size(), isColored);
    }
    recording += isOpen;
    tellOfRecording(i, isOpen);
  }
  return recording;
}

void Grabber::tellOfRecording(unsigned int channel, bool isOpen) const
{
  const std::string name = copyOfName() + ": Channel " + std::to_string(channel), file = getRecordName(channel);
  if (isOpen)
    log(aux::LEVEL_MESSAGE, name + " recording to " + file, "startRecording");
  else
    log(aux::LEVEL_WARNING,
        name + " cannot record to " + file + ". Its folder must exist, and its name must end with .avi or alike.",
        "startRecording");
}

void Grabber::record(const std::vector<cv::Mat>& frames)
{
  unsigned int i = 0;
  try
  {
    const std::lock_guard<std::mutex> guard(mRecordingMutex);
    for (; i < frames.size(); ++i)
      getGrabberChannel(i)->videoWriter.write(frames[i]);
    return;
  }
  catch (const std::exception& exception)
  {
    const std::string reason =
      "[Grabber::grab] Error recording channel" + std::to_string(i) + ": " + std::string(exception.what());
    log(aux::LEVEL_ERROR, copyOfName() + ": " + reason, "grab");
    closeGrabber();
    LIRKA_THROW(GrabberRecordingException, reason);
  }
}

void Grabber::stopRecording()
{
  if (!mIsRecording.exchange(false))
    return;
  if (mIsStartedByRecording.exchange(false))
    endThread();
  const std::lock_guard<std::mutex> guard(mRecordingMutex);
  for (const GrabberChannelPtr& channel : mChannels->getValue())
    channel->videoWriter.close();
}
}
