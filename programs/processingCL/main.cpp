// Runs an architecture without the editor.
#include "programs/processingCL/MainApplication.h"

#include <QApplication>
#include <QTimer>
#include <clocale>
#include <fcntl.h>
#include <unistd.h>

namespace
{
/// Whoever starts a program in the background may close its standard streams. The files and devices opened next would
/// take their places, and get what is meant for people.
void replaceClosedStreams()
{
  int file;
  do
    file = open("/dev/null", O_RDWR);
  while (file >= 0 && file <= STDERR_FILENO);
  close(file);
}
}

int main(int argc, char** argv)
{
  replaceClosedStreams();
  // This program opens no window, and the toolkit would end it without a display.
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
    qputenv("QT_QPA_PLATFORM", "offscreen");
  QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // so that all virtual cameras see the same meshes
  QApplication application(argc, argv);
  std::setlocale(LC_NUMERIC, "C"); // The toolkit takes the user's, which may write 0,5.
  try
  {
    const auto runner = boost::make_shared<lirka::processingCL::MainApplication>(argc, argv);
    QObject::connect(runner.get(), &lirka::processingCL::MainApplication::quit, &application, &QApplication::quit);
    QTimer::singleShot(0, runner.get(), &lirka::processingCL::MainApplication::exec);
    return QApplication::exec();
  }
  catch (const std::exception& error)
  {
    lirka::processingCL::reportError(error);
    return 1;
  }
}
