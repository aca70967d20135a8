#pragma once

#include <QApplication>
#include <atomic>
#include <memory>

namespace lirka::proc::gui
{
class Ide;

/// The editor as a program: construct it with the command line and run exec().
class IdeApplication : public QApplication
{
  Q_OBJECT

public:
  IdeApplication(int& argc, char** argv);
  ~IdeApplication() override;

  int exec();
  /// Shows what handlers of events throw, and goes on.
  bool notify(QObject* receiver, QEvent* event) override;
  Ide* getIde() const { return mpIde.get(); }
  /// Called from any thread, as by the actions that experiments run.
  void showRobotManager() const;

private:
  void backUpBeforeItIsEnded();
  static void backUpAfterCrash();
  void endBy(int signal);

  std::unique_ptr<Ide> mpIde;
  std::atomic<bool> mIsRunning{false};
};
}
