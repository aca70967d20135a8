/*
 * Samples registered data by real time or by simulation cycles and writes it to a file for each
 * entry. The test data counts its clones, and a clone is a sample, so a test can wait for samples
 * and then compare their number with the lines of a file, where a header adds one. Sampling and
 * writing run apart, so the recorder has to be stopped before lines are counted. Recorder,
 * settings and clock are shared by the whole process, and the fixture resets what it uses.
 */
#include "auxiliaries/Recorder.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/UnitData.h"
#include "tests/LogRecorder.h"

#include <QDir>
#include <boost/filesystem.hpp>
#include <fstream>
#include <future>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka;
using namespace lirka::aux;

namespace
{
// Two milliseconds keep the waits brief.
const unit::Time SHORT = 0.002 * unit::DEFAULT_TIME_UNIT;
// An hour, so that no second sample falls due by time during a test.
const unit::Time LONG = 3600.0 * unit::DEFAULT_TIME_UNIT;

/// Tells how often it was sampled.
struct CountingData : MatData
{
  // One row of two floats gives the header "Mat,CV_32F,1,2" and the values "0.5,2", which the
  // tests look for. Its data takes eight bytes.
  CountingData() : MatData(cv::Mat_<float>({1, 2}, {0.5, 2})) {}
  DataPtr clone() const override
  {
    ++count;
    return MatData::clone();
  }
  // Waits for a total since construction, not for further samples; callers that need more pass the
  // current count plus a number. It does not return if sampling has ended.
  void waitFor(int samples) const
  {
    while (count < samples)
      std::this_thread::yield();
  }
  // Atomic because the recorder's thread counts while the test reads, and mutable because cloning
  // is const.
  mutable std::atomic<int> count{0};
};

/// Its samples are written only when they may be.
struct BlockingData : CountingData
{
  // Holds up the writer rather than the sampler, since the wait sits in the serialization and not
  // in the cloning. It keeps a reference, so the owner must outlive its samples.
  struct Sample : MatData
  {
    explicit Sample(const BlockingData& owner) : MatData(owner.getData()), owner(owner) {}
    void serializeData(std::ostream& stream, unsigned int mode) const override
    {
      // Set before the wait, so a test that sees it knows that the writer is held inside this
      // call.
      owner.isWriting = true;
      while (!owner.mayWrite)
        std::this_thread::yield();
      MatData::serializeData(stream, mode);
    }
    const BlockingData& owner;
  };
  DataPtr clone() const override
  {
    // Counts by itself because the inherited version, which would count too, is not called.
    ++count;
    return boost::make_shared<Sample>(*this);
  }
  mutable std::atomic<bool> isWriting{false};
  // Once set it stays set, and later samples pass without delay.
  std::atomic<bool> mayWrite{false};
};

// A file that cannot be opened gives an empty list, so a missing file appears as a wrong count.
std::vector<std::string> lines(const std::string& path)
{
  std::ifstream stream(path);
  std::vector<std::string> result;
  for (std::string line; std::getline(stream, line);)
    result.push_back(line);
  return result;
}

class RecorderTest : public ::testing::Test
{
protected:
  RecorderTest() { globalClock()->setLoopMode(LoopMode::RealDT); }
  ~RecorderTest() override
  {
    // Stopping has to come first, as clearing is refused while a recording runs.
    recorder->stop();
    recorder->clear();
    globalClock()->setLoopMode(LoopMode::FakeDT);
    QDir(workspace.c_str()).removeRecursively();
  }

  static std::vector<std::string> filesIn(const std::string& directory)
  {
    std::vector<std::string> names;
    // Hidden files are included because a name such as ".._x.data" starts with a dot. Sorting by
    // name lets tests compare whole lists.
    for (const QString& name : QDir(directory.c_str()).entryList(QDir::Files | QDir::Hidden, QDir::Name))
      names.push_back(name.toStdString());
    return names;
  }

  const boost::shared_ptr<Recorder> recorder = Singleton<Recorder>::getInstance();
  // Read once at construction, so it still names the old folder if a test changes the setting.
  const std::string workspace = Singleton<Settings>::getInstance()->getRecorderOutputDirectory();
  const boost::shared_ptr<CountingData> data = boost::make_shared<CountingData>();
  LogRecorder log;

