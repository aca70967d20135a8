#pragma once

#include "auxiliaries/LogInterface.h"
#include "auxiliaries/LoopedThread.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "devices/sensors/visual/GrabberChannel.h"
#include "devices/sensors/visual/exceptions.h"

#include <QReadWriteLock>
#include <functional>
#include <optional>
#include <shared_mutex>

namespace lirka::dev::sensors::visual
{
/// Base of everything that delivers pictures: files, videos, cameras. Each of its channels holds the latest image of
/// one source. Users call grab() themselves, or let the grabber's thread do it at the frame rate.
///
/// For classes derived from it:
/// - The destructor calls doCleanUp() first, while the hooks' members still exist.
/// - Images are replaced, never written into: users and recordings share their pixels.
/// - Hooks must not wait long. A source that may stall is read in an aux::AbandonableThread.
/// - Locks are taken in this order: creation, images, then those of the sources. Nobody waits for the grabber's thread
///   while holding one.
class Grabber : public aux::NamedConfigurable, public aux::LoopedThread
{
public:
  ~Grabber() override;

  /// Opens the sources anew, as the parameters say. A failure is logged and leaves the grabber closed.
  bool applyParameter();
  /// Fetches the next image of each channel. A failure closes the grabber and is thrown as a GrabberGrabException.
  void grab();
  void closeGrabber();
  bool isCreated() const { return mIsCreated; }

  void startGrabber() { start(); }
  void stopGrabber() { stop(); }
  void setIsGrabbing(bool isGrabbing) { mIsGrabbing = isGrabbing; }
  double getFramerate() const { return 1 / getStepSize().value(); }
  /// A running thread goes on at the new pace.
  void setFramerate(double framesPerSecond);
  /// 0 until it has been measured.
  double getMeasuredFramerate() const { return mMeasuredFrameRate; }

  // Channels, counted from 0. Whoever reads images while others grab holds this lock for reading.
  QReadWriteLock* getReadWriteLockPointer() const { return &mImageLock; }
  unsigned int getNumChannels() const { return mChannels->size(); }
  cv::Mat getImage(unsigned int channel) const { return getGrabberChannel(channel)->image; }
  cv::Size getSize(unsigned int channel) const { return getImage(channel).size(); }
  /// For people. Empty while the grabber is closed.
  std::string getSourceInfo(unsigned int channel) const;

  // Files. A name for all channels gets the channel's number where there are several; an empty one changes nothing.
  void setSnapshotName(const std::string& name);
  void setSnapshotName(unsigned int channel, const std::string& name);
  std::string getSnapshotName(unsigned int channel) const;
  void setRecordName(const std::string& name);
  void setRecordName(unsigned int channel, const std::string& name);
  std::string getRecordName(unsigned int channel) const;
  static std::string getChannelSaveFilenameAddition(int channel) { return "_ch[" + std::to_string(channel) + "]"; }

  /// Throws a GrabberSnapshotException when there is no image or the file cannot be written.
  void saveSnapshot(unsigned int channel) const;
  void saveSnapshotAllCams() const;

  /// From now on each grab adds a frame to the channels' files. The code is one of RecordingFormat. Throws a
  /// GrabberRecordingException when files cannot be written; the other channels record all the same.
  void startRecording(double frameRate, unsigned int code, bool isColored, bool startsThread);
  void stopRecording();
  bool isRecording() const { return mIsRecording; }

  /// For crash handlers: stops and releases all grabbers, and waits for none longer than a second.
  static void emergencyCleanup();
  /// Lets the process clean up before it ends through an interrupt or a crash.
  static void installCrashHandler();

protected:
  Grabber(const std::string& name, const GrabberChannelPtr& channel);
  Grabber(const std::string& name, const GrabberChannelPtr& first, const GrabberChannelPtr& second);

  /// For onGrab(), which runs with the images locked.
  cv::Mat& getImageMat(unsigned int channel) { return getGrabberChannel(channel)->image; }
  /// For everybody else.
  void setImage(unsigned int channel, const cv::Mat& image);
  void setIsCreated(bool isCreated) { mIsCreated = isCreated; }
  void setChannelInfoString(unsigned int channel, const std::string& information);
  /// Throws an IndexOutOfRangeException.
  GrabberChannelPtr getGrabberChannel(unsigned int channel) const;
  /// The channel as one of the derived grabber's own kind: a file may hold others.
  template<class Channel> boost::shared_ptr<Channel> getChannelAs(unsigned int channel) const
  {
    const auto result = boost::dynamic_pointer_cast<Channel>(getGrabberChannel(channel));
    if (!result)
      LIRKA_THROW(CreateGrabberException,
                  copyOfName() + ": Channel " + std::to_string(channel) + " is of another kind");
    return result;
  }
  /// Calls the function for each channel, and for those that come later.
  void forEachChannel(const std::function<void(const GrabberChannelPtr&)>& function);
  std::string buildChannelErrorMessage(unsigned int channel) const;
  void doCleanUp();

  void step(unit::Time time) override;

private:
  /// Opens the sources and sets the first images, or throws a CreateGrabberException.
  virtual void onCreateGrabber() = 0;
  /// Follows a successful creation, without any lock.
  virtual void onCreated() {}
  virtual void onCloseGrabber() = 0;
  /// Releases what is left before the grabber is destroyed.
  virtual void onCleanUp() {}
  /// Replaces the image by the next one, or throws a GrabberGrabException.
  virtual void onGrab(unsigned int channel) = 0;
  virtual std::string onGetSourceInfo(unsigned int channel) = 0;

  Grabber(const std::string& name, const std::vector<GrabberChannelPtr>& channels);

  template<class Lock> bool acquire(Lock& lock) const;
  void endThread();
  bool create(bool wasCreated);
  void closeSources();
  std::optional<std::string> grabChannels();
  [[noreturn]] void failToGrab(const std::string& reason);
  std::vector<cv::Mat> copyOfImages() const;
  void measureFrameRate();
  void record(const std::vector<cv::Mat>& frames);
  unsigned int openVideoWriters(double frameRate, unsigned int code, bool isColored);
  void tellOfRecording(unsigned int channel, bool isOpen) const;
  void prepareStart();
  void processQuit();
  void cleanUpStopped();
  static void interruptSignalHandler(int signal);
  void log(aux::LOG_LEVEL level, const std::string& message, const char* operation) const;

  using Channels = aux::ObjectListParameterTemplate<GrabberChannel>;
  const boost::intrusive_ptr<Channels> mChannels;

  // Held alone while sources are opened or closed, and shared while they are grabbed.
  mutable std::shared_timed_mutex mCreationMutex;
  mutable QReadWriteLock mImageLock;
  std::mutex mRecordingMutex; // guards the video writers

  std::atomic<bool> mIsCreated{false};
  std::atomic<bool> mIsGrabbing{false};
  std::atomic<bool> mIsRecording{false};
  std::atomic<bool> mIsStartedByRecording{false};
  std::atomic<bool> mIsCleanedUp{false};
  std::atomic<double> mMeasuredFrameRate{0};

  mutable std::mutex mInformationMutex; // guards the texts about the sources and the two below
  unsigned int mFrameCounter = 0;
  std::chrono::steady_clock::time_point mLastMeasurement = std::chrono::steady_clock::now();
};
}
