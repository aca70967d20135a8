#pragma once

#include "devices/sensors/visual/GrabberChannel.h"

#include <memory>

class QGLWidget;

namespace lirka::dev::sensors::visual
{
/// Shows what a widget draws with OpenGL. Only the thread of the windows may ask a widget for its picture.
class GLChannel : public GrabberChannel
{
public:
  explicit GLChannel(QGLWidget* widget = nullptr);
  ~GLChannel() override;

  // The grabber calls these with the images locked.
  void setWidget(QGLWidget* widget);
  /// False also when the widget has been destroyed.
  bool hasWidget() const;
  /// The current picture in the thread of the windows. In others the one that was fetched last, and the next is asked
  /// for.
  cv::Mat takePicture();

private:
  struct View;

  std::shared_ptr<View> mView; // which the thread of the windows may still be using when the channel is gone
};
}
