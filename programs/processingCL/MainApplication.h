#pragma once

#include "auxiliaries/CommandLineParser.h"
#include "processing/pointers.h"

#include <QObject>
#include <boost/function.hpp>

class QSocketNotifier;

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
  /// Returns when commands are awaited. The last of them leads to quit(), as do the end of the input and signals that
  /// ask the program to end. A failure, such as an architecture that cannot be loaded, ends the event loop with
  /// status 1.
  void exec();

private:
  void callOrFail(const boost::function<void()>& call);
  void prepare();
  void loadArchitecture(const std::string& file);
  void tellOfIdleSteps();
  void startTriggers();
  void watch(int file, void (MainApplication::*react)());
  void readCommands();
  void obey(const std::string& command);
  void finish();

  aux::CommandLineParser mParser;
  proc::GroupPtr mArchitecture;
  std::vector<QSocketNotifier*> mNotifiers;
  std::string mInput; // read, but not yet obeyed
};

void reportError(const std::exception& error);
}
