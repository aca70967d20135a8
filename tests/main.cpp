#include <QApplication>
#include <QTemporaryDir>
#include <clocale>
#include <gtest/gtest.h>
#include <opencv2/core.hpp>
#include <unistd.h>

namespace
{
/// Death tests end in processes of their own, which must leave the folder to the others.
struct Scratch
{
  ~Scratch() { folder.setAutoRemove(getpid() == owner); }

  QTemporaryDir folder;
  const pid_t owner = getpid();
};
}

int main(int argc, char** argv)
{
  // Settings, logs and recordings of a test must never meet those of the user. Static, since settings are stored at
  // exit.
  static const Scratch scratch;
  const QString path = scratch.folder.path();
  qputenv("HOME", path.toLocal8Bit());
  qputenv("XDG_DATA_HOME", (path + "/data").toLocal8Bit());
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
    qputenv("QT_QPA_PLATFORM", "offscreen");
#ifdef __SANITIZE_THREAD__
  cv::setNumThreads(1); // OpenCV's own threads are not instrumented.
#endif
  QApplication application(argc, argv);
  std::setlocale(LC_NUMERIC, "C");
  ::testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
