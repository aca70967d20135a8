/*
 * Checks the settings of the library and of its user interface, which are singletons that outlive
 * each test, while their folder is emptied before each one. Tests therefore put a file in place,
 * call load and look at the result, or restore values that later tests could stumble over. The
 * first test lets a child process create and write the settings, the others work on the instance
 * of this process. One test reads while another thread writes.
 */
#include "auxiliaries/Settings.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/gui/Settings.h"
#include "auxiliaries/systemFunctions.h"
#include "tests/LogRecorder.h"

#include <boost/filesystem.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;
using Texts = std::vector<std::string>;

namespace
{
class SettingsTest : public ::testing::Test
{
protected:
  // Leaves an existing but empty folder, so that files can be put there directly. The values in
  // memory stay as the previous test left them.
  SettingsTest()
  {
    boost::filesystem::remove_all(SettingsFile::directory());
    boost::filesystem::create_directories(SettingsFile::directory());
  }

  void put(const std::string& name, const std::string& text) const
  {
    std::ofstream(SettingsFile::directory() + "/" + name) << text;
  }
  // The first call in a process creates the settings, so it must not happen before the files it
  // should find are in place.
  static boost::shared_ptr<Settings> settings() { return Singleton<Settings>::getInstance(); }

  LogRecorder log;
};
}

// First, since it needs a process without settings: the child makes them and ends, which writes them.
TEST_F(SettingsTest, areMadeWithThePluginsBesideTheProgramAndWrittenAtTheEndWhereTheyChanged)
{
  const std::string folder = getProgramDirectory() + "/../Lirka_Plugins/";
  // Made in reverse order, as the search has to return the folders sorted by name.
  boost::filesystem::create_directories(folder + "settings test b");
  boost::filesystem::create_directories(folder + "settings test a");
  put("auxiliariesSettings", R"({ "FFTW planning strategy": "Patient", "plugins": { "search paths": ["/own"] } })");
  // Runs in the child only. It reports through the error stream, because that is what the death
  // test matches against its pattern.
  const auto useSettings = [this] {
    for (const std::string& path : settings()->getPluginSearchPaths())
      std::cerr << path << "|";
    std::cerr << settings()->getKnownPlugins().count("settings test a");
    // Meanwhile another program saves.
    put("auxiliariesSettings", R"({ "number of FFTW threads": "3", "plugins": { "search paths": ["/other"] } })");
    // The only change made here. At exit it has to be merged into the file that was replaced just
    // before.
    settings()->setSerializationFormat(SerializationFormat::Compact);
    // A normal exit destroys static objects, and with them the settings are written. Leaving by
    // _exit would skip this.
    std::exit(0);
  };
  EXPECT_EXIT(useSettings(), ::testing::ExitedWithCode(0),
              "/own.*Lirka_Plugins/settings test a.*Lirka_Plugins/settings test b.*1");
  boost::filesystem::remove(folder + "settings test b");
  boost::filesystem::remove(folder + "settings test a");

  // The parent has its own memory and sees the child's work only through the file: 3 threads and
  // "/other" come from the other program, Compact from the child. The folders found beside the
  // program were no change by the user and are not stored.
  settings()->load();
  EXPECT_EQ(3u, settings()->getFFTWNumberOfThreads());
  EXPECT_EQ(SerializationFormat::Compact, settings()->getSerializationFormat());
  EXPECT_EQ(Texts{"/other"}, settings()->getPluginSearchPaths());
}