  /// Warnings such as that a thread runs already, without those of a busy machine.
  size_t countWarnings() const
  {
    // Filters out complaints about speed, which depend on the load of the machine, so that other
    // warnings can be counted exactly.
    const std::vector<std::string> warnings = log.warnings();
    return std::count_if(warnings.begin(), warnings.end(),
                         [](const std::string& text) { return text.find("not fast enough") == std::string::npos; });
  }
};
}

TEST_F(RecorderTest, writesEverySampleEvenThoseOfDataThatJoinsLate)
{
  // Only the base name "demo" becomes part of the output folder.
  recorder->setRecordedProjectName("C:/archs/demo.json");
  // Both marks are replaced by the same stamp, which is 20 characters long.
  recorder->setSubfolder("a#T#/b#T#");
  recorder->start();
  EXPECT_EQ(1.0, recorder->getStepSize().value());
  const auto late = boost::make_shared<CountingData>();
  // Both entries join after the start, so they must be picked up by a recording that is already
  // running.
  recorder->registerData(data, SHORT, "first");
  recorder->registerData(late, SHORT, "late");
  data->waitFor(20);
  late->waitFor(5);
  recorder->stop();

  const std::string directory = recorder->getOutputDirectory();
  const std::string stamp = directory.substr(directory.size() - 20);
  EXPECT_EQ(workspace + "/demo/a" + stamp + "/b" + stamp, directory);
  const std::vector<std::string> rows = lines(directory + "/first.csv");
  // One line for each sample and one for the header.
  EXPECT_EQ(data->count + 1u, rows.size());
  EXPECT_EQ(late->count + 1u, lines(directory + "/late.csv").size());
  EXPECT_EQ("Mat,CV_32F,1,2", rows.front());
  // The stamp comes from the global clock, which nothing advances here, so even the last row reads
  // zero.
  EXPECT_EQ("0 s,0.5,2", rows.back());
  // The name stays in the shared recorder, and other tests expect "Unnamed" in their paths.
  recorder->setRecordedProjectName("Unnamed");
}

TEST_F(RecorderTest, continuesFilesOfTheSameFolderAndThenReturnsToItsOwnPattern)
{
  recorder->registerData(data, SHORT, "x");
  for (int run = 1; run < 3; ++run)
  {
    recorder->setSubfolder("same");
    recorder->start();
    // The count goes on across runs, so the second run waits for a total of 20.
    data->waitFor(10 * run);
    recorder->stop();
  }
  // Each of the two runs appends a header of its own to the file.
  EXPECT_EQ(data->count + 2u, lines(workspace + "/Unnamed/same/x.csv").size());
  // A subfolder holds for one start. Without a new one, the recorder goes back to its stamped
  // default name.
  recorder->start();
  EXPECT_EQ(0u, recorder->getOutputDirectory().find(workspace + "/Unnamed/recording_2"));
}

TEST_F(RecorderTest, leavesTheFolderOfAnotherProgramThatStartedInTheSameSecond)
{
  recorder->registerData(data, SHORT, "x");
  std::string others;
  // A short run yields the current stamp, and a folder of that name is made before the next start.
  // If the second has passed in between, the recorder picks another stamp and the round is
  // repeated.
  do // until both fall into one second
  {
    recorder->stop();
    recorder->setSubfolder("before");
    recorder->start();
    recorder->stop();
    others = workspace + "/Unnamed/recording_" + recorder->getTimeStamp();
    boost::filesystem::create_directories(others);
    recorder->start();
  } while (recorder->getOutputDirectory().find(others) != 0);
  // The existing folder is left alone and the new one gets a number.
  EXPECT_EQ(others + "_2", recorder->getOutputDirectory());
}

TEST_F(RecorderTest, goesOnWhenStartedAgainBeforeItHasStopped)
{
  const auto slow = boost::make_shared<BlockingData>();
  recorder->registerData(slow, SHORT, "x");
  recorder->start();
  // Makes sure that the writer is held before the stop is requested.
  while (!slow->isWriting)
    std::this_thread::yield();
  // Returns although the writer is still held; a stop that waited for it would hang, since writing
  // is allowed only further down.
  recorder->stop(1);
  recorder->start();
  slow->mayWrite = true;
  slow->waitFor(slow->count + 10);
  recorder->stop();
  // A single header shows that the file was continued, and the count shows that no sample got lost
  // between stop and start.
  EXPECT_EQ(slow->count + 1u, lines(recorder->getOutputDirectory() + "/x.csv").size());
}

