#pragma once

#include "devices/sensors/visual/Grabber.h"

namespace lirka::dev::sensors::visual
{
class VideoReader;

/// Plays a video file, or two of the same frame rate as a stereo pair. Each grab shows the next frame. A file that
/// stalls holds nobody up: its last frame stays until the next one has come.
class VideoGrabber : public Grabber
{
  Q_OBJECT

public:
  explicit VideoGrabber(const std::string& file = "", bool isLooped = true, double speedFactor = 1);
  VideoGrabber(const std::string& firstFile, const std::string& secondFile, bool isLooped, double speedFactor);
  ~VideoGrabber() override;

  /// The text as it was set; "." while there is none.
  std::string getSourceFile(unsigned int channel) const;
  /// A property of OpenCV's video capture. Throws a GrabberGrabException when the file does not tell it.
  double getSourceProperty(unsigned int channel, int propertyId) const;
  double getSourceFramerate(unsigned int channel) const;
  double getSourceEncoding(unsigned int channel) const;

  /// Of the shorter video. 0 when it is unknown.
  unsigned int getFrameCount() const { return mFrameCount; }
  unsigned int getPositionAbsolute() const;
  double getPositionRelative() const;
  void setPositionAbsolute(unsigned int frame);
  /// From 0 to 1, though it ends a few frames before the last.
  void setPositionRelative(double fraction);

  /// At its end a looped video starts again; others keep showing their last frame.
  void setLooped(bool isLooped);
  bool getLooped() const;
  void setSpeedFactor(double factor);
  double getSpeedFactor() const;

Q_SIGNALS:
  /// Another file plays.
  void doVideoChanged();
  void doSpeedFactorChanged();

private:
  using ReaderPtr = std::shared_ptr<VideoReader>;

  void watchParameters();
  void fileNameChanged(const aux::FileParameter& file);
  void speedFactorChanged();
  /// Null while the channel is closed.
  ReaderPtr getReader(unsigned int channel) const;
  void setPosition(double frame);
  void openVideo(unsigned int channel);
  bool showNext(unsigned int channel);
  void restart(unsigned int channel);

  void onCreateGrabber() override;
  void onCloseGrabber() override;
  void onGrab(unsigned int channel) override;
  std::string onGetSourceInfo(unsigned int channel) override;

  const boost::intrusive_ptr<aux::BoolParameter> mLooped;
  const boost::intrusive_ptr<aux::NumericParameter<double>> mSpeedFactor;
  std::atomic<unsigned int> mFrameCount{0};
};
}
