/*
 * Looks up plugin libraries by name or path, loads them and has them declare their classes. The
 * fixture puts a temporary workspace on the search paths of the shared settings and fills it with
 * empty files where only the lookup counts, or with copies of a working test plugin where loading
 * counts. Outcomes are read from return values, exception messages, signals and the recorded log.
 * Settings and factories outlive a single test, so search paths are taken back afterwards.
 */
#include "auxiliaries/PluginProxy.h"

#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/systemFunctions.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <boost/filesystem.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;
namespace fs = boost::filesystem;
using Texts = std::vector<std::string>;

namespace
{
class PluginProxyTest : public ::testing::Test
{
protected:
  PluginProxyTest() { settings->addPluginSearchPath(workspace); }
  // The settings are a singleton, so a path left behind would lead later tests into a deleted
  // folder.
  ~PluginProxyTest() override { settings->removePluginSearchPath(workspace); }

  // Makes missing folders on the way and returns the full path. The name needs its leading slash
  // because it is simply appended to the workspace.
  std::string put(const std::string& file, const std::string& text = "") const
  {
    fs::create_directories(fs::path(workspace + file).parent_path());
    std::ofstream(workspace + file) << text;
    return workspace + file;
  }
  std::string putPlugin(const std::string& file) const
  {
    const std::string path = put(file);
    // The file exists already, since the call above created it empty along with its folder, so the
    // copy has to overwrite.
    fs::copy_file(getProgramDirectory() + "/../Lirka_Tests/libtestPlugin.so", path,
                  fs::copy_options::overwrite_existing);
    return path;
  }

  QTemporaryDir directory;
  // Links are resolved because the tests compare paths as text. The temporary directory must be
  // declared before this member, which is built from it.
  std::string workspace = fs::canonical(directory.path().toStdString()).string();
  boost::shared_ptr<Settings> settings = Singleton<Settings>::getInstance();
  LogRecorder log;
};

// An empty result means that nothing was thrown.
std::string messageOf(const std::function<void()>& call)
{
  try
  {
    call();
    return "";
  }
  catch (const ExceptionBase& error)
  {
    return error.getMessage();
  }
}
}

TEST_F(PluginProxyTest, findsLibrariesInTheFoldersThatBuildsMakeAndNamesTheWorkspaceOfEach)
{
  // Covers names with and without the "lib" prefix, build folders, and a folder named after the
  // plugin. For "/d/build/Debug/libd.so" all three folders are cut off and the workspace remains
  // as the search path. The dot in "e.f" belongs to the name, as only the final suffix goes.
  const std::map<std::string, std::string> files = {{"a", "/liba.so"},
                                                    {"b", "/b.so"},
                                                    {"c", "/build/Release/libc.so"},
                                                    {"d", "/d/build/Debug/libd.so"},
                                                    {"e.f", "/Debug/libe.f.so"}};
  for (const auto& [name, file] : files)
  {
    const std::string path = put(file);
    EXPECT_EQ(path, PluginProxy::findPlugin(name));
    EXPECT_EQ(name, PluginProxy::getPlugin(name)->getPluginName());
    EXPECT_EQ(workspace, PluginProxy::getPlugin(name)->getNormalizedSearchPath());
  }
  // The folder name merely ends in "build", so it is neither searched nor cut off from the search
  // path.
  put("/rebuild/libg.so");
  EXPECT_FALSE(PluginProxy::canFindPlugin("g"));
  // Once fetched by its path, the plugin can be found by name too, which the check before has just
  // denied.
  EXPECT_EQ(workspace + "/rebuild", PluginProxy::getPlugin(workspace + "/rebuild/libg.so")->getNormalizedSearchPath());
  EXPECT_TRUE(PluginProxy::canFindPlugin("g")) << "or editors miss what the settings load by its path";
}

