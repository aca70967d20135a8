#pragma once

#include "auxiliaries/CommandLineParser.h"
#include "processing/pointers.h"

#include <QObject>

namespace lirka::processingCL
{
/// Loads an architecture, runs it, and obeys commands on standard input until these end.
class MainApplication : public QObject
{
  Q_OBJECT

public:
  /// Throws InvalidValueException for wrong arguments. A request for help is answered and ends the process.
  MainApplication(int argc, const char* const* argv);

Q_SIGNALS:
  void quit();

public Q_SLOTS:
  /// Emits quit() in the end, or ends the event loop with status 1 when the architecture cannot be loaded.
  void exec();

private:
  void prepare();
  void loadArchitecture(const std::string& file);
  void startTriggers();
  bool obeyCommand();

  aux::CommandLineParser mParser;
  proc::GroupPtr mArchitecture;
};

void reportError(const std::exception& error);
}
