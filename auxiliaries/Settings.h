#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/LazySignal.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/SettingsFile.h"
#include "auxiliaries/Singleton.h"

#include <atomic>
#include <cstdint>
#include <set>

namespace lirka::aux
{
class DirectoryParameter;
class EnumParameter;
class FileParameter;
class PluginProxy;
template<class T> class NumericParameter;
template<class T> class SetParameter;
template<class T> class VectorParameter;
using PluginProxyPtr = boost::shared_ptr<PluginProxy>;

/// The settings of the framework, kept in the user's data directory between runs.
/// Reached through Singleton<Settings>::getInstance(). The global time factor may be used from any thread, the rest is
/// meant for the main thread; signals are emitted in the thread that makes the change.
class Settings : public QObject, public Configurable
{
  Q_OBJECT

public:
  ~Settings() override;

  /// Reads the file over the present values. Throws ParseException, and changes nothing, when no file can be read.
  void load();
  /// Throws ParseException when the file cannot be written. A present file that cannot be read is kept aside.
  void save();

  /// Loads and declares the plug-ins chosen for start-up. Failures go to the log only.
  void loadDefaultPlugins();
  /// Makes the plug-in known and findable by its name; neither loads it nor chooses it for start-up.
  void addPlugin(PluginProxyPtr plugin);
  /// Throws UnknownPluginException.
  void removePlugin(const std::string& name);
  const std::set<std::string>& getKnownPlugins() const;
  void addPluginToLoad(const std::string& name);
  void removePluginToLoad(const std::string& name);
  bool isPluginLoadedOnStartup(const std::string& name) const;
  const std::set<std::string>& pluginsToLoad() const;

  /// Relative search paths start at the program's directory.
  const std::vector<std::string>& getPluginSearchPaths() const;
  void addPluginSearchPath(const std::string& path);
  void removePluginSearchPath(const std::string& path);
  void removePluginSearchPath(uint64_t index);
  void swapPluginSearchPaths(unsigned int first, unsigned int second);

  /// Lasts as long as the process; as does the current architecture file's name.
  double getGlobalTimeFactor() const { return mGlobalTimeFactor; }
  /// Announces the factor even when it stays the same.
  void setGlobalTimeFactor(double factor);
  std::string getCurrentArchitectureFileName() const;
  void setCurrentArchitectureFileName(std::string name);

  std::string getRecorderOutputDirectory() const;
  boost::intrusive_ptr<DirectoryParameter> getRecorderWorkspaceParameter() const;
  /// The id of a SerializationFormat.
  unsigned int getSerializationFormat() const;
  void setSerializationFormat(unsigned int id);
  boost::intrusive_ptr<EnumParameter> getRecorderSerializationFormatParameter() const;
  unsigned int getFFTWNumberOfThreads() const;
  /// The id of a conv::FFTWPlanningStrategy, which is FFTW's planner flag.
  unsigned int getFFTWPlanningStrategy() const;
  std::string getFFTWPlanningStrategyString() const;
  bool getMemoryDebugOutput() const;
  boost::intrusive_ptr<FileParameter> getPythonInterpreterPathParameter() const;
  boost::intrusive_ptr<StringParameter> getYarpConfigInfoParameter() const { return mYarpConfigInfo; }
  /// There is no name server in this system.
  void updateYarpNameServerContact() {}

  Connection connectToGlobalTimeFactorChangedSignal(const Callback<double>& slot) const
  {
    return mGlobalTimeFactorChangedSignal.connect(slot);
  }
  Connection connectToPluginAddedSignal(const Callback<const std::string&>& slot)
  {
    return mPluginAddedSignal.connect(slot);
  }
  Connection connectToPluginRemovedSignal(const Callback<const std::string&>& slot)
  {
    return mPluginRemovedSignal.connect(slot);
  }
  Connection connectToPluginSearchPathAddedSignal(const Callback<const std::string&>& slot)
  {
    return mPluginSearchPathAddedSignal.connect(slot);
  }
  Connection connectToPluginSearchPathRemovedSignal(const Callback<const std::string&>& slot)
  {
    return mPluginSearchPathRemovedSignal.connect(slot);
  }
  Connection connectToPluginSearchPathIndexRemovedSignal(const Callback<uint64_t>& slot)
  {
    return mPluginSearchPathIndexRemovedSignal.connect(slot);
  }
  Connection connectToPluginSearchPathsChangedSignal(const Callback<>& slot)
  {
    return mPluginSearchPathsChangedSignal.connect(slot);
  }
  Connection connectToSearchPathsSwappedSignal(const Callback<unsigned int, unsigned int>& slot)
  {
    return mSearchPathsSwappedSignal.connect(slot);
  }

Q_SIGNALS:
  void currentArchitectureFileChanged();

private:
  friend class Singleton<Settings>;
  Settings();

  void loadWhatCanBeRead();
  void addPluginsOfProgram();

  mutable LazySignal<void(double)> mGlobalTimeFactorChangedSignal;
  LazySignal<void(const std::string&)> mPluginSearchPathAddedSignal;
  LazySignal<void(const std::string&)> mPluginSearchPathRemovedSignal;
  LazySignal<void(uint64_t)> mPluginSearchPathIndexRemovedSignal;
  LazySignal<void()> mPluginSearchPathsChangedSignal;
  LazySignal<void(const std::string&)> mPluginAddedSignal;
  LazySignal<void(const std::string&)> mPluginRemovedSignal;
  LazySignal<void(unsigned int, unsigned int)> mSearchPathsSwappedSignal;
  std::atomic<double> mGlobalTimeFactor{1.0};
  SettingsFile mFile;

  boost::intrusive_ptr<BoolParameter> mMemoryDebugOutput;
  boost::intrusive_ptr<EnumParameter> mRecorderDataFormat;
  boost::intrusive_ptr<StringParameter> mYarpConfigInfo;
  boost::intrusive_ptr<DirectoryParameter> mRecorderOutputDirectory;
  boost::intrusive_ptr<FileParameter> mPythonInterpreterPath;
  boost::intrusive_ptr<NumericParameter<unsigned int>> mNumberOfFFTWThreads;
  boost::intrusive_ptr<EnumParameter> mFFTWPlanningStrategy;
  boost::shared_ptr<Configurable> mPlugins;
  boost::intrusive_ptr<SetParameter<std::string>> mPluginsToLoad;
  boost::intrusive_ptr<SetParameter<std::string>> mKnownPlugins;
  boost::intrusive_ptr<VectorParameter<std::string>> mPluginSearchPaths;
};

extern template class Singleton<Settings>;
}
