#include "programs/processingCL/MainApplication.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/Settings.h"
#include "devices/RobotManager.h"
#include "processing/Group.h"
#include "processing/architectureFile.h"
#include "processing/crashHandling.h"
#include "processing/interruption.h"
#include "processing/steps/RobotStep.h"
#include "programs/processingCL/IdleSteps.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QSocketNotifier>
#include <QTimer>
#include <csignal>
#include <iostream>
#include <sstream>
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
/// Also those in inner groups.
template<class T> std::vector<boost::shared_ptr<T>> findAll(const proc::Group& group)
{
  std::vector<boost::shared_ptr<T>> found = group.findAll<T>();
  for (const proc::GroupPtr& inner : group.findAll<proc::Group>())
    for (const auto& element : findAll<T>(*inner))
      found.push_back(element);
  return found;
}

/// What steps learn is stored beside a file only by whoever saves that.
bool learns(const proc::Group& group)
{
  for (const auto& connectable : findAll<proc::Connectable>(group))
    for (const unsigned int role : {proc::DataRole::OUTPUT, proc::DataRole::BUFFER})
      if (connectable->hasSlotForRole(role))
        for (const auto& [name, slot] : connectable->getDataSlots(role))
          if (slot->isSerializable())
            return true;
  return false;
}

/// Those that users let connect by themselves. What a file says of robots does not count here.
void connectRobotsOf(const proc::Group& group)
{
  if (!findAll<proc::steps::RobotStep>(group).empty())
    dev::robotManager()->connectRobotsAutomatically();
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
  callOrFail([this] {
    prepare();
    proc::handleFaults();
    proc::brakeBefore(SIGQUIT); // Whoever types Ctrl-\ does not want to wait for steps.
    const int interruption = proc::announceInterruptions({SIGINT, SIGTERM, SIGHUP, SIGPIPE});
    if (mParser.hasParsedFlag("run"))
      startTriggers();
    std::cout << ">" << std::flush;
    // Commands are read beside all other events, such as the news that steps send from their threads.
    watch(STDIN_FILENO, &MainApplication::readCommands);
    watch(interruption, &MainApplication::finish);
  });
}

void MainApplication::callOrFail(const boost::function<void()>& call)
{
  try
  {
    call();
  }
  catch (const std::exception& error)
  {
    reportError(error);
    QCoreApplication::exit(1);
  }
}

void MainApplication::watch(int file, void (MainApplication::*react)())
{
  mNotifiers.push_back(new QSocketNotifier(file, QSocketNotifier::Read, this));
  connect(mNotifiers.back(), &QSocketNotifier::activated, this,
          [this, react] { callOrFail([&] { (this->*react)(); }); });
}

