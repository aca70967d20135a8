// Runs an architecture without the editor.
#include "programs/processingCL/MainApplication.h"
#include "programs/replaceClosedStreams.h"

#include <QApplication>
#include <QTimer>
#include <clocale>

int main(int argc, char** argv)
{
  lirka::replaceClosedStreams();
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