TEST_F(RecorderTest, leavesSamplesOutBeforeThoseThatWaitForTheDiskTakeAllMemory)
{
  const auto slow = boost::make_shared<BlockingData>();
  // Bytes: three samples of two floats with four bytes each.
  constexpr size_t THREE_SAMPLES = 24;
  // Returns the former limit, which applies beyond this test and is put back below.
  const size_t usual = DataSpectator::limitWaitingMemory(THREE_SAMPLES);
  recorder->registerData(slow, SHORT, "x");
  recorder->start();
  slow->waitFor(20);
  // Many samples are left out while the writer is held, but that is reported once.
  EXPECT_EQ(1u, log.errors().size());
  slow->mayWrite = true;
  const int countWhileSlow = slow->count;
  slow->waitFor(countWhileSlow + 20);
  recorder->stop();
  DataSpectator::limitWaitingMemory(usual);
  const size_t samples = lines(recorder->getOutputDirectory() + "/x.csv").size() - 1;
  EXPECT_GT(samples, 3u) << "or it has not gone on";
  // Beyond the samples taken after writing was allowed, at most four can appear: three that waited
  // in memory and one in the writer's hands. If 20 were taken before and 40 in the end, the file
  // may hold up to 24.
  EXPECT_LE(samples, slow->count - countWhileSlow + 4u);
}

TEST_F(RecorderTest, losesNothingWhenRecordingsAreStoppedAndStartedAtTheSameTime)
{
  recorder->registerData(data, SHORT, "x");
  recorder->start();
  for (int i = 0; i < 100; ++i)
  {
    // Stop and start race, and either may come last.
    std::thread stopper([&] { recorder->stopAllRecordings(); });
    recorder->startAllRecordings();
    stopper.join();
    // Makes sure that recording runs whoever won the race; otherwise the wait below would not end.
    recorder->startAllRecordings();
    data->waitFor(data->count + 1);
  }
  recorder->stop();
  const std::vector<std::string> written = lines(recorder->getOutputDirectory() + "/x.csv");
  // Rows are counted instead of lines, because the number of headers depends on how the races
  // went.
  EXPECT_EQ(data->count, std::count(written.begin(), written.end(), "0 s,0.5,2"));
}

TEST_F(RecorderTest, goesOnInTheSameFileWithDataThatTakesTheFormersPlace)
{
  const auto next = boost::make_shared<CountingData>();
  const auto nothing = boost::make_shared<Data>(); // as a connector shows without a connection
  recorder->registerData(data, SHORT, "x");
  recorder->start();
  data->waitFor(5);
  recorder->exchangeData("x", next, nothing); // "x" does not stand for this one.
  // Data without content leaves the name registered but reports an error, the only one so far, as
  // the call before changed nothing.
  recorder->exchangeData("x", data, nothing);
  EXPECT_EQ(1u, log.errors().size());
  recorder->exchangeData("x", nothing, next);
  next->waitFor(5);
  EXPECT_EQ(SHORT, recorder->getRecordIntervalTime(next));
  recorder->stop();
  // Both data objects wrote a header of their own into the one file.
  EXPECT_EQ(data->count + next->count + 2u, lines(recorder->getOutputDirectory() + "/x.csv").size());
}

TEST_F(RecorderTest, goesOnInTheSameFileWithDataThatGetsAnotherName)
{
  const auto other = boost::make_shared<CountingData>(), third = boost::make_shared<CountingData>();
  recorder->registerData(data, SHORT, "m");
  recorder->registerData(other, SHORT, "other");
  recorder->start();
  // Each new name is a removal followed by a registration during the run, and the data must keep
  // writing to "m.csv". With the first name this makes three headers.
  for (const char* name : {"me", "mem"}) // as while a user is typing
  {
    data->waitFor(data->count + 5);
    recorder->unregisterData(data);
    recorder->registerData(data, SHORT, name);
  }
  recorder->unregisterData(other);
  // The name "m" is free but its file is still in use, so this data stays with "other.csv". The
  // third one then finds that file taken and gets "other_2.csv".
  recorder->registerData(other, SHORT, "m");
  recorder->registerData(third, SHORT, "other");
  recorder->stop();
  EXPECT_EQ((std::vector<std::string>{"m.csv", "other.csv", "other_2.csv"}), filesIn(recorder->getOutputDirectory()));
  EXPECT_EQ(data->count + 3u, lines(recorder->getOutputDirectory() + "/m.csv").size());
  recorder->takeSnapshot();
  const Path snapshot = Path(workspace + "/Unnamed/Snapshots").listSubdirectories().back();
  // A snapshot is no continuation, so its files carry the current names: "mem" for the first data,
  // "m" for the second and "other" for the third.
  EXPECT_EQ((std::vector<std::string>{"m.csv", "mem.csv", "other.csv"}), filesIn(snapshot.toString()));
  recorder->setSubfolder("next");
  recorder->start();
  // A new folder starts afresh with the current names as well.
  EXPECT_EQ((std::vector<std::string>{"m.csv", "mem.csv", "other.csv"}), filesIn(recorder->getOutputDirectory()));
}

