/*
 * Fetches a widget's picture in the thread of the windows and keeps it for others. Those threads
 * queue a fetch and take the newest finished picture without waiting. The View is shared with the
 * queued call, so it outlives the channel if need be.
 */
#include "devices/sensors/visual/GLChannel.h"

#include <QCoreApplication>
#include <QGLWidget>
#include <QPointer>
#include <QThread>
#include <opencv2/imgproc.hpp>

namespace lirka::dev::sensors::visual
{
struct GLChannel::View
{
  explicit View(QGLWidget* shown) : widget(shown) {}

  void fetch()
  {
    if (!widget)
      return;
    widget->makeCurrent();
    glReadBuffer(GL_FRONT_RIGHT);
    while (glGetError() != GL_NO_ERROR) // Widgets without stereo have no such buffer, and read their usual one.
      ;
    const QImage picture = widget->grabFrameBuffer(false);
    if (picture.isNull()) // as of a widget that has been folded away
      return;
    cv::Mat colors;
    // The inner cv::Mat merely borrows the QImage's memory; the conversion writes to memory of its
    // own.
    cv::cvtColor(cv::Mat(picture.height(), picture.width(), CV_8UC4, const_cast<uchar*>(picture.constBits()),
                         picture.bytesPerLine()),
                 colors, cv::COLOR_BGRA2BGR);
    const std::lock_guard<std::mutex> guard(mutex);
    // Replaced and not overwritten, so pictures handed out earlier stay intact.
    newest = colors;
  }

  const QPointer<QGLWidget> widget;
  std::atomic<bool> isAskedFor{false};
  std::mutex mutex;
  cv::Mat newest;
};

GLChannel::GLChannel(QGLWidget* widget) { setWidget(widget); }

GLChannel::~GLChannel() = default;

// A fetch still queued for the old widget ends in the old View.
void GLChannel::setWidget(QGLWidget* widget) { mView = std::make_shared<View>(widget); }

bool GLChannel::hasWidget() const { return !mView->widget.isNull(); }

cv::Mat GLChannel::takePicture()
{
  if (QThread::currentThread() == qApp->thread())
    mView->fetch();
  else if (!mView->isAskedFor.exchange(true))
    QMetaObject::invokeMethod(
      qApp,
      [view = mView] {
        // Cleared before fetching, so that a request made meanwhile queues another fetch.
        view->isAskedFor = false;
        view->fetch();
      },
      Qt::QueuedConnection);
  const std::lock_guard<std::mutex> guard(mView->mutex);
  return mView->newest;
}

namespace
{
[[maybe_unused]] const bool declared = declareChannel<GLChannel>();
}
}
