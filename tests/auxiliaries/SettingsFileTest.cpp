#include "auxiliaries/SettingsFile.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "tests/LogRecorder.h"

#include <boost/filesystem.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class Preferences : public Configurable
{
public:
  boost::intrusive_ptr<UIntParameter> size{new UIntParameter(this, "size", 1)};
  boost::intrusive_ptr<VectorParameter<bool>> flags{new VectorParameter<bool>(this, "flags", {})};
};

class SettingsFileTest : public ::testing::Test
{
protected:
  SettingsFileTest() { boost::filesystem::remove_all(SettingsFile::directory()); }

  void put(const std::string& text) const
  {
    boost::filesystem::create_directories(SettingsFile::directory());
    std::ofstream(file.path()) << text;
  }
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

TEST_F(SettingsFileTest, keepsEveryFileThatCannotBeReadAsideAndReportsIt)
{
  // The last one is JSON, but no flag reads "perhaps".
  const std::vector<std::string> unreadable = {"{ \"size\": \"7\" ", "", R"({ "size": "7", "flags": ["perhaps"] })"};
  const std::vector<std::string> keptAs = {".broken", ".broken_2", ".broken_3"};
  for (size_t i = 0; i < unreadable.size(); ++i)
  {
    put(unreadable[i]);
    EXPECT_ANY_THROW(file.read(*preferences));
    file.writeAtExit(*preferences);
    EXPECT_EQ(unreadable[i], content(keptAs[i]));
    EXPECT_EQ(i + 1, log.errors().size());
    EXPECT_NO_THROW(file.read(*preferences));
  }
}

TEST_F(SettingsFileTest, leavesWhatAnotherProgramWroteWhenNothingChangedHere)
{
  const std::string others = R"({ "size": "8" })";
  EXPECT_ANY_THROW(file.read(*preferences)); // There is none yet.
  file.noteStart(*preferences);
  for (int i = 0; i < 2; ++i)
  {
    put(others);
    file.writeAtExit(*preferences);
    EXPECT_EQ(others, content());
    put(R"({ "size": "7" })");
    file.read(*preferences);
  }

  preferences->size->setValue(9);
  file.writeAtExit(*preferences);
  file.read(*preferences);
  EXPECT_EQ(9u, preferences->size->getValue());
}

TEST_F(SettingsFileTest, reportsAFolderThatCannotBeMade)
{
  std::ofstream(SettingsFile::directory()) << "a file in the folder's place";
  file.writeAtExit(*preferences);
  EXPECT_EQ(
    std::vector<std::string>{"Error saving settings, please check file permissions in " + SettingsFile::directory()},
    log.errors());
}
