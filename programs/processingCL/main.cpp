// Runs an architecture without the editor.
#include "programs/processingCL/MainApplication.h"

#include <QApplication>
#include <QTimer>
#include <clocale>

int main(int argc, char** argv)
{
  // The toolkit would end a program that finds no display, though this one opens no window.
  const auto isSet = [](const char* variable) { return qEnvironmentVariableIsSet(variable); };
  if (!isSet("DISPLAY") && !isSet("WAYLAND_DISPLAY") && !isSet("QT_QPA_PLATFORM"))
    qputenv("QT_QPA_PLATFORM", "offscreen");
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
