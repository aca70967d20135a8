#include "processing/gui/IdeApplication.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/describeCurrentException.h"
#include "devices/Component.h"
#include "processing/crashHandling.h"
#include "processing/gui/Ide.h"
#include "processing/gui/showException.h"
#include "processing/interruption.h"

#include <QDeadlineTimer>
#include <QSocketNotifier>
#include <QStyleFactory>
#include <QThread>
#include <QWindow>
#include <clocale>
#include <csignal>
#include <future>
#include <iostream>
#include <unistd.h>

namespace lirka::proc::gui
{
namespace
{
/// The scene's colours are made for light windows, whatever the desktop prefers.
QPalette makePalette()
{
  QPalette palette = QApplication::style()->standardPalette();
  const std::vector<std::pair<QPalette::ColorRole, QColor>> colors = {
    {QPalette::Window, Qt::white},        {QPalette::WindowText, Qt::black}, {QPalette::Base, Qt::white},
    {QPalette::AlternateBase, "#F0F0F0"}, {QPalette::Text, Qt::black},       {QPalette::Button, "#F0F0F0"},
    {QPalette::ButtonText, Qt::black},    {QPalette::Highlight, "#C0C0C0"},  {QPalette::HighlightedText, Qt::black},
    {QPalette::Link, "#0000FF"},          {QPalette::LinkVisited, "#800080"}};
  for (const auto& [role, color] : colors)
    palette.setColor(role, color);
  for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, "#A0A0A0"); // else nobody could tell what is disabled
  return palette;
}

/// What a file shows has its place in the window, which the desktop may enlarge when it appears.
void waitForSizeOf(const Ide& window)
{
  for (const QDeadlineTimer end(2000); !window.windowHandle()->isExposed() && !end.hasExpired();)
    QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
  QCoreApplication::processEvents();
}
}

IdeApplication::IdeApplication(int& argc, char** argv) : QApplication(argc, argv)
{
  std::setlocale(LC_NUMERIC, "C"); // The toolkit takes the user's, which may write 0,5.
  lirka::aux::CommandLineParser parser;
  parser.defineFlag("dont-catch-exceptions",
                    "When specified, unhandled exceptions will not be caught by the gui. This means that such an "
                    "exception will crash the program. Helpful for debugging.",
                    'e', "");
  Ide::addCommandLineOptionsTo(parser);
  parser.defineFlag(
    "throw-on-debug-message",
    "When specified, any debug message will throw an exception instead of logging the debug message. "
    "This might be helpful for debugging. That exception is still caught by the IDE if you do not use the "
    "'-e' flag.",
    0, "");
  parser.parse(argc, argv, true);
  parser.writeSummary(std::cout);
  setStyle(QStyleFactory::create("Fusion"));
  setPalette(makePalette());
  setWindowIcon(QIcon(":/lirka/processing/gui/images/current_version_image.svg"));
  const auto log = lirka::aux::Singleton<lirka::aux::Log>::getInstance();
  log->setDontCatchExceptions(parser.hasParsedFlag("dont-catch-exceptions"));
  log->setThrowOnDebugMessage(parser.hasParsedFlag("throw-on-debug-message"));
  mpIde = std::make_unique<Ide>(parser);
  if (parser.getUnparsedValues().empty())
  {
    mpIde->tellOfUnnamedBackup();
    return;
  }
  mpIde->show(); // Plots stay in front of a window only when that was there first.
  waitForSizeOf(*mpIde);
  mpIde->loadFile(QString::fromStdString(parser.getUnparsedValues().back()));
}

IdeApplication::~IdeApplication()
{
  mpIde.reset();
  // Events may hold the last pointer to a step. The toolkit would drop them under a lock that steps with windows need.
  sendPostedEvents();
  sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

int IdeApplication::exec()
{
  handleCrashes();
  rescueWorkBy(&IdeApplication::backUpAfterCrash);
  backUpBeforeItIsEnded();
  // By itself the toolkit asks all windows before it ends, and viewers refuse to close: robots would drive on unseen.
  setQuitOnLastWindowClosed(false);
  connect(this, &QGuiApplication::lastWindowClosed, this, [] { exit(0); });
  mpIde->show();
  mpIde->showNews();
  mIsRunning = true;
  const lirka::aux::CallOnScopeExit end([this] { mIsRunning = false; });
  return QApplication::exec();
}

/// Nobody asks users whether to save when they close the terminal beside the editor, or press Ctrl-C in it. The toolkit
/// exits when the display has gone, as with the line to another computer.
void IdeApplication::backUpBeforeItIsEnded()
{
  const int interruption = announceInterruptions({SIGINT, SIGTERM, SIGHUP});
  connect(new QSocketNotifier(interruption, QSocketNotifier::Read, this), &QSocketNotifier::activated, this,
          [this] { endBy(getInterruption()); });
  // What belongs to this thread ends first of all. std::atexit() would come after singletons that files still need.
  thread_local const lirka::aux::CallOnScopeExit end([] {
    auto* const application = qobject_cast<IdeApplication*>(instance());
    if (application && application->mIsRunning)
      application->endBy(SIGHUP);
  });
}

/// When another thread has crashed, the main one may wait for ever for what that has locked.
void IdeApplication::backUpAfterCrash()
{
  constexpr auto PATIENCE = std::chrono::seconds(5);
  auto* const application = qobject_cast<IdeApplication*>(instance());
  if (!application || !application->mIsRunning)
    return;
  if (QThread::currentThread() == application->thread())
    return application->mpIde->backUpUnsaved();
  const auto end = std::make_shared<std::promise<void>>();
  QMetaObject::invokeMethod(application, [application, end] {
    application->mpIde->backUpUnsaved();
    end->set_value();
  });
  end->get_future().wait_for(PATIENCE);
}

void IdeApplication::endBy(int signal)
{
  lirka::dev::Component::suppressAllInteraction(true); // Robots wait for no backup.
  constexpr unsigned int PATIENCE = 30;                // seconds, for large architectures
  brakeBefore(SIGALRM);
  alarm(PATIENCE);
  mIsRunning = false;
  mpIde->backUpUnsaved();
  mpIde->storeSettings();
  brakeBefore(signal);
  raise(signal);
}

void IdeApplication::showRobotManager() const
{
  QMetaObject::invokeMethod(mpIde.get(), &Ide::showRobotManager, Qt::QueuedConnection);
}

namespace
{
/// One dialog at a time, since a fault that comes back with every event would open them without end.
void report()
{
  static bool isShowing = false;
  if (isShowing)
    return lirka::aux::Singleton<lirka::aux::Log>::getInstance()->error(lirka::aux::describeCurrentException(),
                                                                        "lirka::proc::gui::IdeApplication::notify()");
  isShowing = true;
  const lirka::aux::CallOnScopeExit end([] { isShowing = false; });
  showUncaughtException();
}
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
    if (QThread::currentThread() == thread())
      report();
    else // Its next event may throw, too, but dialogs belong to this thread.
      QMetaObject::invokeMethod(this, [error = std::current_exception()] { std::rethrow_exception(error); });
    return false;
  }
}
}

#include "processing/gui/moc_IdeApplication.cpp"