TEST_F(RecorderTest, startsNoDataWhoseFileTheFormerStillWrites)
{
  const auto slow = boost::make_shared<BlockingData>();
  recorder->registerData(slow, SHORT, "x");
  recorder->start();
  while (!slow->isWriting)
    std::this_thread::yield();
  // Runs on another thread because the exchange waits for the writer, which is held until the test
  // lets it go.
  const auto exchange = std::async(std::launch::async, [&] { recorder->exchangeData("x", slow, data); });
  // The new data is registered before the old one has finished its file, which opens the gap that
  // the start below falls into.
  while (!recorder->isRegistered(data))
    std::this_thread::yield();
  const auto start = std::async(std::launch::async, [&] { recorder->startAllRecordings(); });
  // The start has to wait as well. If it did not, two writers would share one file.
  EXPECT_EQ(std::future_status::timeout, start.wait_for(std::chrono::milliseconds(50)));
  EXPECT_EQ(0, data->count);
  // Has to come before the end of the test, as futures from std::async wait for their task when
  // destroyed.
  slow->mayWrite = true;
  data->waitFor(5);
}

TEST_F(RecorderTest, keepsToOneFolderThoughAllDataIsExchanged)
{
  const auto folder = Singleton<Settings>::getInstance()->getRecorderWorkspaceParameter();
  recorder->registerData(data, SHORT, "x");
  recorder->start();
  const std::string directory = recorder->getOutputDirectory();
  // For a moment the running recording has no data at all, and the output setting changes
  // meanwhile. The next entry must still go to the old folder.
  recorder->unregisterData(data);
  folder->setValue(workspace + "/next", true);
  recorder->registerData(data, SHORT, "y");
  // Put back because the settings are shared with later tests.
  folder->setValue(workspace, true);
  EXPECT_EQ(directory, recorder->getOutputDirectory());
}

TEST_F(RecorderTest, keepsTheFormatOfARunAndGivesEachEntryAFileInsideTheFolder)
{
  // Space, tab and slash become underscores, so three of the names collide and get numbers, while
  // "../x" cannot leave the folder.
  for (const char* name : {"left arm", "left_arm", "left\tarm", "../x"})
    recorder->registerData(data, LONG, name);
  recorder->setSerializationMode(SerializationFormat::Compact);
  recorder->setSubfolder("names");
  recorder->start();
  // The running recording keeps the format it started with; only the snapshot uses the new one.
  recorder->setSerializationMode(SerializationFormat::CSV);
  recorder->takeSnapshot();
  recorder->stop();
  EXPECT_EQ((std::vector<std::string>{".._x.data", "left_arm.data", "left_arm_2.data", "left_arm_3.data"}),
            filesIn(workspace + "/Unnamed/names"));
  EXPECT_EQ("Mat,CV_32F,1,2,compact", lines(workspace + "/Unnamed/names/.._x.data").at(0));

  const std::string snapshot = Path(workspace + "/Unnamed/Snapshots").listSubdirectories().at(0).toString();
  EXPECT_EQ((std::vector<std::string>{".._x.csv", "left_arm.csv", "left_arm_2.csv", "left_arm_3.csv"}),
            filesIn(snapshot));
  EXPECT_EQ((std::vector<std::string>{"Mat,CV_32F,1,2", "0 s,0.5,2"}), lines(snapshot + "/left_arm_2.csv"));
}

