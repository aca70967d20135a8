/*
 * Finds plug-in libraries, loads them and makes their classes known. getPlugin() keeps one proxy
 * for each plug-in name in a map that lives as long as the process, and LibrarySearch looks for
 * the file if the name is new. The proxy then goes through two stages: load() opens the library
 * and collects its declarations, and declare() registers them and tells the connected slots,
 * loading first if that has not happened yet.
 */
#include "auxiliaries/PluginProxy.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/systemFunctions.h"

#include <boost/filesystem.hpp>
#include <cstring>
#include <dlfcn.h>
#include <fstream>
#include <link.h>
#include <set>

namespace lirka::aux
{
namespace fs = boost::filesystem;

namespace
{
using DeclaredSignal = boost::signals2::signal<void(const std::string&)>;

DeclaredSignal& declaredSignal()
{
  static DeclaredSignal signal;
  return signal;
}

std::map<std::string, PluginProxyPtr>& knownPlugins()
{
  // Never destroyed: at the process's end the plug-ins' own static objects go first.
  static auto& plugins = *new std::map<std::string, PluginProxyPtr>;
  return plugins;
}

bool isFile(const fs::path& path)
{
  // With an error code, a folder that cannot be read counts as having no such file; the other
  // overload would throw and end the search.
  boost::system::error_code error;
  return fs::is_regular_file(path, error);
}

/// Looks for one library and remembers where.
class LibrarySearch
{
public:
  explicit LibrarySearch(const std::string& name) : mName(name) {}

  /// The library's path, or an empty text.
  std::string everywhere()
  {
    // A name with a slash is first tried as a path, a relative one from the working directory. If
    // no file is there, the search goes on below the search paths.
    if (mName.find('/') != std::string::npos)
    {
      mSearchedPaths.push_back(mName);
      if (isFile(mName))
        return fs::absolute(mName).string();
    }
    // The working directory follows the files that are read; the program stays where it is.
    for (const std::string& path : Singleton<Settings>::getInstance()->getPluginSearchPaths())
      if (const std::string found = below(fs::absolute(path, getProgramDirectory()).lexically_normal()); !found.empty())
        return found;
    return "";
  }

  std::string below(const fs::path& folder)
  {
    boost::system::error_code error;
    const fs::path real = fs::canonical(folder, error);
    // For a folder that does not exist canonical() fails and nothing is remembered. The folder
    // still passes as new, so that its file names get into the list that PluginNotFoundException
    // reports.
    const bool isNew = error || mVisited.insert(real).second; // Links may lead in circles.
    if (mName.empty() || !isNew)
      return "";
    // For "x" the order is libx.so, x.so, and then the same inside build, Debug, Release and x,
    // each with its own subfolders. A library directly in the folder thus wins over one in a build
    // folder.
    for (const std::string& fileName : {"lib" + mName + ".so", mName + ".so"})
    {
      mSearchedPaths.push_back((folder / fileName).string());
      if (isFile(folder / fileName))
        return mSearchedPaths.back();
    }
    for (const std::string& subfolder : {std::string("build"), std::string("Debug"), std::string("Release"), mName})
      if (fs::is_directory(folder / subfolder, error))
        if (const std::string found = below(folder / subfolder); !found.empty())
          return found;
    return "";
  }

