/*
 * Checks how settings are merged into a JSON file that other programs may change at the same time.
 * A test reads the file or notes the current state, which becomes the baseline, then changes
 * parameters and writes. Only differences from the baseline may reach the file, while everything
 * else in it survives. Shortage of file descriptors, disk space or a folder is simulated to see
 * that the old file stays intact and the error is logged.
 */
#include "auxiliaries/SettingsFile.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "tests/FullDisk.h"
#include "tests/LogRecorder.h"

#include <boost/filesystem.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
class Preferences : public Configurable
{
public:
  boost::intrusive_ptr<UIntParameter> size{new UIntParameter(this, "size", 1)};
  boost::intrusive_ptr<VectorParameter<bool>> flags{new VectorParameter<bool>(this, "flags", {})};
};

/// While it exists this process can open no more files.
class NoFreeFileDescriptor
{
public:
  NoFreeFileDescriptor()
  {
    getrlimit(RLIMIT_NOFILE, &mUsual);
    // Only the soft limit drops to 0. The hard limit stays, since a process without privileges
    // could not raise it again in the destructor.
    const rlimit none{0, mUsual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
  }
  ~NoFreeFileDescriptor() { setrlimit(RLIMIT_NOFILE, &mUsual); }
  NoFreeFileDescriptor(const NoFreeFileDescriptor&) = delete;

private:
  rlimit mUsual;
};

class SettingsFileTest : public ::testing::Test
{
protected:
  // Removes the whole settings folder, so each test starts without files, including those put
  // aside by an earlier one.
  SettingsFileTest() { boost::filesystem::remove_all(SettingsFile::directory()); }

  void put(const std::string& text) const
  {
    boost::filesystem::create_directories(SettingsFile::directory());
    std::ofstream(file.path()) << text;
  }
  // The ending selects a file put aside, such as ".broken". A missing file reads as empty text.
  std::string content(const std::string& ending = "") const
  {
    std::ifstream stream(file.path() + ending);
    return {std::istreambuf_iterator<char>(stream), {}};
  }

  SettingsFile file{"preferences"};
  boost::shared_ptr<Preferences> preferences{new Preferences};
  LogRecorder log;
};
}

TEST_F(SettingsFileTest, replacesAFileThatIsNoJsonOnlyForAChangeAndKeepsItAside)
{
  const std::vector<std::string> unreadable = {"{ \"size\": \"7\" ", ""};
  // Both rounds use the same folder, so the second file finds ".broken" taken and gets a number.
  const std::vector<std::string> keptAs = {".broken", ".broken_2"};
  for (unsigned int i = 0; i < unreadable.size(); ++i)
  {
    put(unreadable[i]);
    EXPECT_ANY_THROW(file.read(*preferences));
    // Makes the present values the baseline although reading failed. The write at exit then finds
    // no change and leaves the file alone.
    file.noteState(*preferences);
    file.writeAtExit(*preferences);
    EXPECT_EQ(unreadable[i], content()) << "the user may still mend it";

    // The values 2 and 3 differ from round to round. With a constant, the second round would hold
    // no change and write nothing.
    preferences->size->setValue(i + 2);
    file.writeAtExit(*preferences);
    EXPECT_EQ(unreadable[i], content(keptAs[i]));
    EXPECT_EQ(i + 1, log.errors().size());
    EXPECT_NO_THROW(file.read(*preferences));
    EXPECT_EQ(i + 2, preferences->size->getValue());
  }
}

TEST_F(SettingsFileTest, writesOnlyWhatChangedHereIntoWhatOthersWroteMeanwhile)
{
  // The starts are an empty file, a truncated one, one whose list holds no valid bool, and a good
  // one. Whatever reading made of them must not leak into the file later.
  for (const char* atStart : {"", "{ \"size\": ", R"({ "size": "7", "flags": ["perhaps"] })", R"({ "size": "7" })"})
  {
    put(atStart);
    preferences.reset(new Preferences);
    try
    {
      file.read(*preferences);
    }
    catch (const std::exception&)
    {}
    file.noteState(*preferences);

    const std::string others = R"({ "size": "8", "flags": ["true"], "of a newer version": "x" })";
    put(others);
    file.writeAtExit(*preferences);
    EXPECT_EQ(others, content()) << atStart;

    // Only the size differs from the baseline, so 9 replaces the 8 of the others, while their
    // flags and the unknown entry have to stay.
    preferences->size->setValue(9);
    file.write(*preferences);
    file.read(*preferences);
    EXPECT_EQ(9u, preferences->size->getValue()) << atStart;
    EXPECT_EQ(std::vector<bool>{true}, preferences->flags->getValue()) << atStart;
    EXPECT_NE(std::string::npos, content().find("of a newer version")) << atStart;
  }
}