TEST_F(RecorderTest, keepsASnapshotInOneFolderThoughItTakesLong)
{
  for (const char* name : {"a", "b"})
    recorder->registerData(data, SHORT, name);
  // Declared outside the block because its destructor waits for the task. Inside, it would wait
  // while the lock is still held, and the task could not end.
  std::future<void> snapshot;
  {
    // Holds up the snapshot while it reads the data.
    const QWriteLocker busy(&data->getLock());
    snapshot = std::async(std::launch::async, [&] { recorder->takeSnapshot(); });
    // Longer than a second, so the time stamp changes on the way. A folder name made anew for each
    // entry would split "a" and "b".
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
  }
  snapshot.get();
  EXPECT_EQ(1u, Path(workspace + "/Unnamed/Snapshots").listSubdirectories().size());
}

TEST_F(RecorderTest, startsNothingWhenOneEntryCannotBeRecorded)
{
  recorder->registerData(data, SHORT, "a");
  // This kind of data cannot be written, and it comes after an entry that can.
  recorder->registerData(boost::make_shared<UnitData>(), SHORT, "b");
  EXPECT_THROW(recorder->start(), NotImplementedException);
  EXPECT_FALSE(recorder->isRunning());
  EXPECT_NE(std::string::npos, log.errors().at(0).find("\"b\""));
  recorder->unregisterData("b");
  recorder->start();
  // During a run the same data is refused at registration, and the entry must not remain.
  EXPECT_THROW(recorder->registerData(boost::make_shared<UnitData>(), SHORT, "b"), NotImplementedException);
  EXPECT_FALSE(recorder->isRegistered("b"));
  EXPECT_EQ(0u, countWarnings());
}

TEST_F(RecorderTest, startsWithoutAnOutputThatHasLostItsLine)
{
  const auto nothing = boost::make_shared<Data>();
  // Unlike data that cannot be written, an empty output does not prevent the start. It is reported
  // by name and gets no file.
  recorder->registerData(nothing, SHORT, "group.output");
  recorder->registerData(data, SHORT, "x");
  recorder->start();
  data->waitFor(5);
  EXPECT_EQ(std::vector<std::string>{"x.csv"}, filesIn(recorder->getOutputDirectory()));
  ASSERT_EQ(1u, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find("\"group.output\""));
  const auto next = boost::make_shared<CountingData>();
  // The entry has kept its place, so real data can take it during the run, and the file is made
  // then.
  recorder->exchangeData("group.output", nothing, next);
  next->waitFor(5);
  recorder->stop();
  EXPECT_EQ(next->count + 1u, lines(recorder->getOutputDirectory() + "/group.output.csv").size());
}

TEST_F(RecorderTest, takesSnapshotsOfAllThatCanBeWrittenAndNamesTheRest)
{
  recorder->registerData(boost::make_shared<UnitData>(), SHORT, "a");
  recorder->registerData(data, SHORT, "b");
  // The exception comes after the remaining entries were handled: "b" is written although "a"
  // fails before it.
  EXPECT_THROW(recorder->takeSnapshot(), NotImplementedException);
  ASSERT_EQ(1u, log.errors().size());
  EXPECT_EQ(0u, log.errors()[0].find("Cannot record \"a\": "));
  const Path folder = Path(workspace + "/Unnamed/Snapshots").listSubdirectories().back();
  EXPECT_EQ(std::vector<std::string>{"b.csv"}, filesIn(folder.toString()));
}

TEST_F(RecorderTest, takesBackAStartThatFailsWhenTheDataIsRecordedAlready)
{
  recorder->registerData(data, SHORT, "x");
  {
    // The signal comes when sampling has already begun, so the slot can wait for five samples
    // before it throws. The block disconnects it before the second start.
    const boost::signals2::scoped_connection obstacle = recorder->connectToStartSignal([&] {
      data->waitFor(5);
      throw std::runtime_error("no more threads");
    });
    EXPECT_THROW(recorder->start(), std::runtime_error);
  }
  // The failed start must end sampling and write what was taken, without a separate stop.
  EXPECT_EQ(data->count + 1u, lines(recorder->getOutputDirectory() + "/x.csv").size()) << "or it is still sampled";
  // Renaming is refused during a recording, so its success shows that none is left.
  EXPECT_NO_THROW(recorder->renameRegisteredData(data, "y"));
  recorder->start();
  data->waitFor(data->count + 5);
  EXPECT_EQ(0u, countWarnings());
}

TEST_F(RecorderTest, samplesNothingThatNobodyWrites)
{
  recorder->registerData(data, SHORT, "x");
  // Called without a start before it, so there is no recording to write to. Removal by name, which
  // a running recording refuses, must work.
  recorder->startAllRecordings();
  EXPECT_NO_THROW(recorder->unregisterData("x"));
  EXPECT_EQ(0, data->count);
}

