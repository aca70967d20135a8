/*
 * Instantiates the factory of robot figures here for the users of the header, and tells whether
 * the caller runs in the application object's thread.
 */
#include "devices/gl/RobotVisualisation.h"

#include <QCoreApplication>
#include <QThread>

template class lirka::aux::FactoryManager<lirka::dev::gl::RobotVisualisationPtr>;
template class lirka::aux::Singleton<lirka::dev::gl::RobotVisualisationFactory>;

namespace lirka::dev::gl
{
bool isOnMainThread()
{
  const QCoreApplication* application = QCoreApplication::instance();
  return application && application->thread() == QThread::currentThread();
}
}
