#pragma once

#include "devices/sensors/visual/Grabber.h"

namespace lirka::dev::sensors::visual
{
/// Shows picture files, always with three colours of 8 bits. Each is read again when its channel's file name changes.
class PictureGrabber : public Grabber
{
  Q_OBJECT

public:
  explicit PictureGrabber(const std::string& file = "");
  PictureGrabber(const std::string& firstFile, const std::string& secondFile);
  ~PictureGrabber() override;

  /// The text as it was set; "." while there is none.
  std::string getSourceFile(unsigned int channel) const;
  void setSourceFile(const std::string& file) { setSourceFile(0, file); }
  void setSourceFile(unsigned int channel, const std::string& file);

Q_SIGNALS:
  /// New pictures are there.
  void pictureChanged();

private:
  void watchFileNames();
  void fileNameChanged(const GrabberChannel* channel);
  void readAgain(unsigned int channel);

  void onCreateGrabber() override;
  void onCreated() override { Q_EMIT pictureChanged(); }
  void onCloseGrabber() override {}
  void onGrab(unsigned int channel) override;
  std::string onGetSourceInfo(unsigned int channel) override { return getSourceFile(channel); }
};
}