TEST_F(RecorderTest, samplesSimulationsByTheirCyclesAndLetsThemWaitForTheDisk)
{
  const auto clock = globalClock();
  // Time now moves only when the test adds to it, which makes the stamps exact.
  clock->setLoopMode(LoopMode::FakeDT);
  clock->reset();
  // Nothing may wait in memory, yet no sample may be lost: the simulation has to wait for the disk
  // instead.
  const size_t usual = DataSpectator::limitWaitingMemory(0);
  recorder->registerData(data, 0.1 * unit::DEFAULT_TIME_UNIT, "x"); // as long as five cycles
  recorder->start();
  for (int cycle = 0; cycle < 12; ++cycle)
  {
    clock->addTime(0.001 * unit::DEFAULT_TIME_UNIT);
    recorder->recordCycle();
  }
  recorder->recordNow();
  // The time has not changed since the last sample, so this adds no second row. The call after the
  // stop adds none either.
  recorder->recordNow();
  recorder->stop();
  recorder->recordNow();
  clock->reset();
  DataSpectator::limitWaitingMemory(usual);
  std::vector<std::string> times;
  for (const std::string& line : lines(recorder->getOutputDirectory() + "/x.csv"))
    times.push_back(line.substr(0, line.find(',')));
  // Cycles 5 and 10 are due and give 0.005 and 0.01 seconds. The explicit request after cycle 12
  // gives 0.012, and "Mat" is the start of the header.
  EXPECT_EQ((std::vector<std::string>{"Mat", "0.005 s", "0.01 s", "0.012 s"}), times);
}

TEST_F(RecorderTest, letsSimulationsWaitForOneSampleAtATime)
{
  struct SlowSample : MatData
  {
    DataPtr clone() const override { return boost::make_shared<SlowSample>(); }
    // Writes nothing and only counts on the thread that calls it.
    void serializeData(std::ostream&, unsigned int) const override { ++writtenByThisThread(); }
    static int& writtenByThisThread()
    {
      // With a counter for each thread, the test sees just the samples that its own thread had to
      // write.
      thread_local int count = 0;
      return count;
    }
  };
  globalClock()->setLoopMode(LoopMode::FakeDT);
  recorder->registerData(boost::make_shared<SlowSample>(), LONG, "x");
  recorder->start();
  int most = 0;
  for (int sample = 0; sample < 3000; ++sample)
  {
    globalClock()->addTime(SHORT);
    const int before = SlowSample::writtenByThisThread();
    recorder->recordNow();
    // Keeps the largest number written within one call. Exactly one is expected: the caller does
    // help, but it does not work off a whole queue while others wait.
    most = std::max(most, SlowSample::writtenByThisThread() - before);
  }
  EXPECT_EQ(1, most) << "Whoever pauses the simulation waits as well.";
}

TEST_F(RecorderTest, tellsNobodyToRecordLessOftenWhenSamplesWaitForTheDisk)
{
  globalClock()->setLoopMode(LoopMode::FakeDT);
  const auto slow = boost::make_shared<BlockingData>();
  recorder->registerData(slow, SHORT, "x");
  recorder->start();
  recorder->recordNow();
  // Ten intervals pass with the writer held, so the recorder falls behind because of the disk and
  // not because of the sampling rate.
  std::this_thread::sleep_for(std::chrono::duration<double>(10 * SHORT.value()));
  slow->mayWrite = true;
  recorder->waitUntilStepped();
  recorder->waitUntilStepped();
  recorder->stop();
  // All warnings count here, including those about speed that the fixture's counter leaves out.
  EXPECT_EQ(std::vector<std::string>{}, log.warnings());
}

TEST_F(RecorderTest, reportsAFolderThatCannotBeMade)
{
  recorder->registerData(data, SHORT, "x");
  // The stream below creates a file but no folders.
  QDir().mkpath(workspace.c_str());
  // A plain file takes the place of the project folder, so no folder can be made there.
  std::ofstream(workspace + "/Unnamed") << "in the way";
  recorder->setSubfolder("failing");
  EXPECT_THROW(recorder->start(), boost::filesystem::filesystem_error);
  EXPECT_THROW(recorder->takeSnapshot(), boost::filesystem::filesystem_error);
  EXPECT_EQ(2u, log.errors().size());
  EXPECT_FALSE(recorder->isRunning());
  QFile::remove((workspace + "/Unnamed").c_str());
  recorder->start();
  EXPECT_TRUE(recorder->isRunning());
  // The failed start has used up the subfolder "failing", so the default name returns.
  EXPECT_EQ(0u, recorder->getOutputDirectory().find(workspace + "/Unnamed/recording_2"));
}

