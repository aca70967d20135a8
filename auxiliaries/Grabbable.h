#pragma once

class QReadWriteLock;

namespace cv
{
class Mat;
}

namespace lirka::aux
{
/// Something that draws pictures and offers the current one to one grabber at a time.
class Grabbable
{
public:
  virtual ~Grabbable() = default;

  /// The current picture. A registered grabber holds its lock for reading while it copies this.
  virtual cv::Mat& grabImage() = 0;
  /// The lock under which the picture is exchanged from now on; null when another grabber is registered.
  virtual QReadWriteLock* registerGrabber() = 0;
  /// Takes back what registerGrabber() returned.
  virtual void deregisterGrabber(QReadWriteLock* lock) = 0;

protected:
  Grabbable() = default;
};
}
