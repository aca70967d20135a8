/*
 * Reads path parameters from nodes, writes them back and checks which file they lead to. The
 * outcome depends on the directory of the current architecture, on the working directory and on
 * which files exist, so each test starts with an architecture in home and the process working in
 * work. Tests then move one of these and ask again through getPath, getAbsolutePath or written.
 * Both settings outlast a single parameter, and reading a relative file can itself move the
 * working directory, so the order of steps matters throughout.
 */
#include "auxiliaries/Configurable.h"
#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <boost/property_tree/ptree.hpp>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace lirka::aux;

namespace
{
/// An architecture file in a directory of its own, with the working directory elsewhere.
class PathParameterTest : public testing::Test
{
protected:
  // The members declared further down are complete before this body runs, so the directories exist
  // by now.
  PathParameterTest()
  {
    QDir::setCurrent(elsewhere.path());
    setCurrentArchitectureFileName(home + "/x.json");
  }
  ~PathParameterTest() override
  {
    setCurrentArchitectureFileName("");
    // Leaves the temporary directory before the members are destroyed, as QTemporaryDir then
    // removes it from the disk.
    QDir::setCurrent(QDir::rootPath());
  }

  static ConfigurationNode written(const Parameter& parameter)
  {
    ConfigurationNode root;
    parameter.writeToNode(root);
    return root.get_child("file");
  }

  // Takes the flag as text, so that a test can also pass one that is no truth value.
  static ConfigurationNode node(const std::string& path, const std::string& isRelative)
  {
    ConfigurationNode node;
    node.put("path", path);
    node.put("isRelative", isRelative);
    return node;
  }

  QTemporaryDir directory;
  QTemporaryDir elsewhere;
  // Resolves links in the path of the temporary directory, because the system reports the working
  // directory in resolved form and comparisons would fail otherwise. It has to stand below the
  // directories, as members are built in the order of their declaration.
  const std::string home = QDir(directory.path()).canonicalPath().toStdString();
  const std::string work = QDir(elsewhere.path()).canonicalPath().toStdString();
  const boost::intrusive_ptr<FileParameter> file{new FileParameter(nullptr, "file", FileParameter::READ, "")};
  // Has the same name as the file parameter, so that written finds either of them under "file".
  const boost::intrusive_ptr<DirectoryParameter> folder{new DirectoryParameter(nullptr, "file")};
};
}

TEST_F(PathParameterTest, readsPathsRelativeToTheArchitecture)
{
  int changes = 0;
  const auto count = [&] { ++changes; };
  QObject::connect(file.get(), &Parameter::valueChanged, count);
  file->readFromNode(node("pics/a.png", "true"));
  EXPECT_EQ(0, changes);
  EXPECT_EQ("pics/a.png", file->getPath(true));
  EXPECT_EQ(home, QDir::currentPath().toStdString()); // where users of the relative text find the file
  EXPECT_EQ("pics/a.png", written(*file).get<std::string>("path"));
  EXPECT_EQ("true", written(*file).get<std::string>("isRelative"));

  // Reading the file has moved the process to home. Going back to work makes the folder start from
  // the same place, and shows the difference: a folder leaves the working directory alone, gives
  // an absolute path and announces the change.
  QDir::setCurrent(elsewhere.path());
  QObject::connect(folder.get(), &Parameter::valueChanged, count);
  folder->readFromNode(node("pics", "true"));
  EXPECT_EQ(1, changes);
  EXPECT_EQ(home + "/pics", folder->getPath(true));
  EXPECT_EQ(work, QDir::currentPath().toStdString());
}

TEST_F(PathParameterTest, keepsRelativePathsOfAnArchitectureThatIsOpenedThroughALink)
{
  // As where the home directory is a link to another disk.
  QFile::link(home.c_str(), (work + "/link").c_str());
  // The architecture now lies in home, but is named through a link in work.
  setCurrentArchitectureFileName(work + "/link/x.json");
  for (const char* path : {"pics/a.png", "../shared/a.png"})
  {
    file->readFromNode(node(path, "true"));
    ConfigurationNode copied = written(*file);
    EXPECT_EQ(path, copied.get<std::string>("path"));
    makePathsAbsolute(copied, getCurrentArchitectureDirectory()); // as for Ctrl+Z
    // The two ways to an absolute path have to agree. With "../shared/a.png" they easily differ:
    // shortening the text of work/link/../shared gives work/shared, while the file system follows
    // the link and ends up beside home.
    EXPECT_EQ(file->getAbsolutePath(), copied.get<std::string>("path"));
  }
  file->setValue(work + "/link/chosen.png");
  EXPECT_EQ("chosen.png", written(*file).get<std::string>("path"));
  file->setValue(work + "/beside the link.png"); // From the real directory it lies elsewhere.
  // Whatever form was written, reading it under the same architecture has to lead back to the same
  // file.
  file->readFromNode(written(*file));
  EXPECT_EQ(work + "/beside the link.png", file->getAbsolutePath());
}