TEST_F(RecorderTest, refusesChangesThatWouldTearARecordingApart)
{
  recorder->registerData(data, LONG, "x");
  recorder->start();
  EXPECT_THROW(recorder->registerData(data, LONG, "x"), DuplicateNameException);
  EXPECT_THROW(recorder->unregisterData("x"), RecorderException);
  EXPECT_THROW(recorder->renameRegisteredData(data, "y"), RecorderException);
  EXPECT_THROW(recorder->setRecordIntervalTime("x", SHORT), RecorderException);
  EXPECT_THROW(recorder->setRecordedProjectName("x"), RecorderException);
  EXPECT_THROW(recorder->setSubfolder("x"), RecorderException);
  EXPECT_THROW(recorder->clear(), RecorderException);
  // Removal by data is allowed during a run, unlike removal by name, and the use count below shows
  // that the recorder keeps no reference.
  recorder->unregisterData(data); // its owner goes
  EXPECT_FALSE(recorder->hasDataToRecord());
  EXPECT_EQ(1, data.use_count());
}

TEST_F(RecorderTest, findsEntriesByNameAndData)
{
  int changes = 0;
  // The slot refers to a local counter while the recorder lives on, so it has to be disconnected
  // before the test ends.
  QObject::connect(recorder.get(), &Recorder::recordedDataChanged, recorder.get(), [&] { ++changes; });
  recorder->registerData(data, SHORT, "x");
  recorder->registerData(boost::make_shared<MatData>(), LONG, "taken");
  EXPECT_THROW(recorder->renameRegisteredData(data, "taken"), DuplicateNameException);
  recorder->renameRegisteredData(data, "y");
  EXPECT_FALSE(recorder->isRegistered("x"));
  EXPECT_EQ(SHORT, recorder->getRegisteredData().at("y"));
  recorder->setRecordIntervalTime("y", LONG);
  EXPECT_EQ(LONG, recorder->getRecordIntervalTime(data));
  recorder->unregisterData(data);
  // A second removal by data throws nothing, whereas removal by an unknown name does.
  recorder->unregisterData(data);
  EXPECT_EQ(6, changes);
  QObject::disconnect(recorder.get(), &Recorder::recordedDataChanged, nullptr, nullptr);
  EXPECT_FALSE(recorder->isRegistered(data));
  EXPECT_THROW(recorder->getRecordIntervalTime(data), NotFoundException);
  EXPECT_THROW(recorder->getRecordIntervalTime("y"), NotFoundException);
  EXPECT_THROW(recorder->unregisterData("y"), NotFoundException);
}

// A program may end while it records.
TEST(RecorderDeathTest, writesTheWholeRecordingWhenTheProcessEnds)
{
  // Static objects are destroyed in reverse order of construction. This one is made before the
  // recorder is first used, so it goes after it and can judge the finished file.
  struct AfterTheRecorder
  {
    ~AfterTheRecorder() { std::cerr << (lines(file).size() == data->count + 1u ? "complete" : "torn"); }
    const boost::shared_ptr<CountingData> data = boost::make_shared<CountingData>();
    std::string file;
  };
  // Made after the recorder, so it goes first, while recording still runs. It waits for more
  // samples during the exit, and these have to reach the file too.
  struct WhileItStillRecords
  {
    ~WhileItStillRecords()
    {
      // Memory that was freed too early is given away again.
      const std::vector<std::string> others(100, std::string(70, 'x'));
      data->waitFor(data->count + 5);
    }
    const boost::shared_ptr<CountingData> data;
  };
  // Starts the child as a fresh process, so the recorder is first built between the two static
  // objects.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_EXIT(
    {
      static AfterTheRecorder end;
      globalClock()->setLoopMode(LoopMode::RealDT);
      Singleton<Recorder>::getInstance()->registerData(end.data, SHORT, "x");
      static WhileItStillRecords later{end.data};
      Singleton<Recorder>::getInstance()->start();
      end.file = Singleton<Recorder>::getInstance()->getOutputDirectory() + "/x.csv";
      end.data->waitFor(5);
      std::exit(0);
    },
    testing::ExitedWithCode(0), "complete$");
}
