/*
 * Plays one or two videos by joining a file parameter and a VideoReader per channel with the
 * grabber's frame rate. Creating the grabber opens the readers, takes the smaller frame count and
 * derives the rate from the first file and the speed factor. After that each grab passes through
 * showNext(), and restart() follows when a looped video is behind its end. Readers are stored and
 * loaded atomically, so a thread that has fetched one can go on using it while the grabber closes.
 */
#include "devices/sensors/visual/VideoGrabber.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/lockedValue.h"
#include "devices/sensors/visual/VideoChannel.h"
#include "devices/sensors/visual/VideoReader.h"

#include <algorithm>

namespace lirka::dev::sensors::visual
{
namespace
{
boost::intrusive_ptr<aux::NumericParameter<double>> speedParameter(VideoGrabber* owner, double factor)
{
  return new aux::NumericParameter<double>(owner, "speed factor", factor, 0.001, 20, 0.1);
}
}

VideoGrabber::VideoGrabber(const std::string& file, bool isLooped, double speedFactor)
  : Grabber("VideoGrabber", boost::make_shared<VideoChannel>(file)),
    mLooped(new aux::BoolParameter(this, "looped", isLooped)),
    mSpeedFactor(speedParameter(this, speedFactor))
{
  watchParameters();
}

VideoGrabber::VideoGrabber(const std::string& firstFile, const std::string& secondFile, bool isLooped,
                           double speedFactor)
  : Grabber("StereoVideoGrabber", boost::make_shared<VideoChannel>(firstFile),
            boost::make_shared<VideoChannel>(secondFile)),
    mLooped(new aux::BoolParameter(this, "looped", isLooped)),
    mSpeedFactor(speedParameter(this, speedFactor))
{
  watchParameters();
}

// As long as this destructor runs, virtual calls still reach onCloseGrabber() of this class; in
// the base's they would not.
VideoGrabber::~VideoGrabber() { doCleanUp(); }

void VideoGrabber::watchParameters()
{
  connect(mSpeedFactor.get(), &aux::Parameter::valueChanged, this, &VideoGrabber::speedFactorChanged);
  forEachChannel([this](const GrabberChannelPtr& channel) {
    if (const auto video = boost::dynamic_pointer_cast<VideoChannel>(channel))
      connect(video->file.get(), &aux::Parameter::valueChanged, this,
              [this, file = video->file.get()] { fileNameChanged(*file); });
  });
}

void VideoGrabber::fileNameChanged(const aux::FileParameter& file)
{
  // An emptied name closes the grabber without announcing another video.
  if (file.getPath(true) == ".")
    return closeGrabber();
  if (applyParameter())
    Q_EMIT doVideoChanged();
}

void VideoGrabber::speedFactorChanged()
{
  // A closed grabber has no source rate to scale. The factor is not lost, since onCreateGrabber()
  // applies it.
  if (!isCreated())
    return;
  // Starts from the file's own rate, not the current one, or successive factors would multiply: 25
  // frames per second with factor 2 and then 3 gives 50 and then 75.
  setFramerate(getSourceFramerate(0) * getSpeedFactor());
  Q_EMIT doSpeedFactorChanged();
}

void VideoGrabber::setLooped(bool isLooped) { mLooped->setValue(isLooped, true); }
bool VideoGrabber::getLooped() const { return aux::lockedValue(mLooped); }
void VideoGrabber::setSpeedFactor(double factor) { mSpeedFactor->setValue(factor, true); }
double VideoGrabber::getSpeedFactor() const { return aux::lockedValue(mSpeedFactor); }

// What the files tell

VideoGrabber::ReaderPtr VideoGrabber::getReader(unsigned int channel) const
{
  // Belongs with the atomic stores in openVideo() and onCloseGrabber(). The copy returned keeps
  // the reader alive, so callers should fetch it once and test that copy for null.
  return std::atomic_load(&getChannelAs<VideoChannel>(channel)->reader);
}

std::string VideoGrabber::getSourceFile(unsigned int channel) const
{
  if (channel >= getNumChannels())
    LIRKA_THROW(aux::IndexOutOfRangeException, "VideoGrabber::setSourceFile");
  return getChannelAs<VideoChannel>(channel)->file->getPath(true);
}

double VideoGrabber::getSourceProperty(unsigned int channel, int propertyId) const
{
  if (channel >= getNumChannels())
    LIRKA_THROW(aux::IndexOutOfRangeException, "VideoGrabber::getSourceProperty");
  const ReaderPtr reader = getReader(channel);
  // OpenCV answers 0 for a property it does not support, and a closed channel counts the same
  // here. A property whose value really is 0 therefore throws as well.
  const double value = reader ? reader->getProperty(propertyId) : 0;
  if (value == 0)
    LIRKA_THROW(GrabberGrabException, "Unsupported property.");
  return value;
}

double VideoGrabber::getSourceFramerate(unsigned int channel) const
{
  constexpr double USUAL_RATE = 30;
  constexpr double HIGHEST_RATE = 1000; // Files without any rate seem to have one of a million.
  const ReaderPtr reader = getReader(channel);
  // A closed channel ends up with the usual rate, like a file whose rate is 0, negative or above
  // 1000.
  const double rate = reader ? reader->getFrameRate() : 0;
  if (rate > 0 && rate <= HIGHEST_RATE)
    return rate;
  aux::Singleton<aux::Log>::getInstance()->warning("Could not read fps of source file. Defaulting to 30.0 fps.",
                                                   "lirka::dev::sensors::visual::VideoGrabber::getSourceFramerate()");
  return USUAL_RATE;
}

double VideoGrabber::getSourceEncoding(unsigned int channel) const
{
  return getSourceProperty(channel, cv::CAP_PROP_FOURCC);
}

// Positions

unsigned int VideoGrabber::getPositionAbsolute() const
{
  // The first channel speaks for both. Negative positions are raised to 0 because converting them
  // to an unsigned number would be undefined.
  const ReaderPtr reader = getReader(0);
  return reader ? std::max(0.0, reader->getPosition()) : 0;
}

double VideoGrabber::getPositionRelative() const
{
  // Copied once, so that the test and the division see the same count even if another thread
  // changes it. Position 25 of 100 frames gives 0.25.
  const unsigned int count = mFrameCount;
  return count > 0 ? getPositionAbsolute() / static_cast<double>(count) : 0;
}

void VideoGrabber::setPositionAbsolute(unsigned int frame)
{
  // With 100 frames, 0 to 99 are allowed. While the count is unknown, and so 0, every frame is
  // refused.
  if (frame >= mFrameCount)
    LIRKA_THROW(aux::IndexOutOfRangeException, "VideoGrabber::setPositionAbsolute");
  setPosition(frame);
}

void VideoGrabber::setPositionRelative(double fraction)
{
  // Written as a negation so that NaN is refused, too.
  if (!(fraction >= 0 && fraction <= 1))
    LIRKA_THROW(aux::IndexOutOfRangeException, "VideoGrabber::setPositionRelative");
  constexpr double UNPLAYED_END = 5; // The last frames of many files cannot be reached directly.
  // With 101 frames, last is 100: a fraction of 0.5 leads to frame 50, and 1 leads to 95 instead
  // of 100. With 4 frames the limit would be -2, so every fraction leads to frame 0, as it does
  // with an unknown count. Subtracting 1.0 makes this a floating-point number; an unsigned 0 would
  // wrap around.
  const double last = mFrameCount - 1.0;
  setPosition(std::max(0.0, std::min(fraction * last, last - UNPLAYED_END)));
}

void VideoGrabber::setPosition(double frame)
{
  // Held across the loop, so that nobody else who takes this lock finds one channel moved and the
  // other not.
  const QWriteLocker locker(getReadWriteLockPointer()); // which the next frames belong to
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (const ReaderPtr reader = getReader(i))
      reader->setPosition(frame);
}

// Hooks

void VideoGrabber::onCreateGrabber()
{
  // All names are checked before the first file is opened, since opening may mean waiting for a
  // slow file.
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (getSourceFile(i) == ".")
      LIRKA_THROW(CreateGrabberException, copyOfName() + " channel " + std::to_string(i) + ": No video-file specified");
  // Starts at the largest int so that any usual count is smaller: files with 250 and 240 frames
  // give 240.
  double frameCount = std::numeric_limits<int>::max();
  for (unsigned int i = 0; i < getNumChannels(); ++i)
  {
    openVideo(i);
    frameCount = std::min(frameCount, getReader(i)->getProperty(cv::CAP_PROP_FRAME_COUNT));
  }
  // Counts below 1 become 0, which receive() takes as unknown: the video then plays until nothing
  // more can be read.
  mFrameCount = frameCount >= 1 ? frameCount : 0;
  // Slower files play at one frame per second. The rates of a stereo pair are compared exactly, so
  // 29.97 does not go with 30.
  const double frameRate = std::max(1.0, getSourceFramerate(0));
  if (getNumChannels() == 2 && frameRate != getSourceFramerate(1))
    LIRKA_THROW(CreateGrabberException, copyOfName() + ": Different framerates of channels 0 and 1");
  setFramerate(frameRate * getSpeedFactor());
}

void VideoGrabber::openVideo(unsigned int channel)
{
  const std::string file = getSourceFile(channel);
  const auto reader = std::make_shared<VideoReader>(file);
  const std::optional<cv::Mat> firstFrame = reader->open();
  if (!firstFrame)
    LIRKA_THROW(CreateGrabberException,
                copyOfName() + ": Grabbing failed on Channel " + std::to_string(channel) + " from \"" + file + "\"");
  // Stored only after the file has given a frame, so getReader() never returns a reader that
  // failed to open.
  std::atomic_store(&getChannelAs<VideoChannel>(channel)->reader, reader);
  // This frame has already been taken from the file, so the first grab goes on with the second
  // one.
  setImage(channel, *firstFrame);
}

void VideoGrabber::onCloseGrabber()
{
  // This gives up the grabber's references only. A reader that another thread is still using is
  // destroyed when that thread lets go of it.
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (const auto video = boost::dynamic_pointer_cast<VideoChannel>(getGrabberChannel(i)))
      std::atomic_store(&video->reader, ReaderPtr());
}

void VideoGrabber::onGrab(unsigned int channel)
{
  // The frame behind the end has no image, so a looped video fetches its first frame within the
  // same grab instead of showing the last one for another turn.
  const bool isBehindEnd = showNext(channel);
  if (isBehindEnd && getLooped())
    restart(channel);
}

/// Returns false as long as the video goes on.
bool VideoGrabber::showNext(unsigned int channel)
{
  const ReaderPtr reader = getReader(channel);
  // A stalled file gives nothing, which must not count as the end or the video would restart. For
  // an empty image, as after a damaged frame, the former picture stays as well.
  const std::optional<VideoReader::Frame> frame = reader ? reader->receive(mFrameCount) : std::nullopt;
  if (frame && !frame->image.empty())
    getImageMat(channel) = frame->image;
  return frame && frame->isBehindEnd;
}

/// All videos start again together. Those behind this channel show their first frame when it is their turn.
void VideoGrabber::restart(unsigned int channel)
{
  // The shorter video sets the pace: its end also sends the longer one back, which keeps a pair in
  // step. When channel 1 ends, both first frames are shown at once; when channel 0 ends, only its
  // own is.
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (const ReaderPtr reader = getReader(i))
      reader->restart();
  for (unsigned int i = 0; i <= channel; ++i)
    showNext(i);
}

std::string VideoGrabber::onGetSourceInfo(unsigned int channel)
{
  return copyOfName() + " - channel " + std::to_string(channel) + ": " + getSourceFile(channel);
}
}

#include "moc_VideoGrabber.cpp"