TEST_F(PathParameterTest, findsFilesAgainAfterOthersWereReadElsewhere)
{
  file->readFromNode(node("pics/a.png", "true"));
  setCurrentArchitectureFileName(work + "/copy.json"); // The architecture was saved there.
  const boost::intrusive_ptr<FileParameter> other(new FileParameter(nullptr, "other", FileParameter::READ));
  other->readFromNode(node("b.png", "true"));
  EXPECT_EQ(work + "/b.png", other->getAbsolutePath());
  // The path that is copied was read relative to home, while the architecture is now in work. The
  // copy must keep pointing to home instead of counting "pics/a.png" from the new place.
  other->copyValueFrom(file);
  for (const auto& parameter : {file, other})
  {
    EXPECT_EQ(home + "/pics/a.png", parameter->getAbsolutePath());
    EXPECT_EQ(home + "/pics/a.png", parameter->getPath(true));
    const QString stored = QString::fromStdString(parameter->getPath(false));
    // The form from getPath(false) may be relative, so it is resolved against the present working
    // directory, as a user of the text would do.
    EXPECT_EQ(home + "/pics/a.png", QDir::cleanPath(QDir::current().filePath(stored)).toStdString());
  }
}

TEST_F(PathParameterTest, findsFilesThatAColleagueNamedInAFolderOfHisOwn)
{
  QDir(directory.path()).mkdir("pics");
  // Umlaut, number sign, spaces and percent sign are characters that escaping or formatting would
  // alter.
  const std::string name = "/pics/Bühne #1 50%.png";
  std::ofstream(home + name) << "picture";
  const ConfigurationNode his = node("/home/colleague/models" + name, "false");
  file->readFromNode(his);
  // The stored path leads nowhere here, but its end, pics and the file name, exists below the
  // architecture's directory, and that file is taken.
  EXPECT_EQ(home + name, file->getPath(true));
  EXPECT_EQ(his, written(*file)) << "He would have to look for it in turn.";
  setCurrentArchitectureFileName(work + "/copy.json");
  // There is no pics folder in work, so the stored path of the colleague would find nothing from
  // there, and the path found in home is written instead.
  EXPECT_EQ(home + name, written(*file).get<std::string>("path")) << "Nothing leads there from the copy.";
  setCurrentArchitectureFileName(home + "/x.json");
  const ConfigurationNode hisFolder = node("/home/colleague/models/pics", "false");
  folder->readFromNode(hisFolder);
  EXPECT_EQ(home + "/pics", folder->getAbsolutePath()) << "Experiments go through the files of folders.";
  EXPECT_EQ(hisFolder, written(*folder)) << "His experiment would go through these.";
}

TEST_F(PathParameterTest, tellsThatACopiedArchitectureReadsTheOriginalFiles)
{
  // Gives both directories a table under the same relative name but with different content, so
  // reading the wrong one would matter.
  for (const std::string& folder : {home, work})
  {
    QDir(folder.c_str()).mkdir("data");
    std::ofstream(folder + "/data/a.csv") << "table of " << folder;
  }
  const LogRecorder log;
  file->readFromNode(node(home + "/data/a.csv", "false"));
  // As long as the architecture lies in home, the path leads to its own table and there is nothing
  // to warn of.
  EXPECT_EQ(0, log.warnings().size());
  setCurrentArchitectureFileName(work + "/copy.json");
  // Both rounds together may give one warning only, although the second reads the same path again
  // and an object for copying lived in between.
  for (int trial = 0; trial < 2; ++trial) // of an experiment, which gives parameters their own values back
  {
    file->readFromNode(node(home + "/data/a.csv", "false"));
    const WritingForOthers copying; // as when users copy a step between two
  }
  EXPECT_EQ(home + "/data/a.csv", file->getPath(true));
  ASSERT_EQ(1, log.warnings().size()) << "Users would change the copied table in vain.";
  EXPECT_NE(std::string::npos, log.warnings()[0].find(work + "/data/a.csv"));
}