TEST_F(SettingsTest, comeBackFromTheirFileWithDefaultsForMissingEntries)
{
  settings()->setSerializationFormat(SerializationFormat::Compact);
  settings()->addPluginToLoad("x");
  settings()->save();
  // Memory is moved away from the saved state, so that only a working load can bring it back.
  settings()->setSerializationFormat(SerializationFormat::CSV);
  settings()->removePluginToLoad("x");
  settings()->load();
  EXPECT_EQ(SerializationFormat::Compact, settings()->getSerializationFormat());
  EXPECT_TRUE(settings()->isPluginLoadedOnStartup("x"));

  put("auxiliariesSettings", R"({ "number of FFTW threads": "3" })");
  settings()->load();
  // A missing entry resets the format to its default, but the missing plugin list leaves the
  // plugins in memory as they were.
  EXPECT_EQ(SerializationFormat::CSV, settings()->getSerializationFormat());
  EXPECT_EQ(3u, settings()->getFFTWNumberOfThreads());
  EXPECT_TRUE(settings()->isPluginLoadedOnStartup("x"));

  // "Mesure" names no strategy, so the default Estimate is taken rather than the similar Measure.
  put("auxiliariesSettings", R"({ "FFTW planning strategy": "Mesure", "recorder data format": "csv" })");
  settings()->load();
  EXPECT_EQ("Estimate", settings()->getFFTWPlanningStrategyString());
  EXPECT_EQ(SerializationFormat::CSV, settings()->getSerializationFormat());
}

TEST_F(SettingsTest, areReadUnderTheOldNameAndKeptWhenNoFileCanBeRead)
{
  // The folder holds no file under the current name, so the old spelling is tried, with a warning.
  put("auxilariesSettings", R"({ "number of FFTW threads": "5" })");
  settings()->load();
  EXPECT_EQ(5u, settings()->getFFTWNumberOfThreads());
  EXPECT_EQ(1u, log.warnings().size());

  put("auxilariesSettings", "{");
  EXPECT_THROW(settings()->load(), ParseException);
  // The failed load must leave the earlier values untouched instead of resetting them.
  EXPECT_EQ(5u, settings()->getFFTWNumberOfThreads());
}

TEST_F(SettingsTest, tellOfASinglePluginWhereTheirFileNeedsAList)
{
  put("auxiliariesSettings", R"({ "plugins": { "load": "/home/me/libmySteps.so" } })");
  settings()->load();
  ASSERT_EQ(1u, log.warnings().size());
  EXPECT_NE(std::string::npos, log.warnings()[0].find("\"/home/me/libmySteps.so\" stands where a list is expected."));
}

TEST_F(SettingsTest, canBeReadByStepsWhileSomebodyEditsThem)
{
  const auto strategy = settings()->getParameterAs<EnumParameter>("FFTW planning strategy");
  const auto folder = settings()->getRecorderWorkspaceParameter();
  // Set before the thread starts, since its check of the folder must hold from the first round.
  folder->setValue(QDir("/some/folder/0"), true);
  std::atomic<bool> isDone{false};
  std::thread step([&] {
    while (!isDone)
    {
      // Reading during a change must give one of the two complete names, not a mixture.
      const std::string name = settings()->getFFTWPlanningStrategyString();
      EXPECT_TRUE(name == "Estimate" || name == "Patient") << name;
      // "/some/folder/" has 13 characters; only the number behind it varies.
      EXPECT_EQ("/some/folder/", settings()->getRecorderOutputDirectory().substr(0, 13));
    }
  });
  for (int i = 0; i < 20000; ++i)
  {
    strategy->setValue(std::string(i % 2 ? "Estimate" : "Patient"), true);
    folder->setValue(QDir("/some/folder/" + QString::number(i)), true);
  }
  // The flag ends the loop of the thread, which has to be joined before the variables it refers to
  // go out of scope.
  isDone = true;
  step.join();
}