void MainApplication::finish()
{
  constexpr unsigned int PATIENCE = 5; // seconds. When a step hangs, nobody may be there to ask a second time.
  proc::brakeBefore(SIGALRM);
  alarm(PATIENCE);
  if (mArchitecture)
    mArchitecture->stopTriggers(true);
  alarm(0);
  for (QSocketNotifier* notifier : mNotifiers)
    notifier->setEnabled(false);
  Q_EMIT quit();
  if (const int interruption = proc::getInterruption())
    QCoreApplication::exit(128 + interruption);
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

namespace
{
/// The editor may have loaded them for the time being only, and its files name them.
void tellMissingPlugins(const std::string& file)
{
  std::vector<std::string> missing;
  for (const std::string& name : proc::Group::getRequiredPlugins(file))
    if (!aux::PluginProxy::canFindPlugin(name) || !aux::PluginProxy::getPlugin(name)->isDeclared())
      missing.push_back(name);
  if (!missing.empty())
    std::cerr << "The architecture needs plug-ins that are not loaded: " << aux::join(missing, ", ") << "."
              << std::endl;
}

/// Returns whether the architecture lists data to record.
bool readFiles(proc::Group& architecture, const aux::Path& path)
{
  aux::ConfigurationNode content;
  proc::readArchitectureFile(path, content);
  // Nothing is recorded here, so steps that a linked file calls otherwise now need not be found.
  const auto records = content.find("records");
  const bool hasRecords = records != content.not_found() && !records->second.empty();
  if (hasRecords)
    records->second.clear();
  architecture.readConfiguration(content);
  // The editor stores beside the file what steps have learned.
  if (const aux::Path data(path.toString() + ".data"); data.exists())
  {
    architecture.readDataFile(data);
    architecture.beginAfterReading();
  }
  else if (const std::string loss = proc::describeLostData(architecture, content, data); !loss.empty())
    std::cout << loss << std::endl;
  return hasRecords;
}
}

void MainApplication::loadArchitecture(const std::string& file)
{
  std::cout << "Loading architecture \"" << file << "\"" << std::endl
            << "This may take a while, please be patient." << std::endl
            << std::endl;
  const aux::Path path = aux::Path(file).absolute(); // Reading may change the working directory.
  // Files that the architecture names are found from its own place.
  aux::Singleton<aux::Settings>::getInstance()->setCurrentArchitectureFileName(path.toString());
  mArchitecture = boost::make_shared<proc::Group>();
  bool hasRecords = false;
  QElapsedTimer timer;
  timer.start();
  try
  {
    hasRecords = readFiles(*mArchitecture, path);
  }
  catch (const std::exception&)
  {
    tellMissingPlugins(path.toString());
    throw;
  }
  mArchitecture->applyPace();
  std::cout << "Loading done, it took " << timer.elapsed() << " ms." << std::endl;
  tellOfIdleSteps();
  if (hasRecords)
    std::cout << "The file lists data to record. This program records nothing." << std::endl;
  if (learns(*mArchitecture))
    std::cout << "The architecture learns. What it learns now is gone when this program ends." << std::endl;
}

/// An editor would show these steps in red. Matrices that do not fit may also come later, from another program.
void MainApplication::tellOfIdleSteps()
{
  const auto tell = [](const std::vector<std::string>& problems) {
    for (const std::string& problem : problems)
      std::cerr << problem << std::endl;
  };
  const auto idleSteps = boost::make_shared<IdleSteps>(*mArchitecture);
  tell(idleSteps->find());
  auto* const timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, [idleSteps, tell] { tell(idleSteps->findLasting()); });
  timer->start(1000);
}

void MainApplication::startTriggers()
{
  if (!mArchitecture)
  {
    std::cout << "Cannot start triggers: no architecture loaded." << std::endl;
    return;
  }
  connectRobotsOf(*mArchitecture);
  mArchitecture->startTriggers(false);
  std::cout << "Triggers started." << std::endl;
}

namespace
{
/// Whether what is typed is meant for the shell or another program. The system stops a whole process that reads it all
/// the same, with its steps and whatever robot they drive.
bool isInBackground()
{
  const pid_t reader = tcgetpgrp(STDIN_FILENO); // -1 where the input is no terminal
  return reader >= 0 && reader != getpgrp();
}
}

void MainApplication::readCommands()
{
  if (isInBackground())
  {
    QSocketNotifier* const input = mNotifiers.front();
    input->setEnabled(false); // It would tell of the same input again and again.
    QTimer::singleShot(500, input, [input] { input->setEnabled(true); });
    return;
  }
  char bytes[4096];
  const ssize_t number = read(STDIN_FILENO, bytes, sizeof bytes);
  if (number < 0 && (errno == EINTR || errno == EAGAIN))
    return;
  const bool isAtEnd = number <= 0;
  if (!isAtEnd)
    mInput.append(bytes, static_cast<size_t>(number));
  // The rest of a word may still be on its way.
  const size_t end = isAtEnd ? mInput.size() : mInput.find_last_of(" \t\n\v\f\r") + 1;
  std::istringstream commands(mInput.substr(0, end));
  mInput.erase(0, end);
  for (std::string command; commands >> command; std::cout << ">" << std::flush)
    if (command == "quit()")
      return finish();
    else
      obey(command);
  if (isAtEnd)
    finish();
}

namespace
{
/// One text, so that nothing that steps write comes between its lines.
constexpr char HELP[] = "Available commands:\n"
                        "-------------------\n\n"
                        "startTriggers()    Starts all triggers of the architecture.\n"
                        "quit()             Exit application.\n";
}

void MainApplication::obey(const std::string& command)
{
  if (command == "help")
    std::cout << HELP << std::flush;
  else if (command == "startTriggers()")
    startTriggers();
  else
    std::cout << "Unrecognized command \"" << command << "\". Type \"help\" for a list of available commands."
              << std::endl;
}
}

#include "moc_MainApplication.cpp"
