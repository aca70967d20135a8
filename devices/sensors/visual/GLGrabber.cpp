/*
 * Grabs from one or two OpenGL widgets, each behind a GLChannel. A widget can be exchanged at any
 * time: grabbing pauses, the channel changes under the write lock, and grabbing resumes if it ran
 * before.
 */
#include "devices/sensors/visual/GLGrabber.h"

#include "devices/sensors/visual/GLChannel.h"

namespace lirka::dev::sensors::visual
{
GLGrabber::GLGrabber(QGLWidget* widget, const std::string& name) : Grabber(name, boost::make_shared<GLChannel>(widget))
{}

GLGrabber::GLGrabber(QGLWidget* first, QGLWidget* second, const std::string& name)
  : Grabber(name, boost::make_shared<GLChannel>(first), boost::make_shared<GLChannel>(second))
{}

GLGrabber::~GLGrabber() { doCleanUp(); }

void GLGrabber::setWidget(unsigned int channel, QGLWidget* widget)
{
  if (channel >= getNumChannels())
    LIRKA_THROW(aux::IndexOutOfRangeException, "The wanted channel is out of range");
  if (!widget)
    LIRKA_THROW(InvalidParameterException, "The new Widget to grab from is invalid (NULL-pointer)");
  // Remembered because stop() ends that state.
  const bool wasRunning = isRunning();
  if (wasRunning)
    stop();
  {
    // The block gives the lock back before grab() and start() are called.
    const QWriteLocker locker(getReadWriteLockPointer());
    getChannelAs<GLChannel>(channel)->setWidget(widget);
  }
  // With two empty channels, the first call grabs nothing yet and the second one does.
  if (hasAllWidgets()) // A failure would close the grabber, which forgets the new widget, too.
    grab();
  if (wasRunning)
    start();
}

bool GLGrabber::hasAllWidgets() const
{
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (!getChannelAs<GLChannel>(i)->hasWidget())
      return false;
  return true;
}

void GLGrabber::onCleanUp()
{
  // Grabbing must not use a channel while its widget is taken away.
  const QWriteLocker locker(getReadWriteLockPointer());
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (const auto channel = boost::dynamic_pointer_cast<GLChannel>(getGrabberChannel(i)))
      channel->setWidget(nullptr);
}

void GLGrabber::onGrab(unsigned int channel)
{
  const auto source = getChannelAs<GLChannel>(channel);
  // Also true for a widget that has been destroyed since it was set.
  if (!source->hasWidget())
    LIRKA_THROW(GrabberGrabException, "Channel " + std::to_string(channel)
                                        + ": The Widget to grab from is not valid (i.e. it is a NULL-pointer)");
  // Outside the thread of the windows this is the last fetched picture, which is empty until a
  // first fetch has succeeded.
  getImageMat(channel) = source->takePicture();
}

std::string GLGrabber::onGetSourceInfo(unsigned int channel)
{
  return "Channel " + std::to_string(channel) + ": QT::OGLWidget class \"" + typeid(QGLWidget*).name() + "\"";
}
}