TEST_F(SettingsTest, keepRecordingsBesideTheArchitectureThatIsOpenWhenAskedTo)
{
  const auto folder = settings()->getRecorderWorkspaceParameter();
  // Kept in order to restore it at the end, as the settings live on after this test.
  const std::string former = folder->getPath(true);
  // As after a start, when no architecture is open yet.
  put("auxiliariesSettings", R"({ "recorder output directory": { "path": "../records", "isRelative": "true" } })");
  settings()->load();
  for (const char* model : {"/models/arm/", "/models/car/of mine/"})
  {
    settings()->setCurrentArchitectureFileName(std::string(model) + "x.json");
    // For "/models/arm/" the result is "/models/records", for "/models/car/of mine/" it is
    // "/models/car/records": the relative path is resolved anew for each architecture.
    EXPECT_EQ(QDir::cleanPath(QString(model) + "../records").toStdString(), settings()->getRecorderOutputDirectory());
    EXPECT_EQ("../records", folder->getPath(false)) << "or the next start would look elsewhere";
  }
  settings()->setCurrentArchitectureFileName("");
  // The mode comes first, so that the former absolute path is not taken as relative to something.
  folder->setPathMode(DirectoryParameter::PATH_MODE_ABSOLUTE);
  folder->setValue(former);
}

TEST_F(SettingsTest, announceChangesOfThePluginLists)
{
  while (!settings()->getPluginSearchPaths().empty())
    settings()->removePluginSearchPath(uint64_t(0));
  Texts events;
  const auto note = [&](const std::string& what) {
    // The prefix is captured by value, because the string passed to the outer function is gone
    // when a signal arrives.
    return [&events, what](const std::string& which) { events.push_back(what + which); };
  };
  // Scoped connections end with the test. Otherwise the lasting settings would go on calling
  // functions that refer to a dead list.
  const boost::signals2::scoped_connection connections[] = {
    settings()->connectToPluginSearchPathAddedSignal(note("+")),
    settings()->connectToPluginSearchPathRemovedSignal(note("-")),
    settings()->connectToPluginSearchPathsChangedSignal([&] { events.push_back("changed"); }),
    settings()->connectToSearchPathsSwappedSignal([&](unsigned int, unsigned int) { events.push_back("swapped"); })};

  for (const char* path : {"x", "y", "x"})
    settings()->addPluginSearchPath(path);
  EXPECT_EQ((Texts{"+x", "changed", "+y", "changed", "+x", "changed"}), events);
  events.clear();
  settings()->swapPluginSearchPaths(0, 1);
  EXPECT_EQ((Texts{"y", "x", "x"}), settings()->getPluginSearchPaths());
  // Removal by path takes out both entries "x" but announces this once, so "-x" and "changed"
  // appear a single time.
  settings()->removePluginSearchPath(settings()->getPluginSearchPaths()[1]);
  EXPECT_EQ(Texts{"y"}, settings()->getPluginSearchPaths());
  EXPECT_EQ((Texts{"swapped", "changed", "-x", "changed"}), events);
  events.clear();
  // One entry is left, so index 1 is just out of range. Refused calls must not send signals
  // either.
  EXPECT_THROW(settings()->removePluginSearchPath(uint64_t(1)), FailedAssertionException);
  EXPECT_THROW(settings()->swapPluginSearchPaths(0, 1), FailedAssertionException);
  EXPECT_THROW(settings()->removePlugin("unknown"), UnknownPluginException);
  EXPECT_TRUE(events.empty());
}

TEST_F(SettingsTest, ofTheUserInterfaceAreWrittenUnlessDisabled)
{
  const auto widgets = Singleton<gui::Settings>::getInstance();
  EXPECT_EQ(200u, widgets->getMaximumNumberOfLogEntries());
  EXPECT_TRUE(log.warnings().empty());
  widgets->setDefault2dMatDataPlot("Kept");
  widgets->save();
  // From here on a save has no effect, so loading brings back "Kept".
  widgets->disableWriting(true);
  widgets->setDefault2dMatDataPlot("Lost");
  widgets->save();
  widgets->load();
  EXPECT_EQ("Kept", widgets->getDefault2dMatDataPlot());

  put("auxiliaries_gui", "{");
  // Unlike the settings of the library, these do not throw for a broken file but warn and keep
  // their values.
  widgets->load();
  EXPECT_EQ("Kept", widgets->getDefault2dMatDataPlot());
  EXPECT_EQ(1u, log.warnings().size());
}
