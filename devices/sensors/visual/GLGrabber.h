#pragma once

#include "devices/sensors/visual/Grabber.h"

class QGLWidget;

namespace lirka::dev::sensors::visual
{
/// Grabs what widgets draw with OpenGL. It forgets them when it is closed.
class GLGrabber : public Grabber
{
public:
  GLGrabber(QGLWidget* widget, const std::string& name);
  GLGrabber(QGLWidget* first, QGLWidget* second, const std::string& name);
  ~GLGrabber() override;

  /// Throws an IndexOutOfRangeException or, without a widget, an InvalidParameterException.
  void setWidget(unsigned int channel, QGLWidget* widget);

private:
  bool hasAllWidgets() const;

  void onCreateGrabber() override {}
  void onCloseGrabber() override { onCleanUp(); }
  void onCleanUp() override;
  void onGrab(unsigned int channel) override;
  std::string onGetSourceInfo(unsigned int channel) override;
};
}