TEST_F(PluginProxyTest, takesNothingButLibraryFilesOnTheSearchPaths)
{
  // A directory with the name of a library must not pass for one.
  fs::create_directories(workspace + "/libx.so");
  fs::create_directories(workspace + "/Release");
  // The link leads back into the workspace, yet the list of searched paths below has no entry
  // under "build".
  fs::create_directory_symlink(workspace, workspace + "/build");
  put("/x");
  const fs::path before = fs::current_path();
  // With the workspace as working directory, the bare name "x" is an existing file, which still
  // must not count as a plugin.
  fs::current_path(workspace);
  EXPECT_FALSE(PluginProxy::canFindPlugin("x"));
  EXPECT_FALSE(PluginProxy::canFindPlugin(""));
  fs::current_path(before);

  try
  {
    PluginProxy::findPlugin("x", workspace);
    FAIL();
  }
  catch (const PluginNotFoundException& error)
  {
    // Both the candidates and their order are compared: the prefixed name comes first in each
    // folder, and the workspace comes before its build folder.
    EXPECT_EQ(
      (Texts{workspace + "/libx.so", workspace + "/x.so", workspace + "/Release/libx.so", workspace + "/Release/x.so"}),
      error.getSearchedPaths());
  }
}

TEST_F(PluginProxyTest, resolvesRelativeSearchPathsAgainstTheProgram)
{
  const std::string folder = getProgramDirectory() + "/../Lirka_Plugins/pluginProxyTest";
  fs::create_directories(folder);
  std::ofstream(folder + "/libbeside.so") << "";
  const std::string entry = "./../Lirka_Plugins/pluginProxyTest";
  settings->addPluginSearchPath(entry);
  const fs::path before = fs::current_path();
  // Away from the program's folder, the relative entry can only be found if it is resolved against
  // the program.
  fs::current_path("/");
  // The answer is kept until the working directory, the settings and the folder are restored.
  const bool isFound = PluginProxy::canFindPlugin("beside");
  fs::current_path(before);
  settings->removePluginSearchPath(entry);
  fs::remove_all(folder);
  EXPECT_TRUE(isFound);
}

TEST_F(PluginProxyTest, declaresTheClassesOfDefaultPluginsOnceDespiteFailuresOfOthers)
{
  const std::string library = putPlugin("/colours/build/libcolours.so");
  // The comment node and the class "Shape", which the library does not declare, cause one warning
  // each. The description lies one level above the build folder that holds the library.
  put("/colours/colours.xml", R"(<plugin><declarations><!-- a comment -->
    <plugin class="test.plugin.Colour" description="A colour. By its name."/>
    <plugin class="test.plugin.Shape"/></declarations></plugin>)");
  EXPECT_EQ(fs::canonical(workspace + "/colours/colours.xml"),
            fs::canonical(PluginProxy::findPluginFile("colours/colours.xml")));
  Texts declared;
  // Disconnects at the end of the test, as the slot refers to a local list.
  const boost::signals2::scoped_connection connection =
    PluginProxy::connectToPluginDeclaredSignal([&](const std::string& name) { declared.push_back(name); });

  const PluginProxyPtr plugin = PluginProxy::getPlugin("colours");
  // Name and path must lead to the same proxy object.
  EXPECT_EQ(plugin, PluginProxy::getPlugin(library));
  plugin->load();
  EXPECT_EQ("colours", plugin->getDeclaration()->at(0)->getSource());
  // The short description ends before the first full stop.
  EXPECT_EQ("A colour", plugin->getDeclaration()->at(0)->getShortDescription());
  const Texts warnings = log.warnings();
  ASSERT_EQ(2u, warnings.size()); // about the comment and the shape
  EXPECT_EQ(
    "Could not find a declaration for class \"test.plugin.Shape\" while reading plugin declaration for colours.",
    warnings[1]);
  const auto factories = Singleton<FactoryManager<ParameterPtr>>::getInstance();
  // Loading reads the declaration but registers no class yet; that happens when the default
  // plugins are loaded below.
  EXPECT_FALSE(factories->isRegistered("test.plugin.Colour"));
  for (const char* name : {"colours", "absent"})
    settings->addPluginToLoad(name);
  settings->loadDefaultPlugins();
  // One error is about the missing plugin, the other about a single class. Neither keeps the
  // remaining classes from being registered.
  ASSERT_EQ(2u, log.errors().size());
  EXPECT_EQ(0u, log.errors()[0].find("Error while opening default plugin \"absent\": "));
  const std::string taken = "The plugin \"colours\" goes without its class \"test.plugin.Colour\": ";
  EXPECT_EQ(0u, log.errors()[1].find(taken)) << log.errors()[1];
  for (const char* id : {"test.plugin.Colour", "test.plugin.Shade"})
    EXPECT_TRUE(factories->isRegistered(id)) << id;
  EXPECT_EQ("Plugin was already declared.", messageOf([&] { plugin->declare(); }));
  // Loading, declaring and the refused second declaration together give one signal.
  EXPECT_EQ(Texts{"colours"}, declared);
}

