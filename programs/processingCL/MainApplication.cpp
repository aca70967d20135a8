#include "programs/processingCL/MainApplication.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/Settings.h"
#include "processing/Group.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <csignal>
#include <fcntl.h>
#include <iostream>
#include <unistd.h>

namespace lirka::processingCL
{
void reportError(const std::exception& error)
{
  const auto* ours = dynamic_cast<const aux::ExceptionBase*>(&error);
  std::cerr << (ours ? ours->getMessage() : error.what()) << std::endl;
}

namespace
{
volatile std::sig_atomic_t interruption = 0;
volatile std::sig_atomic_t emptyInput = -1;

// All of this is safe in a signal handler. The next read finds the input at its end; one that waits is broken off.
void endInput(int signal)
{
  interruption = signal;
  dup2(emptyInput, STDIN_FILENO);
}

/// Makes Ctrl-C and a request to terminate act like the end of input, so that devices are stopped and files closed.
/// A second one ends the process at once.
void endInputOnInterruption()
{
  emptyInput = open("/dev/null", O_RDONLY | O_CLOEXEC);
  struct sigaction action = {};
  action.sa_handler = &endInput;
  action.sa_flags = static_cast<int>(SA_RESETHAND);
  for (const int signal : {SIGINT, SIGTERM})
    sigaction(signal, &action, nullptr);
}
}

MainApplication::MainApplication(int argc, const char* const* argv)
{
  mParser.defineFlag("run", "Run the architecture after loading it.", 'r', "");
  mParser.defineFlag("no-plugins", "Do not load default plugins.", 'p', "");
  mParser.defineValue("load", "Load an architecture.", 'l', "");
  // Left to itself the parser ends the process without a word on standard error.
  mParser.parse(argc, argv, false);
  if (!mParser.getUnknownOptions().empty())
    LIRKA_THROW(aux::InvalidValueException,
                aux::join(mParser.getUnknownOptions(), "\n") + "\nThe option --help lists the known ones.");
  if (mParser.hasParsedFlag("help"))
    std::exit(0);
  if (!mParser.getUnparsedValues().empty())
    LIRKA_THROW(aux::InvalidValueException, "Unexpected argument \"" + mParser.getUnparsedValues().front()
                                              + "\". An architecture is loaded by --load.");
}

void MainApplication::exec()
{
  try
  {
    prepare();
    endInputOnInterruption();
    if (mParser.hasParsedFlag("run"))
      startTriggers();
    while (obeyCommand())
      ;
    Q_EMIT quit();
    if (interruption)
      QCoreApplication::exit(128 + interruption);
  }
  catch (const std::exception& error)
  {
    reportError(error);
    QCoreApplication::exit(1);
  }
}

void MainApplication::prepare()
{
  if (!mParser.hasParsedFlag("no-plugins"))
  {
    std::cout << "Loading PLUGINS" << std::endl;
    aux::Singleton<aux::Settings>::getInstance()->loadDefaultPlugins();
  }
  if (mParser.hasParsedValue("load"))
    loadArchitecture(mParser.getValue<std::string>("load"));
}

void MainApplication::loadArchitecture(const std::string& file)
{
  std::cout << "Loading architecture \"" << file << "\"" << std::endl
            << "This may take a while, please be patient." << std::endl
            << std::endl;
  const aux::Path path(file);
  // Files that the architecture names are found from its own place.
  aux::Singleton<aux::Settings>::getInstance()->setCurrentArchitectureFileName(path.absolute().toString());
  mArchitecture = boost::make_shared<proc::Group>();
  QElapsedTimer timer;
  timer.start();
  mArchitecture->readJson(path);
  // The pace is the process's, which reading a group leaves alone.
  mArchitecture->applyTimeFactor();
  mArchitecture->applyLoopMode();
  mArchitecture->applySimulationTimeStep();
  mArchitecture->applyDefaultCPUStep();
  mArchitecture->applyMinimumComputationTime();
  std::cout << "Loading done, it took " << timer.elapsed() << " ms." << std::endl;
}

void MainApplication::startTriggers()
{
  if (!mArchitecture)
  {
    std::cout << "Cannot start triggers: no architecture loaded." << std::endl;
    return;
  }
  mArchitecture->startTriggers(false);
  std::cout << "Triggers started." << std::endl;
}

bool MainApplication::obeyCommand()
{
  std::cout << ">" << std::flush;
  std::string command;
  if (!(std::cin >> command) || command == "quit()")
    return false;
  if (command == "help")
    std::cout << "Available commands:" << std::endl
              << "-------------------" << std::endl
              << std::endl
              << "startTriggers()    Starts all triggers of the architecture." << std::endl
              << "quit()             Exit application." << std::endl;
  else if (command == "startTriggers()")
    startTriggers();
  else
    std::cout << "Unrecognized command \"" << command << "\". Type \"help\" for a list of available commands."
              << std::endl;
  return true;
}
}

#include "moc_MainApplication.cpp"