  std::string orThrow(const std::string& found) const
  {
    if (found.empty())
      LIRKA_RAISE(PluginNotFoundException(mSearchedPaths));
    return found;
  }

private:
  std::string mName;
  std::vector<std::string> mSearchedPaths;
  std::set<fs::path> mVisited;
};

/// A file that comes with the library, which build folders may have put up to two levels deeper.
fs::path fileOfLibrary(const std::string& library, const std::string& file)
{
  const fs::path folder = fs::path(library).parent_path();
  // For /p/x/build/Debug/libx.so and x.xml this tries /p/x/build/Debug and /p/x/build. The last
  // candidate, /p/x/x.xml, is returned without a check, so callers have to test whether it exists.
  for (const fs::path& candidate : {folder / file, folder / ".." / file})
    if (fs::exists(candidate))
      return candidate;
  return folder / ".." / ".." / file;
}

/// Whether a part of the library is missing. The system would end the program as soon as it is used.
bool isCutOff(const std::string& fileName)
{
  ElfW(Ehdr) header{};
  std::ifstream file(fileName, std::ios::binary);
  if (!file.read(reinterpret_cast<char*>(&header), sizeof header) || std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0)
    return false; // It is no library at all, as the system will say.
  // With a table at offset 10000 and 30 entries of 64 bytes, the file needs at least 11920 bytes.
  // The reading position tells the file's size only once it stands at the end.
  file.seekg(0, std::ios::end);
  // The table of sections is the last thing in a library.
  return header.e_shoff + uint64_t(header.e_shnum) * header.e_shentsize > static_cast<uint64_t>(file.tellg());
}
}

PluginProxyPtr PluginProxy::getPlugin(std::string name)
{
  const auto known = knownPlugins().find(name);
  if (known != knownPlugins().end())
    return known->second;
  // The private constructor rules out make_shared here.
  const PluginProxyPtr plugin(new PluginProxy(findPlugin(name)));
  // The key is the plug-in's name, not the text that was asked for. If "x" is known and
  // "/p/libx.so" is requested, emplace() keeps the existing entry, and the caller gets the first
  // proxy while the new one is dropped.
  return knownPlugins().emplace(plugin->getPluginName(), plugin).first->second;
}

bool PluginProxy::canFindPlugin(const std::string& name)
{
  return knownPlugins().count(name) > 0 || !LibrarySearch(name).everywhere().empty();
}

std::string PluginProxy::findPlugin(const std::string& name)
{
  LibrarySearch search(name);
  return search.orThrow(search.everywhere());
}

std::string PluginProxy::findPlugin(const std::string& name, const std::string& workspace)
{
  // Only the workspace is searched here, not the search paths of the settings, and a name with a
  // slash is not tried as a path of its own.
  LibrarySearch search(name);
  return search.orThrow(search.below(fs::absolute(workspace)));
}

std::string PluginProxy::findPluginFile(const std::string& file)
{
  const Path path(file);
  return fileOfLibrary(findPlugin(path.getFirst()), path(1).toString()).string();
}

std::string PluginProxy::getPluginNameFromPath(const std::string& path)
{
  // "/p/libx.so" becomes "libx.so", then "x.so", then "x". Only the last suffix goes, so "x.2.so"
  // gives "x.2".
  const std::string file = fs::path(path).filename().string();
  const std::string name = file.compare(0, 3, "lib") == 0 ? file.substr(3) : file;
  return name.substr(0, name.rfind('.'));
}

boost::signals2::connection
PluginProxy::connectToPluginDeclaredSignal(const boost::function<void(const std::string&)>& slot)
{
  return declaredSignal().connect(slot);
}

void PluginProxy::load()
{
  using Function = void (*)(PluginDeclarationListPtr);
  // This has to come before dlopen(), which would map the incomplete file into the process.
  if (isCutOff(mFileName))
    LIRKA_THROW(PluginException,
                "Could not load plugin: \"" + mFileName + "\" is shorter than its header says. Copy it again.");
  // Should its own code end the program, this says whose it was.
  Singleton<Log>::getInstance()->systemInfo("Loading plugin library \"" + mFileName + "\"",
                                            "lirka::aux::PluginProxy::load()");
  // RTLD_NOW resolves all symbols at once, so a missing function is reported here and not when it
  // is first called.
  void* const library = dlopen(mFileName.c_str(), RTLD_NOW);
  if (!library)
    LIRKA_THROW(PluginException, "Could not load plugin: LoadLibraryEx failed: " + windows::getLastError());
  const auto function = reinterpret_cast<Function>(dlsym(library, "pluginDeclaration"));
  if (!function)
    LIRKA_THROW(PluginException, "Error loading interface function: GetProcAddress failed: " + windows::getLastError());

  const PluginDeclarationListPtr declarations(new PluginDeclarationList);
  function(declarations);
  // The source is set before the description is read, because warnings about the description name
  // the plug-in by it.
  declarations->setSource(getPluginName());
  const fs::path description = fileOfLibrary(mFileName, getPluginName() + ".xml");
  if (fs::exists(description))
    declarations->readDescription(description.string());
  // Stored last, so that after any exception above the proxy keeps the list it had before, or
  // none.
  mDeclarations = declarations;
}

void PluginProxy::declare()
{
  if (!mDeclarations)
    load();
  if (mIsDeclared)
    LIRKA_THROW(PluginException, "Plugin was already declared.");
  // Classes that cannot be registered are only logged in there, so the plug-in counts as declared
  // even if some of them are missing.
  mDeclarations->declareAll();
  mIsDeclared = true;
  // Sent last, so that slots find isDeclared() true and the classes registered.
  declaredSignal()(getPluginName());
}

std::string PluginProxy::getNormalizedSearchPath() const
{
  LIRKA_ASSERT(!this->mFileName.empty());
  const std::set<std::string> searchedFolders = {getPluginName(), "build", "Debug", "Release"};
  // Goes back up the folders that LibrarySearch::below() goes down: /p/x/build/libx.so gives /p.
  // If the search path itself ends in such a name, the shorter result still leads to the library,
  // since the search enters that folder again.
  fs::path path = fs::path(mFileName).parent_path();
  while (searchedFolders.count(path.filename().string()))
    path = path.parent_path();
  return path.string();
}
}
