#include "processing/gui/IdeApplication.h"

#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/Log.h"
#include "processing/gui/Ide.h"
#include "processing/gui/showException.h"

#include <QStyleFactory>
#include <clocale>
#include <iostream>

namespace lirka::proc::gui
{
IdeApplication::IdeApplication(int& argc, char** argv) : QApplication(argc, argv)
{
  std::setlocale(LC_NUMERIC, "C"); // The toolkit takes the user's, which may write 0,5.
  lirka::aux::CommandLineParser parser;
  parser.defineFlag("dont-catch-exceptions",
                    "When specified, unhandled exceptions will not be caught by the gui. This means that such an "
                    "exception will crash the program. Helpful for debugging.",
                    'e', "");
  Ide::addCommandLineOptionsTo(parser);
  parser.parse(argc, argv, true);
  setStyle(QStyleFactory::create("Fusion"));
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->setDontCatchExceptions(
    parser.hasParsedFlag("dont-catch-exceptions"));
  mpIde = std::make_unique<Ide>(parser);
  if (!parser.getUnparsedValues().empty())
    mpIde->loadFile(QString::fromStdString(parser.getUnparsedValues().back()));
}

IdeApplication::~IdeApplication() = default;

int IdeApplication::exec()
{
  mpIde->show();
  return QApplication::exec();
}

bool IdeApplication::notify(QObject* receiver, QEvent* event)
{
  if (lirka::aux::Singleton<lirka::aux::Log>::getInstance()->getDontCatchExceptions())
    return QApplication::notify(receiver, event);
  try
  {
    return QApplication::notify(receiver, event);
  }
  catch (...)
  {
    showCurrentException(
      "This exception was caught by the lirka::proc::gui::IdeApplication. This is most likely a bug, "
      "please report it. You should probably also save your current work under a different name and "
      "restart the application.");
    return false;
  }
}
}

#include "processing/gui/moc_IdeApplication.cpp"