TEST_F(SettingsFileTest, keepsWhatOthersAddedToTheSameListOrRemovedFromIt)
{
  struct RecentFiles : Configurable
  {
    boost::intrusive_ptr<VectorParameter<std::string>> list{new VectorParameter<std::string>(this, "list", {})};
  };
  using Files = std::vector<std::string>;
  struct Case
  {
    Files before, here, others, expected;
  };
  // In the second case "a" moved to the end here while others added "c": "a" leaves its old place
  // in a, b, c and goes behind it, which gives b, c, a. In the fourth case both sides added "c",
  // which must not appear twice, and "a" stays removed.
  for (const Case& files : std::vector<Case>{{{}, {"a"}, {"b"}, {"b", "a"}},
                                             {{"a", "b"}, {"b", "a"}, {"a", "b", "c"}, {"b", "c", "a"}},
                                             {{"a", "b"}, {"b"}, {"a", "b", "c"}, {"b", "c"}},
                                             {{"a", "b"}, {"a", "b", "c"}, {"b", "c"}, {"b", "c"}},
                                             {{"a", "b"}, {"c", "a", "b"}, {"a", "b"}, {"c", "a", "b"}}})
  {
    RecentFiles settings;
    // Writes through a SettingsFile of its own, as another program would, so the baseline of the
    // shared one does not move.
    const auto store = [&](const Files& list) {
      settings.list->setValue(list);
      SettingsFile("preferences").write(settings);
    };
    boost::filesystem::remove(file.path());
    store(files.before);
    file.read(settings);
    // Without the old file there is nothing to merge with, so the list of the others is stored
    // exactly as given.
    boost::filesystem::remove(file.path());
    store(files.others);
    // The store call left the list of the others in the settings, so the own list has to be set
    // after it.
    settings.list->setValue(files.here);
    file.write(settings);
    file.read(settings);
    EXPECT_EQ(files.expected, settings.list->getValue());
  }
}

TEST_F(SettingsFileTest, keepsTheChangesOfManyProgramsThatSaveAtOnce)
{
  struct ManyEntries : Configurable
  {
    ManyEntries()
    {
      for (int i = 0; i < 4; ++i)
        entries.emplace_back(new UIntParameter(this, "entry " + std::to_string(i), 0));
    }
    std::vector<boost::intrusive_ptr<UIntParameter>> entries;
  };
  file.write(ManyEntries());
  std::vector<std::thread> programs;
  for (size_t i = 0; i < 4; ++i)
    programs.emplace_back([i] {
      // Each thread stands for a program with its own file object and baseline and changes one
      // entry only. Its copies of the other entries grow stale, and a write that did not merge
      // under a lock would put these back.
      SettingsFile own("preferences");
      ManyEntries settings;
      own.read(settings);
      for (unsigned int value = 1; value <= 5; ++value)
      {
        settings.entries[i]->setValue(value);
        own.write(settings);
      }
    });
  for (std::thread& program : programs)
    program.join();
  ManyEntries settings;
  file.read(settings);
  for (const auto& entry : settings.entries)
    EXPECT_EQ(5u, entry->getValue()) << entry->getName();
}

TEST_F(SettingsFileTest, staysWholeWhenItCannotBeReadOrWrittenNow)
{
  put(R"({ "size": "7" })");
  file.read(*preferences);
  preferences->size->setValue(9);
  const std::string before = content();
  {
    // Failing to open the file must not be taken for a missing or broken one, which would replace
    // it. The block ends before the content is read, as that needs a descriptor too.
    const NoFreeFileDescriptor none;
    file.writeAtExit(*preferences);
  }
  {
    const FullDisk disk(0);
    file.writeAtExit(*preferences);
  }
  EXPECT_EQ(before, content());
  EXPECT_EQ(2u, log.errors().size());
  EXPECT_FALSE(boost::filesystem::exists(file.path() + ".broken"));
  // The failed attempts must not have moved the baseline: the change to 9 is still pending and is
  // written now.
  file.writeAtExit(*preferences);
  EXPECT_NE(before, content());
}

TEST_F(SettingsFileTest, reportsAFolderThatCannotBeMade)
{
  std::ofstream(SettingsFile::directory()) << "a file in the folder's place";
  file.writeAtExit(*preferences);
  EXPECT_EQ(
    std::vector<std::string>{"Error saving settings, please check file permissions in " + SettingsFile::directory()},
    log.errors());
}
