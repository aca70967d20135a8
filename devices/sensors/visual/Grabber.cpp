#include "devices/sensors/visual/Grabber.h"

#include "auxiliaries/Log.h"

namespace lirka::dev::sensors::visual
{
Grabber::Grabber(const std::string& name, const GrabberChannelPtr& channel) : Grabber(name, std::vector{channel})
{
  connectToStartSignal([this] { prepareStart(); });
  connectToQuitSignal([this] { processQuit(); });
}

Grabber::Grabber(const std::string& name, const GrabberChannelPtr& first, const GrabberChannelPtr& second)
  : Grabber(name, std::vector{first, second})
{}

void Grabber::log(aux::LOG_LEVEL level, const std::string& message, const char* operation) const
{
  const std::string source = std::string("lirka::dev::sensors::visual::Grabber::") + operation + "()";
  aux::Singleton<aux::Log>::getInstance()->log(level, message, source);
}

// Channels

GrabberChannelPtr Grabber::getGrabberChannel(unsigned int channel) const
{
  const Channels::Objects channels = mChannels->getValue();
  if (channel >= channels.size())
    LIRKA_THROW(aux::IndexOutOfRangeException, buildChannelErrorMessage(channel));
  return channels[channel];
}

std::string Grabber::buildChannelErrorMessage(unsigned int channel) const
{
  const unsigned int count = getNumChannels();
  return "Channel " + std::to_string(channel) + "is out of range! Only channel 0"
         + (count > 1 ? ".." + std::to_string(count - 1) : "") + " available";
}

void Grabber::forEachChannel(const std::function<void(const GrabberChannelPtr&)>& function)
{
  for (const GrabberChannelPtr& channel : mChannels->getValue())
    function(channel);
  mChannels->connectToObjectAddedSignal([this, function](int index) { function(getGrabberChannel(index)); });
}

void Grabber::setImage(unsigned int channel, const cv::Mat& image)
{
  const GrabberChannelPtr target = getGrabberChannel(channel);
  const QWriteLocker locker(&mImageLock);
  target->image = image;
}

std::string Grabber::getSourceInfo(unsigned int channel) const
{
  const GrabberChannelPtr source = getGrabberChannel(channel);
  const std::lock_guard<std::mutex> guard(mInformationMutex);
  return source->information;
}

void Grabber::setChannelInfoString(unsigned int channel, const std::string& information)
{
  const GrabberChannelPtr target = getGrabberChannel(channel);
  const std::lock_guard<std::mutex> guard(mInformationMutex);
  target->information = information;
}

// Opening and closing

/// The grabber's own thread gives up once it shall stop: whoever holds the lock may be waiting for its end.
template<class Lock> bool Grabber::acquire(Lock& lock) const
{
  if (!isCurrentThread())
  {
    lock.lock();
    return true;
  }
  while (!lock.try_lock_for(std::chrono::milliseconds(10)))
    if (stopRequested())
      return false;
  return true;
}

void Grabber::endThread()
{
  if (isCurrentThread())
    requestStop();
  else
    stop();
}

bool Grabber::applyParameter()
{
  endThread();
  const bool wasCreated = mIsCreated.exchange(false); // Else others begin to wait until a slow source is open again.
  {
    const std::lock_guard<std::shared_timed_mutex> guard(mCreationMutex);
    if (!create(wasCreated))
      return false;
  }
  onCreated();
  return true;
}

bool Grabber::create(bool wasCreated)
try
{
  if (wasCreated || mIsCreated)
    closeSources();
  if (getNumChannels() == 0)
    LIRKA_THROW(CreateGrabberException, copyOfName() + ": There is no channel");
  onCreateGrabber();
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    setChannelInfoString(i, onGetSourceInfo(i));
  return mIsCreated = true;
}
catch (const aux::ExceptionBase& exception)
{
  log(aux::LEVEL_ERROR, exception.getMessage(), "applyParameter");
  log(aux::LEVEL_WARNING, copyOfName() + ": Couldn't apply Parameter! Change Parameter and try again.",
      "applyParameter");
  closeSources();
  return false;
}

void Grabber::closeGrabber()
{
  mIsCreated = false;
  if (!isCurrentThread())
    stop();
  std::unique_lock<std::shared_timed_mutex> locker(mCreationMutex, std::defer_lock);
  if (acquire(locker))
    closeSources();
  if (isCurrentThread())
    requestStop();
}

void Grabber::closeSources()
{
  mIsCreated = false;
  onCloseGrabber();
  for (unsigned int i = 0; i < getNumChannels(); ++i)
  {
    setChannelInfoString(i, "");
    setImage(i, cv::Mat());
  }
}

// Grabbing

void Grabber::step(unit::Time)
try
{
  grab();
}
catch (const GrabberGrabException&)
{
  // It is in the log, and this thread ends because the grabber is closed.
}
catch (const GrabberRecordingException&)
{}

void Grabber::grab()
{
  std::optional<std::string> failure;
  std::vector<cv::Mat> frames;
  {
    std::shared_lock<std::shared_timed_mutex> creation(mCreationMutex, std::defer_lock);
    if (!acquire(creation))
      return;
    const QWriteLocker images(&mImageLock);
    failure = grabChannels();
    if (mIsRecording)
      frames = copyOfImages();
  }
  if (failure)
    failToGrab(*failure);
  measureFrameRate();
  record(frames);
}

/// Returns what went wrong.
std::optional<std::string> Grabber::grabChannels()
try
{
  std::string failures;
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    try
    {
      onGrab(i);
    }
    catch (const GrabberGrabException&)
    {
      failures += (failures.empty() ? "" : "\n") + ("Channel " + std::to_string(i)) + ": cvCapture.read() error!";
    }
  return failures.empty() ? std::nullopt : std::optional(failures);
}
catch (const std::exception& exception)
{
  return exception.what();
}

void Grabber::failToGrab(const std::string& reason)
{
  log(aux::LEVEL_ERROR, copyOfName() + ": " + reason, "grab");
  closeGrabber();
  LIRKA_THROW(GrabberGrabException, "[Grabber::grab] Error in grabber \"" + copyOfName() + "\" on grabbing: " + reason);
}

std::vector<cv::Mat> Grabber::copyOfImages() const
{
  std::vector<cv::Mat> images;
  for (const GrabberChannelPtr& channel : mChannels->getValue())
    images.push_back(channel->image);
  return images;
}

void Grabber::setFramerate(double framesPerSecond)
{
  const bool wasRunning = isRunning();
  if (wasRunning)
    stop();
  setStepSize(unit::Time::from_value(1 / framesPerSecond));
  if (wasRunning)
    start();
}

void Grabber::measureFrameRate()
{
  constexpr unsigned int FRAMES_PER_MEASUREMENT = 5;
  const std::lock_guard<std::mutex> guard(mInformationMutex);
  if (++mFrameCounter < FRAMES_PER_MEASUREMENT)
    return;
  const auto now = std::chrono::steady_clock::now();
  mMeasuredFrameRate = FRAMES_PER_MEASUREMENT / std::chrono::duration<double>(now - mLastMeasurement).count();
  mFrameCounter = 0;
  mLastMeasurement = now;
}

void Grabber::prepareStart()
{
  mIsGrabbing = true;
  mMeasuredFrameRate = 0;
  const std::lock_guard<std::mutex> guard(mInformationMutex);
  mFrameCounter = 0;
  mLastMeasurement = std::chrono::steady_clock::now();
}

void Grabber::processQuit()
{
  mMeasuredFrameRate = 0;
  stopRecording();
  mIsGrabbing = false;
}
}