TEST_F(PathParameterTest, waitsForNoPipe)
{
  const std::string pipe = home + "/frames";
  // Opening a pipe for reading blocks until somebody opens it for writing. If reading the
  // parameter opened the file to look at it, this test would never end.
  ASSERT_EQ(0, mkfifo(pipe.c_str(), 0600));
  file->readFromNode(node(pipe, "false"));
  EXPECT_EQ(pipe, file->getPath(true));
}

TEST_F(PathParameterTest, findsFilesAfterTheArchitectureWasMovedIntoAnInnerFolder)
{
  for (const char* folder : {"models", "data"})
    QDir(directory.path()).mkdir(folder);
  std::ofstream(home + "/data/a.csv") << "table";
  setCurrentArchitectureFileName(home + "/models/x.json");
  file->readFromNode(node("data/a.csv", "true"));
  // Counted from models, the path would be models/data/a.csv, which does not exist. The file is
  // found one level further up, and is then written as seen from the new place, with "../" in
  // front.
  EXPECT_EQ(home + "/data/a.csv", file->getAbsolutePath());
  EXPECT_EQ(node("../data/a.csv", "true"), written(*file));
}

TEST_F(PathParameterTest, canBeReadBesideAnotherArchitecture)
{
  folder->setPathMode(FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  folder->setValue("pics");
  ConfigurationNode root, nothing = node(".", "true");
  folder->writeToNode(root.add_child("steps", {}));
  root.add_child("unset", nothing);
  // Works through the whole tree, including nested steps: "pics" becomes home/pics, whereas a path
  // of "." stays as it is. This has to happen before the architecture changes, while relative
  // paths still count from home.
  makePathsAbsolute(root, getCurrentArchitectureDirectory());
  setCurrentArchitectureFileName(work + "/y.json");
  folder->readFromNode(root.get_child("steps.file"));
  EXPECT_EQ(home + "/pics", folder->getAbsolutePath());
  // The path was stored in absolute form, yet the mode has to remain the relative one.
  EXPECT_EQ(FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY, folder->getPathMode());
  EXPECT_EQ(nothing, root.get_child("unset"));
}

TEST_F(PathParameterTest, readsOldAndPartialForms)
{
  // A node with plain text and no children is taken as an absolute path.
  file->readFromNode(ConfigurationNode("/data/a.png"));
  EXPECT_EQ("/data/a.png", file->getPath(false));
  ConfigurationNode onlyMode;
  onlyMode.put("isRelative", "1");
  // With no path in the node, the path held before stays and only the mode changes.
  file->readFromNode(onlyMode);
  EXPECT_EQ(FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY, file->getPathMode());
  EXPECT_EQ("/data/a.png", file->getPath(true));
  file->readFromNode(ConfigurationNode("/data/b.png"));
  // Plain text also sets the mode back, here from relative to absolute.
  EXPECT_EQ(FileParameter::PATH_MODE_ABSOLUTE, file->getPathMode());
  EXPECT_THROW(file->readFromNode(node("a", "perhaps")), boost::property_tree::ptree_bad_data);
}

TEST_F(PathParameterTest, givesPathsInTheFormOfTheirMode)
{
  file->setValue("b.txt");
  EXPECT_EQ(work + "/b.txt", file->getPath(false));
  file->setPathMode(FileParameter::PATH_MODE_RELATIVE_TO_WORKING_DIRECTORY);
  EXPECT_EQ("b.txt", file->getPath(false));
  EXPECT_EQ("false", written(*file).get<std::string>("isRelative"));
  file->setPathMode(FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  file->setValue("b.txt", true);
  // The same text now counts from the architecture's directory, so b.txt means home/b.txt, where
  // it meant work/b.txt in absolute mode.
  EXPECT_EQ(home + "/b.txt", file->getPath(true));
  EXPECT_EQ("b.txt", file->getPath(false));
  file->setValue("/data/c.txt");
  // An absolute path is kept even in a relative mode if it lies outside home.
  EXPECT_EQ("/data/c.txt", file->getPath(true));
}

TEST_F(PathParameterTest, followsTheWorkingDirectory)
{
  file->setValue("b.txt");
  EXPECT_EQ(work + "/b.txt", file->getPath(false));
  // A relative text is resolved when somebody asks, not when it is set, so the result moves along
  // with the working directory.
  QDir::setCurrent(directory.path());
  EXPECT_EQ(home + "/b.txt", file->getPath(false));
}

TEST_F(PathParameterTest, staysInTheWorkingDirectoryWithoutAnArchitecture)
{
  setCurrentArchitectureFileName("");
  file->readFromNode(node("a.png", "true"));
  // With no architecture there is no directory to go to, so reading a relative path leaves the
  // process where it is and the path counts from there.
  EXPECT_EQ(work, QDir::currentPath().toStdString());
  EXPECT_EQ(work + "/a.png", QDir(QString::fromStdString(file->getPath(true))).absolutePath().toStdString());
}

TEST_F(PathParameterTest, keepsNoFileThroughSaving)
{
  for (const auto mode : {FileParameter::PATH_MODE_ABSOLUTE, FileParameter::PATH_MODE_RELATIVE_TO_WORKING_DIRECTORY,
                          FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY})
  {
    // A default QDir stands for ".", which means here that no file is chosen. It must come back as
    // "." in each mode, since an absolute form would turn it into a real directory.
    file->setValue(QDir());
    file->setPathMode(mode);
    file->readFromNode(written(*file));
    EXPECT_EQ(".", file->getPath(true));
  }
}

TEST_F(PathParameterTest, leavesColleaguesTheirOwnPlaceForWhatNobodyHasChosen)
{
  // These two hide the members of the fixture, because a default path can be given only at
  // construction.
  const boost::intrusive_ptr<PathParameter> file(
    new FileParameter(nullptr, "file", FileParameter::WRITE, "./snapshot.jpg"));
  const boost::intrusive_ptr<PathParameter> folder(new DirectoryParameter(nullptr, "file", ""));
  for (const auto& [output, place] : {std::make_pair(file, home + "/snapshot.jpg"), std::make_pair(folder, home)})
  {
    QDir::setCurrent(elsewhere.path());
    // Written while the process works in work and read while it works in home. Had the default
    // been stored as an absolute path, it would lead back to work.
    const ConfigurationNode stored = written(*output);
    QDir::setCurrent(directory.path()); // where a colleague starts
    output->readFromNode(stored);
    EXPECT_EQ(place, output->getAbsolutePath());
    EXPECT_EQ(stored, written(*output));
  }
}

TEST_F(PathParameterTest, copiesFilesWithTheirPathModes)
{
  const boost::intrusive_ptr<FileParameter> copy(new FileParameter);
  file->setValue("/data/a.png");
  file->setPathMode(FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  ASSERT_TRUE(copy->canCopyFrom(file));
  copy->copyValueFrom(file);
  EXPECT_EQ("/data/a.png", copy->getPath(true));
  EXPECT_EQ(file->getPathMode(), copy->getPathMode());
  EXPECT_FALSE(copy->canCopyFrom(folder));
  // A folder refuses even itself as a source, so the kind of parameter alone does not make copying
  // possible.
  EXPECT_FALSE(folder->canCopyFrom(folder));
}

TEST_F(PathParameterTest, letsUsersNameANewFileForAStepThatAGroupLeads)
{
  for (const bool isLeading : {true, false})
  {
    const boost::intrusive_ptr<FileParameter> ofGroup(new FileParameter);
    const boost::intrusive_ptr<FileParameter> output(new FileParameter(nullptr, "output", FileParameter::WRITE));
    // Copying passes the mode on in both directions: if output is the receiver, ofGroup as the
    // source is changed to WRITE as well.
    isLeading ? output->copyValueFrom(ofGroup) : ofGroup->copyValueFrom(output);
    EXPECT_EQ(FileParameter::WRITE, output->getMode()) << isLeading;
    EXPECT_EQ(FileParameter::WRITE, ofGroup->getMode()) << isLeading;
    const boost::intrusive_ptr<FileParameter> ofOuterGroup(new FileParameter);
    // The chain goes on outwards. The outer group is only the source here and still has to take
    // over WRITE from the group that copies from it.
    ofGroup->copyValueFrom(ofOuterGroup);
    EXPECT_EQ(FileParameter::WRITE, ofOuterGroup->getMode()) << isLeading;
  }
}
