#pragma once

#include "auxiliaries/PluginDeclarationList.h"

#include <boost/function.hpp>
#include <boost/signals2/connection.hpp>

namespace lirka::aux
{
class PluginProxy;
using PluginProxyPtr = boost::shared_ptr<PluginProxy>;

/// One plug-in: a shared library that adds classes to the framework. For the main thread; libraries are never unloaded.
///
/// A plug-in "x" is the file "libx.so" or "x.so". It exports a function
///   extern "C" void pluginDeclaration(lirka::aux::PluginDeclarationListPtr declarations)
/// that adds a declaration for each of its classes. "x.xml", in the library's folder or up to two levels above it, may
/// complete them.
class PluginProxy
{
public:
  /// The name may also be the path of a library; names without "/" are looked for on the settings' search paths only.
  /// Throws PluginNotFoundException. There is one proxy for each plug-in name.
  static PluginProxyPtr getPlugin(std::string name);
  /// Whether getPlugin() succeeds: also for the name of a plug-in that was found by its path.
  static bool canFindPlugin(const std::string& name);
  /// The absolute path of the library. Throws PluginNotFoundException.
  static std::string findPlugin(const std::string& name);
  static std::string findPlugin(const std::string& name, const std::string& workspace);
  /// Finds "x/icons/a.svg" in the folder of the plug-in "x", or up to two levels above it, where it may not exist.
  static std::string findPluginFile(const std::string& file);
  static std::string getPluginNameFromPath(const std::string& path);
  /// The slot gets the plug-in's name.
  static boost::signals2::connection
  connectToPluginDeclaredSignal(const boost::function<void(const std::string&)>& slot);

  /// Fills the list of declarations anew, without declaring them. Throws PluginException.
  void load();
  /// Makes the plug-in's classes available. Throws PluginException, also when called a second time.
  void declare();
  bool isDeclared() const { return mIsDeclared; }
  /// Null until the plug-in has been loaded.
  PluginDeclarationListPtr getDeclaration() { return mDeclarations; }
  std::string getPluginName() const { return getPluginNameFromPath(mFileName); }
  /// The search path on which the plug-in will be found by its name.
  std::string getNormalizedSearchPath() const;

private:
  explicit PluginProxy(const std::string& fileName) : mFileName(fileName) {}

  PluginDeclarationListPtr mDeclarations;
  std::string mFileName;
  bool mIsDeclared = false;
};
}
