/*
 * Runs the editor application in child processes of GoogleTest and judges it by how the child ends
 * and by what it leaves on disk. The tests of unsaved work load a copied model, duplicate an
 * element and end the process by exit, by a crash or by abort; the parent then looks for the
 * backup beside the model. The other two tests turn what they see in the application into an exit
 * code. A child first destroys the application object that it already has, as Qt allows only one
 * at a time.
 */
#include "processing/gui/IdeApplication.h"

#include "processing/gui/Element.h"
#include "processing/gui/Ide.h"
#include "processing/gui/Scene.h"
#include "processing/gui/View.h"

#include <QAction>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QTimer>
#include <csignal>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::proc::gui;

namespace
{
void duplicate(Ide& window, const QString& element)
{
  // The element is selected before the action runs, since triggering the action names no element.
  window.getArchitectureView()->getScene()->getElementByFullPath(element.toStdString())->setSelected(true);
  for (QAction* action : window.findChildren<QAction*>())
    if (action->text() == "Duplicate")
      action->trigger();
}

void endAfterEdit(const QString& file, const std::function<void()>& end)
{
  qputenv("XDG_DATA_HOME", QFileInfo(file).path().toLocal8Bit());
  QCoreApplication::instance()->~QCoreApplication();
  int count = 1;
  char name[] = "editor";
  char* arguments[] = {name, nullptr};
  IdeApplication application(count, arguments);
  // Fires once exec() runs the event loop, so that the edit and the end both happen inside a
  // running application.
  QTimer::singleShot(0, [&] {
    application.getIde()->loadFile(file);
    duplicate(*application.getIde(), "vehicle");
    end();
  });
  application.exec();
}

class UnsavedWorkDeathTest : public testing::Test
{
protected:
  UnsavedWorkDeathTest()
  {
    testing::FLAGS_gtest_death_test_style = "threadsafe"; // The editor begins anew, and is told of the folder.
    // A threadsafe child runs this constructor again. It inherits the variable and so keeps the
    // folder of its parent, which later looks there for the files.
    if (!qEnvironmentVariableIsSet(VARIABLE))
      qputenv(VARIABLE, own.path().toLocal8Bit());
    folder = qEnvironmentVariable(VARIABLE);
    file = folder + "/model.json";
    QFile::copy(QString(getenv("LIRKA_SOURCE_DIR")) + "/examples/vehicle.json", file);
  }
  ~UnsavedWorkDeathTest() override { qunsetenv(VARIABLE); }

  static constexpr const char* VARIABLE = "LIRKA_TEST_FOLDER";
  const QTemporaryDir own;
  QString folder, file;
};
}

TEST_F(UnsavedWorkDeathTest, isKeptWithSettingsWhenTheDisplayIsLost)
{
  const auto exitAsTheToolkit = [] { std::exit(1); };
  EXPECT_EXIT(endAfterEdit(file, exitAsTheToolkit), testing::KilledBySignal(SIGHUP), "");
  EXPECT_TRUE(QFile::exists(folder + "/.model.json.bak.1"));
  EXPECT_TRUE(QFile::exists(folder + "/.lirka/processingGui"));
}

TEST_F(UnsavedWorkDeathTest, isKeptWhenAStepCrashes)
{
  // The signal is raised on a thread other than that of the window, as by a step that computes.
  const auto crash = [] { std::thread([] { raise(SIGSEGV); }).detach(); };
  EXPECT_EXIT(endAfterEdit(file, crash), testing::KilledBySignal(SIGSEGV), "");
  EXPECT_TRUE(QFile::exists(folder + "/.model.json.bak.1"));
}

TEST_F(UnsavedWorkDeathTest, isKeptWhenTheWindowCrashes)
{
  EXPECT_EXIT(endAfterEdit(file, &std::abort), testing::KilledBySignal(SIGABRT), "");
  EXPECT_TRUE(QFile::exists(folder + "/.model.json.bak.1"));
}

namespace
{
void exitOnceNewsAreShown()
{
  QCoreApplication::instance()->~QCoreApplication();
  int count = 2;
  char name[] = "editor";
  std::string file = std::string(getenv("LIRKA_SOURCE_DIR")) + "/examples/competition.json";
  char* arguments[] = {name, file.data(), nullptr};
  IdeApplication application(count, arguments);
  const bool isBelowPlots = QApplication::activeModalWidget();
  bool isShown = false;
  QTimer::singleShot(0, [&] {
    isShown = QApplication::activeModalWidget();
    application.quit();
  });
  application.exec();
  // Code 0 needs both: no modal window right after construction, and one by the time the timer
  // fires.
  std::_Exit(isShown && !isBelowPlots ? 0 : 1);
}
}

TEST(IdeApplicationTest, tellsNewsOnlyOnceTheFileIsOpen)
{
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_EXIT(exitOnceNewsAreShown(), testing::ExitedWithCode(0), "");
}

namespace
{
void exitUnlessHeadingsCanBeRead()
{
  QCoreApplication::instance()->~QCoreApplication();
  QApplication::setPalette(QPalette(QColor(49, 54, 59))); // as of a dark desktop
  int count = 1;
  char name[] = "editor";
  char* arguments[] = {name, nullptr};
  const IdeApplication application(count, arguments);
  const QPalette palette = QApplication::palette();
  // The comparison is the exit code: lightnesses 200 and 100 differ by 100, which gives 0 and
  // passes; 120 and 100 give 1.
  std::_Exit(palette.light().color().lightness() - palette.dark().color().lightness() < 80);
}
}

TEST(IdeApplicationTest, letsUsersOfDarkDesktopsReadHeadings)
{
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_EXIT(exitUnlessHeadingsCanBeRead(), testing::ExitedWithCode(0), "");
}
