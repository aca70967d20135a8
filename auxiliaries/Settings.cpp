/*
 * Holds the program's settings as parameters, which the constructor fills from a settings file and
 * the destructor hands back to it. What concerns plug-ins sits in a child of its own, with one
 * list each for those to load, those known and the paths to search. Plug-ins are not loaded on
 * construction but by loadDefaultPlugins(), which works through the first of these lists. Methods
 * that announce a change make it first and emit their signals afterwards, so listeners already
 * find the new state.
 */
#include "auxiliaries/Settings.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/SetParameter.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/convolution/FFTWPlanningStrategy.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/systemFunctions.h"

#include <boost/filesystem/exception.hpp>
#include <boost/property_tree/json_parser.hpp>

namespace lirka::aux
{
template class Singleton<Settings>;

namespace
{
// Appended to the program's directory, this leads to a folder beside it: /opt/bin becomes
// /opt/bin/../Lirka_Plugins/.
const char* const PLUGIN_FOLDER = "/../Lirka_Plugins/";
}

Settings::Settings()
  : mFile("auxiliariesSettings"),
    mMemoryDebugOutput(new BoolParameter(this, "memory debug output", false)),
    mRecorderDataFormat(
      new EnumParameter(this, "recorder data format", SerializationFormat::typePtr(), SerializationFormat::CSV)),
    mYarpConfigInfo(new StringParameter(this, "yarp config info", "127.0.0.1 10000")),
    mRecorderOutputDirectory(
      new DirectoryParameter(this, "recorder output directory", getUserHomeDirectory() + "/lirkaRecordings/")),
    mPythonInterpreterPath(new FileParameter(this, "python interpreter path", FileParameter::READ, "/usr/bin/python3")),
    mNumberOfFFTWThreads(new UIntParameter(this, "number of FFTW threads", 1)),
    mFFTWPlanningStrategy(new EnumParameter(this, "FFTW planning strategy", conv::FFTWPlanningStrategy::typePtr(),
                                            conv::FFTWPlanningStrategy::Estimate)),
    mPlugins(new Configurable),
    mPluginsToLoad(new SetParameter<std::string>(mPlugins.get(), "load", {})),
    mKnownPlugins(new SetParameter<std::string>(mPlugins.get(), "list", {})),
    mPluginSearchPaths(new VectorParameter<std::string>(mPlugins.get(), "search paths", {}))
{
  Singleton<Log>::getInstance(); // The destructor reports to it.
  for (const auto& parameter : {mRecorderDataFormat, mFFTWPlanningStrategy})
    parameter->disable(Enum::UNDEFINED); // which a misspelt name would become, and no field could plan its convolutions
  // The child has to be attached before loading, or the file's plug-in lists would find no place
  // to go.
  addConfigurableChild("plugins", mPlugins);
  loadWhatCanBeRead();
  mYarpConfigInfo->setConstant(true);
  // Follows the loading, because reading replaces the set of known plug-ins as a whole and would
  // drop what was added before. The state is noted last, with these additions in it.
  addPluginsOfProgram();
  mFile.noteState(*this);
}

Settings::~Settings() { mFile.writeAtExit(*this); }

// Lets no std::exception out, so that a missing or damaged file does not keep the constructor from
// finishing. Parameters that were not reached keep the defaults they were built with.
void Settings::loadWhatCanBeRead()
{
  try
  {
    load();
  }
  catch (const ParseException&)
  {
    // There is no file yet, or load() has told what is wrong with it.
  }
  catch (const std::exception& error)
  {
    Singleton<Log>::getInstance()->error("The settings could only be read in part: " + std::string(error.what()),
                                         __PRETTY_FUNCTION__);
  }
}

// Tries the present file name, then the older one. Only a json_parser_error, which Boost also
// throws for a file it cannot open, leads to the second attempt; other exceptions go straight to
// the caller. When both attempts fail, a ParseException carries the reason of the second, while
// that of the first is in the log.
void Settings::load()
{
  using boost::property_tree::json_parser_error;
  try
  {
    mFile.read(*this);
    return;
  }
  catch (const json_parser_error& error)
  {
    Singleton<Log>::getInstance()->warning(
      "Could not read settings: " + std::string(error.what()) + "; Trying a different name.", __PRETTY_FUNCTION__);
  }
  try
  {
    readJson(SettingsFile::directory() + "/auxilariesSettings"); // as older versions spelt it
    mFile.noteState(*this);
  }
  catch (const json_parser_error& error)
  {
    LIRKA_THROW(ParseException, "Error reading settings: " + std::string(error.what()));
  }
}

// Failures of the kind std::exception reach the caller as a ParseException, the type load() uses
// as well.
void Settings::save()
{
  try
  {
    mFile.write(*this);
  }
  catch (const std::exception& error)
  {
    LIRKA_THROW(ParseException, "Error saving settings: " + std::string(error.what()));
  }
}

// The try block spans the whole function: a filesystem error ends the search with a warning, and
// plug-ins entered before it stay. The parameters are changed directly, without signals, as nobody
// can be connected yet while the constructor runs.
void Settings::addPluginsOfProgram()
try
{
  const Path folder = getProgramDirectory() + PLUGIN_FOLDER;
  if (!folder.isDirectory())
    return;
  for (const Path& plugin : folder.listSubdirectories())
  {
    // Relative, so that the entry still holds when the programs are moved.
    const std::string path = "." + (PLUGIN_FOLDER + plugin.getLast());
    // A plug-in folder named Foo gives "./../Lirka_Plugins/Foo". The paths form a vector, which
    // would gain another copy at each start without this check; the set of known plug-ins below
    // needs none.
    if (!contains(getPluginSearchPaths(), path))
      mPluginSearchPaths->pushBack(path);
    mKnownPlugins->insert(plugin.getLast());
  }
}
catch (const boost::filesystem::filesystem_error& error)
{
  Singleton<Log>::getInstance()->warning("Could not look for plug-ins beside the program: " + std::string(error.what()),
                                         __PRETTY_FUNCTION__);
}

// Plug-ins

void Settings::loadDefaultPlugins()
{
  const char* const source = __PRETTY_FUNCTION__;
  const auto log = Singleton<Log>::getInstance();
  // Loops over a copy, so a plug-in that changes the list while it is being declared cannot
  // invalidate the iteration.
  for (const std::string& name : std::set<std::string>(pluginsToLoad()))
  {
    // The stage for the error message, captured by reference below: "opening" until the plug-in
    // has been obtained, "loading" while it declares itself.
    std::string action = "opening";
    const auto report = [&](const std::string& reason) {
      log->error("Error while " + action + " default plugin \"" + name + "\": " + reason, source);
    };
    // Each plug-in has its own try block, so one that fails does not keep the next from loading.
    try
    {
      const PluginProxyPtr plugin = PluginProxy::getPlugin(name);
      action = "loading";
      plugin->declare();
      log->systemInfo("Loaded default plugin \"" + name + "\"", source);
    }
    catch (const std::exception& error)
    {
      report(error.what());
    }
    catch (...)
    {
      log->error("Unknown error while " + action + " default plugin.", source);
    }
  }
}

// The plug-in must not be null. Path and name are checked separately: a plug-in that is already
// known but comes from a new place still has its path added, and only the signal for a new plug-in
// is left out.
void Settings::addPlugin(PluginProxyPtr plugin)
{
  const char* const source = "lirka::aux::Settings::addPlugin(lirka::aux::PluginProxyPtr)";
  const std::string name = plugin->getPluginName();
  const std::string path = plugin->getNormalizedSearchPath();
  if (!contains(getPluginSearchPaths(), path))
  {
    Singleton<Log>::getInstance()->message(
      "Plugin \"" + name + "\" was not found in the current search paths. Adding its path.", source);
    addPluginSearchPath(path);
  }
  if (mKnownPlugins->insert(name))
    mPluginAddedSignal(name);
  else
    Singleton<Log>::getInstance()->message("Plugin \"" + name + "\" is already known.", source);
}

void Settings::removePlugin(const std::string& name)
{
  const std::string removed = name; // may lie in the very list that changes
  // Checked before the first change, so an unknown name leaves both lists as they were.
  if (getKnownPlugins().count(removed) == 0)
    LIRKA_THROW(UnknownPluginException, "The plugin \"" + removed + "\" is not known.");
  // Taken off the list of plug-ins to load as well, or the next start would still try to load it.
  removePluginToLoad(removed);
  mKnownPlugins->erase(removed);
  mPluginRemovedSignal(removed);
}

// Returns the set itself rather than a copy, so it changes under a caller who holds on to the
// reference.
const std::set<std::string>& Settings::getKnownPlugins() const { return mKnownPlugins->getValue(); }
// Does not ask whether the plug-in is known. A name that is already in the set changes nothing.
void Settings::addPluginToLoad(const std::string& name) { mPluginsToLoad->insert(name); }
void Settings::removePluginToLoad(const std::string& name) { mPluginsToLoad->erase(name); }
bool Settings::isPluginLoadedOnStartup(const std::string& name) const { return pluginsToLoad().count(name) != 0; }
const std::set<std::string>& Settings::pluginsToLoad() const { return mPluginsToLoad->getValue(); }

const std::vector<std::string>& Settings::getPluginSearchPaths() const { return mPluginSearchPaths->getValue(); }

// Does not look for an equal entry itself; addPlugin() does so before it calls this.
void Settings::addPluginSearchPath(const std::string& path)
{
  const std::string added = path; // may lie in the very list that changes
  mPluginSearchPaths->pushBack(added);
  mPluginSearchPathAddedSignal(added);
  mPluginSearchPathsChangedSignal();
}

// Goes by the text of the path and removes its repetitions too, whereas the overload below removes
// a single position.
void Settings::removePluginSearchPath(const std::string& path)
{
  const std::string removed = path; // may lie in the very list that changes
  mPluginSearchPaths->eraseAll(removed);
  mPluginSearchPathRemovedSignal(removed);
  mPluginSearchPathsChangedSignal();
}

// Listeners receive the index the entry had before it went. After removing index 1 from a, b, c,
// that index belongs to c.
void Settings::removePluginSearchPath(uint64_t index)
{
  mPluginSearchPaths->eraseAt(index);
  mPluginSearchPathIndexRemovedSignal(index);
  mPluginSearchPathsChangedSignal();
}

void Settings::swapPluginSearchPaths(unsigned int first, unsigned int second)
{
  mPluginSearchPaths->swap(first, second);
  mSearchPathsSwappedSignal(first, second);
  mPluginSearchPathsChangedSignal();
}

// Values

void Settings::setGlobalTimeFactor(double factor)
{
  mGlobalTimeFactor = factor;
  mGlobalTimeFactorChangedSignal(factor);
}

// The qualifier selects the free function; without it the method would call itself.
std::string Settings::getCurrentArchitectureFileName() const { return aux::getCurrentArchitectureFileName(); }

void Settings::setCurrentArchitectureFileName(std::string name)
{
  // Collected before the name changes, because these paths are reckoned from the directory of the
  // current architecture. With "../data", an architecture in /a/x records into /a/data, and after
  // a change to one in /b/y into /b/data.
  std::vector<std::pair<boost::intrusive_ptr<PathParameter>, std::string>> relativePaths;
  for (const boost::intrusive_ptr<PathParameter>& parameter :
       {boost::intrusive_ptr<PathParameter>(mRecorderOutputDirectory),
        boost::intrusive_ptr<PathParameter>(mPythonInterpreterPath)})
    if (parameter->getPathMode() == PathParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY)
      relativePaths.emplace_back(parameter, parameter->getPath(false));
  aux::setCurrentArchitectureFileName(name);
  // The settings outlive each architecture: the same way leads on from the next one, and after the next start.
  for (const auto& [parameter, path] : relativePaths)
    parameter->setValue(path);
  // Emitted last, when the paths already belong to the new architecture.
  Q_EMIT currentArchitectureFileChanged();
}

std::string Settings::getRecorderOutputDirectory() const { return mRecorderOutputDirectory->getAbsolutePath(); }

unsigned int Settings::getSerializationFormat() const { return lockedValue(mRecorderDataFormat).id(); }

void Settings::setSerializationFormat(unsigned int id) { mRecorderDataFormat->setValue(id, true); }
unsigned int Settings::getFFTWNumberOfThreads() const { return lockedValue(mNumberOfFFTWThreads); }
unsigned int Settings::getFFTWPlanningStrategy() const { return lockedValue(mFFTWPlanningStrategy).id(); }
std::string Settings::getFFTWPlanningStrategyString() const { return lockedValue(mFFTWPlanningStrategy).name(); }
bool Settings::getMemoryDebugOutput() const { return mMemoryDebugOutput->getValue(); }

// This getter and the two below hand out the parameter itself, not its value: a change made
// through the pointer is a change of the settings.
boost::intrusive_ptr<DirectoryParameter> Settings::getRecorderWorkspaceParameter() const
{
  return mRecorderOutputDirectory;
}
boost::intrusive_ptr<EnumParameter> Settings::getRecorderSerializationFormatParameter() const
{
  return mRecorderDataFormat;
}
boost::intrusive_ptr<FileParameter> Settings::getPythonInterpreterPathParameter() const
{
  return mPythonInterpreterPath;
}
}

#include "moc_Settings.cpp"