TEST_F(PluginProxyTest, tellsWhyALibraryCannotBeUsed)
{
  // Plain text fails when the library is opened. The units library further down opens but lacks
  // the plugin interface, so it fails one step later with another message.
  put("/libtext.so", "no library");
  const std::string unreadable = messageOf([] { PluginProxy::getPlugin("text")->declare(); });
  EXPECT_EQ(0u, unreadable.find("Could not load plugin: LoadLibraryEx failed: /")) << unreadable;
  const std::string foreign =
    messageOf([] { PluginProxy::getPlugin(getProgramDirectory() + "/liblirkaunits.so")->load(); });
  EXPECT_EQ(0u, foreign.find("Error loading interface function: GetProcAddress failed: /")) << foreign;

  for (const std::string& message : log.texts(LEVEL_SYSTEM_INFO))
    EXPECT_EQ(0u, message.find("Loading plugin library \"/")) << message;
  EXPECT_EQ(2u, log.texts(LEVEL_SYSTEM_INFO).size()) << "Should a library end the program, the log names it.";

  for (const char* name : {"half", "most"})
  {
    const std::string path = putPlugin(std::string("/lib") + name + ".so");
    // Cuts off half of the library, or just its last byte. Both must be noticed from the file
    // size, because reading a mapped file beyond its end can kill the process instead of raising
    // an exception.
    fs::resize_file(path, name == std::string("half") ? fs::file_size(path) / 2 : fs::file_size(path) - 1);
    EXPECT_EQ("Could not load plugin: \"" + path + "\" is shorter than its header says. Copy it again.",
              messageOf([&] { PluginProxy::getPlugin(path)->declare(); }));
  }

  putPlugin("/libpartial.so");
  put("/partial.xml", "<plugin><declarations><plugin/></declarations></plugin>");
  const PluginProxyPtr partial = PluginProxy::getPlugin("partial");
  // The description has an entry without attributes. A failed declaration must leave the plugin
  // undeclared, so the second attempt fails for the same reason and not as a repeated declaration.
  for (int attempt = 0; attempt < 2; ++attempt)
    EXPECT_THROW(partial->declare(), boost::property_tree::ptree_error);
  EXPECT_FALSE(partial->isDeclared());
}

TEST_F(PluginProxyTest, addedPluginsBecomeKnownAndFindable)
{
  // An empty file is enough, as the library is not loaded here.
  const PluginProxyPtr plugin = PluginProxy::getPlugin(put("/elsewhere/added/libadded.so"));
  Texts events;
  // Both signals write to one list, which thereby records their order: the search path comes
  // before the plugin's name. Adding the plugin a second time sends neither.
  const boost::signals2::scoped_connection connections[] = {
    settings->connectToPluginAddedSignal([&](const std::string& name) { events.push_back(name); }),
    settings->connectToPluginSearchPathAddedSignal([&](const std::string& path) { events.push_back(path); })};
  settings->addPlugin(plugin);
  settings->addPlugin(plugin);
  EXPECT_EQ((Texts{workspace + "/elsewhere", "added"}), events);
  EXPECT_TRUE(PluginProxy::canFindPlugin("added"));
}
