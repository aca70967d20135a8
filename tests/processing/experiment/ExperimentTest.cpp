/*
 * Runs small experiments from start to end and checks what they leave behind: parameter values,
 * step states, recorded files, log text and warnings. A test hands pairs of condition and action
 * to an ExperimentTester, as JSON fragments or as callbacks, starts the experiment and then
 * handles events until it has stopped or a certain state is reached. Callbacks run while the
 * test's own thread waits, so they serve both to change the architecture amid a trial and to note
 * what a trial sees. The clock and the recorder are singletons that outlive a test, which is why
 * several tests put modes back, clear the recorder or wait for it.
 */
#include "processing/experiment/Experiment.h"

#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "tests/LogRecorder.h"
#include "tests/processing/experiment/ExperimentTester.h"
#include "tests/waitWithEvents.h"

#include <QDirIterator>
#include <numeric>
#include <thread>

using namespace lirka;
using namespace lirka::test;

namespace
{
// These fragments are bare JSON members without enclosing braces, so a test can join several with
// a comma, as countsEachTrialOnceHoweverOftenItIsEnded does with two END actions in one sequence.
constexpr char AT_START[] = R"("type": "OnEachTrial")";
constexpr char AT_ONCE[] = R"("type": "AtTime", "Time": "0 s")";
constexpr char END[] = R"("action.EndTrial": {"Message": "done"})";

// Members are built in the order of their declaration and destroyed in reverse: the log comes
// first, so that it already records while group and experiment are made and still does while they
// go.
class ExperimentTest : public testing::Test
{
protected:
  // The result is that of the wait, so a test has to expect true; otherwise it would go on to
  // check an experiment that may still be running.
  bool runToItsEnd()
  {
    experiment->startExperiment();
    return waitWithEvents([&] { return !experiment->isRunning(); });
  }

  const LogRecorder log;
  const proc::GroupPtr group = createGroup();
  ExperimentTester experiment{group};
};

// The search goes on one character behind the start of each hit, so overlapping hits count too:
// "aa" is found twice in "aaa". An empty part would count once more than the text has characters.
size_t countOf(const std::string& part, const std::string& text)
{
  size_t count = 0;
  for (size_t i = text.find(part); i != std::string::npos; i = text.find(part, i + 1))
    ++count;
  return count;
}

// The numbers matter to the tests that read this: the input starts with amplitude 3, has its
// centre at position 10, and shares the size 20 with the field, so that changing the size of one
// alone makes them unfit for each other.
const std::string FIELD = R"({
  "steps": {
    "lirka.processing.sources.GaussInput":
      {"name": "input", "dimensionality": "1", "sizes": ["20"], "centers": ["10"], "amplitude": "3"},
    "lirka.dynamics.NeuralField": {"name": "field", "dimensionality": "1", "sizes": ["20"]}
  },
  "triggers": {"lirka.processing.LoopedTrigger": {"name": "default thread", "listeners": ["field"]}},
  "connections": [{"source": "input.Gauss input", "target": "field.input"}],
  "records": {"field[OUTPUT].sigmoided activation": "0.02 s"}
})";

/// Keeps what it gets in the first step after each reset.
class FirstInputs : public proc::Step
{
public:
  FirstInputs() : Step(true) { declareInput("input"); }

  // Holds one entry for each reset that is followed by a cycle, so its size tells how many trials
  // have computed.
  std::vector<double> values;

private:
  void compute(const proc::Arguments&) override
  {
    // The exchange reads and clears the flag at once: the first cycle stores its input, later ones
    // pass by until reset() sets the flag again.
    if (std::exchange(mIsFirst, false))
      values.push_back(*getNumberInput("input"));
  }
  void reset() override { mIsFirst = true; }

  // Starts as true so that the first cycle counts even if no reset has come before it.
  bool mIsFirst = true;
};
}

TEST(ExperimentRunTest, variesAParameterAndLeavesARecordingAndALog)
{
  const proc::GroupPtr group = read(FIELD);
  ExperimentTester experiment(group);
  experiment->setTrialCount(3);
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "input", "parameter path": "amplitude", "PropertyParameter": "4"}})");
  // Ends the trial by what the field does rather than by time: the input has to drive its output
  // past 0.5. The message "done" comes back in the log lines counted below.
  experiment.sequence(R"("type": "OnMatrixValue", "check full matrix": "false", "value": "0.5",
    "Step Data": {"element path": "field", "parameter path": "sigmoided activation"})",
                      END);
  std::vector<std::string> errors, warnings;
  EXPECT_TRUE(experiment->checkValidity(errors, warnings));
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { // for what is written last of all
    return textOf(experiment.file("run.log")).find("Experiment stopped. Timestamp: ") != std::string::npos;
  }));

  // The amplitude grows by 4 at the start of each of three trials: 3 + 3 * 4 = 15. Increments thus
  // add up over trials instead of being undone between them.
  EXPECT_EQ(15, group->getElement("input")->getParameter("amplitude")->asNumber());
  EXPECT_FALSE(group->isAnyTriggerRunning());
  const std::string text = textOf(experiment.file("run.log"));
  // Position 0 means that the log begins with this line, not just that it contains it.
  EXPECT_EQ(0, text.find("New experiment started. Timestamp: "));
  EXPECT_EQ(3, countOf("\t[Trial success]\tdone\n", text)) << text;
  QDirIterator files(aux::Singleton<aux::Settings>::getInstance()->getRecorderOutputDirectory().c_str(), QDir::Files,
                     QDirIterator::Subdirectories);
  std::set<QString> trials;
  // Empty files are passed over, so a trial shows up only if something was written for it. The set
  // merges several files of one folder, and the comparison also fails if files with content lie in
  // other folders.
  while (files.hasNext())
    if (files.next(); files.fileInfo().size() > 0)
      trials.insert(files.fileInfo().dir().dirName());
  EXPECT_EQ((std::set<QString>{"Trial_0", "Trial_1", "Trial_2"}), trials);
}

TEST(ExperimentRunTest, tellsOnceOfAStepThatCannotUseWhatATrialBringsIt)
{
  const proc::GroupPtr group = read(FIELD);
  group->create("lirka.processing.ComponentMultiply", "product"); // whose factors fit only during trials
  // 30 differs from the input's 20, so the product cannot compute before the experiment. Once the
  // sequence below sets the input to 30 the factors fit, but then the input no longer suits the
  // field of size 20.
  addValue(group, "factor")->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({30});
  for (const char* factor : {"input.Gauss input", "factor.Gauss input"})
    group->connectSlots(factor, "product.operands");
  for (const char* name : {"unconnected", "behind it"}) // The latter would stand still unnoticed.
    group->create("lirka.processing.Transpose", name);
  group->connectSlots("unconnected.transposed", "behind it.matrix");
  ExperimentTester experiment(group);
  const LogRecorder log;
  experiment->setTrialCount(3);
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "input", "parameter path": "sizes", "PropertyParameter": ["30"]}})");
  experiment.sequence(AT_ONCE, END);
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
  // The product is not named, as it does compute during the trial, nor is "unconnected", to which
  // nothing leads. Comparing the whole list of warnings shows that three trials yield a single
  // warning.
  const std::string expected = "These steps did not compute at the end of trial 0, since they cannot use what leads to "
                               "them: \"behind it\", \"field\".";
  EXPECT_EQ(std::vector<std::string>{expected}, log.warnings());
}

TEST_F(ExperimentTest, tellsInItsLogWhichArchitectureItRanIn)
{
  const std::vector<std::string> files{experiment.file("anna.json"), experiment.file("bob.json")};
  experiment.sequence(AT_ONCE, END);
  for (const std::string& file : files)
  {
    aux::setCurrentArchitectureFileName(file);
    EXPECT_TRUE(runToItsEnd());
  }
  aux::setCurrentArchitectureFileName("");
  // The log is read after both runs and must name each file once, so the second run has to add to
  // the log of the first rather than replace it.
  for (const std::string& file : files)
    EXPECT_EQ(1, countOf("Architecture: " + file + "\n", textOf(experiment.file("run.log"))));
}

TEST(ExperimentRunTest, saysWhenTheFirstTrialBeginsUnlikeTheOthers)
{
  const LogRecorder log;
  const proc::GroupPtr group = read(FIELD);
  aux::globalClock()->reset();
  // Returns how often the log says that the architecture is running already, and how often that it
  // has run since its last reset. The log keeps growing over the runs of one tester, so these are
  // totals: the fourth run gives (1, 1) since the 1 of the third is still counted.
  const auto run = [](ExperimentTester& experiment) {
    experiment->startExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
    const std::string text = textOf(experiment.file("run.log"));
    return std::make_pair(countOf("is running already", text), countOf("has run since it was last reset", text));
  };
  using Counts = std::pair<size_t, size_t>;
  ExperimentTester experiment(group);
  experiment.sequence(AT_ONCE, END);
  EXPECT_EQ(Counts(0, 0), run(experiment));
  EXPECT_EQ(Counts(0, 0), run(experiment)) << "The last trial has reset it.";
  group->startTriggers(false);
  EXPECT_EQ(Counts(1, 0), run(experiment));
  // Now the triggers stand still but have made a step since the last reset, which is the second of
  // the two cases.
  group->stepTriggers();
  EXPECT_EQ(Counts(1, 1), run(experiment));
  // A new tester has a log of its own, so its counts start from zero again.
  ExperimentTester next(group);
  next.sequence(AT_ONCE, END);
  EXPECT_EQ(Counts(0, 0), run(next)) << "The last trial of another experiment has reset it.";
}

TEST_F(ExperimentTest, warnsOfTrialsThatNeverEndSinceNoThreadLetsSimulatedTimePass)
{
  // Validity must hold in each case: a trial that cannot end is worth a warning but does not keep
  // the experiment from starting.
  const auto countWarnings = [&] {
    proc::experiment::Messages errors, warnings;
    EXPECT_TRUE(experiment->checkValidity(errors, warnings));
    return warnings.size();
  };
  experiment.sequence(AT_ONCE, END);
  EXPECT_EQ(0u, countWarnings());
  // Sequences add up, so both are checked from here on. A time of 0 s is due at once, whereas 0.1
  // s is reached only if time passes, and with FakeDT nothing in this group makes it pass.
  experiment.sequence(R"("type": "AtTime", "Time": "0.1 s")", END);
  EXPECT_EQ(1u, countWarnings());
  group->setLoopMode(aux::LoopMode::RealDT);
  EXPECT_EQ(0u, countWarnings());
  // Goes back to simulated time first, so that the missing warning below is owed to the looped
  // trigger of the new group and not to the loop mode.
  group->setLoopMode(aux::LoopMode::FakeDT);
  experiment->setGroup(read(FIELD));
  EXPECT_EQ(0u, countWarnings());
}

TEST_F(ExperimentTest, countsEachTrialOnceHoweverOftenItIsEnded)
{
  std::vector<unsigned int> trials;
  experiment->setTrialCount(4);
  experiment.sequence(AT_START, [&] { trials.push_back(experiment->getCurrentTrial()); });
  // Trial 2 is asked to end four times, once here, twice by the next sequence and once by the
  // last; the other trials are asked three times. A request that counted double would skip a
  // number in the list below.
  experiment.sequence(R"("type": "OnTrialNumber", "on trial": "2")", END);
  experiment.sequence(AT_ONCE, std::string(END) + ", " + END);
  experiment.sequence(AT_ONCE, END);
  EXPECT_TRUE(runToItsEnd());
  EXPECT_EQ((std::vector<unsigned int>{0, 1, 2, 3}), trials);
  EXPECT_TRUE(log.errors().empty());
  // The recorder is shared with other tests, so it has to come to rest before the next one uses
  // it.
  EXPECT_TRUE(waitWithEvents([] { return !aux::Singleton<aux::Recorder>::getInstance()->isRunning(); }));
}

TEST_F(ExperimentTest, repeatsUntilItIsStopped)
{
  // Atomic because this thread polls it while trials go on. The folders need no such care, as they
  // are read only after stopExperiment().
  std::atomic<int> runs{0};
  std::set<std::string> folders;
  // Gives the recorder something to store, so that the runs have files which could clash.
  addValue(group, "value");
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->registerData(stepOf(group, "value")->getOutput("Gauss input"), unit::Time::from_value(0.01), "value");
  experiment->setRepeating(true);
  experiment.sequence(AT_START, [&] { ++runs; });
  experiment.sequence(AT_ONCE, [&] { folders.insert(recorder->getOutputDirectory()); });
  experiment.sequence(AT_ONCE, END);
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return runs >= 4; }));
  experiment->stopExperiment();
  EXPECT_FALSE(experiment->isRunning());
  EXPECT_FALSE(experiment->trialIsRunning());
  // Four runs have begun by now, but the fourth may have been stopped before it noted its folder,
  // so only three are sure.
  EXPECT_GE(folders.size(), 3) << "Runs of the same second must not share their files.";
  recorder->clear();
}

TEST_F(ExperimentTest, endsWithAnErrorWhenAnActionFails)
{
  // With repeating on, an experiment that merely went on to the next run after the error would
  // never let the wait below succeed.
  experiment->setRepeating(true);
  experiment.sequence(AT_ONCE, [] { throw std::runtime_error("no arm"); });
  EXPECT_TRUE(runToItsEnd());
  ASSERT_EQ(1, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find("no arm"));
  EXPECT_TRUE(waitWithEvents([] { return !aux::Singleton<aux::Recorder>::getInstance()->isRunning(); }));
}

TEST_F(ExperimentTest, leavesTheValuesInFilesToUsersAfterItCouldNotBegin)
{
  // Does nothing as an action but throws while the experiment is being prepared, before a trial
  // has begun.
  struct Failing : Call
  {
    Failing() : Call([] {}) {}
    void preExperiment() override { throw std::runtime_error("no arm"); }
  };
  const auto value = addValue(group, "value");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "value", "parameter path": "amplitude", "PropertyParameter": "5"}})");
  // Joins the sequence that sets the amplitude, so that the same experiment both lays claim to
  // that parameter and fails to begin.
  experiment->getActionSequences().back()->addAction(boost::make_shared<Failing>());
  EXPECT_THROW(experiment->startExperiment(), std::runtime_error);
  value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(2);
  aux::ConfigurationNode file;
  // While an experiment sets a parameter, its value in files may differ from the present one.
  // After the failed start the user's 2 has to be written, neither the 5 of the action nor the
  // value from before.
  value->writeConfiguration(file);
  EXPECT_EQ(2, file.get<double>("amplitude"));
}

TEST_F(ExperimentTest, changesNothingMoreOnceUsersStopIt)
{
  std::atomic<bool> isActing{false}, isStopping{false};
  std::atomic<int> changes{0};
  // The action and the test take turns through two flags: the action reports that it is under way
  // and then holds still until the stop is imminent. Its change is requested only then and must
  // not be carried out.
  experiment.sequence(AT_ONCE, [&] {
    isActing = true;
    waitFor([&] { return isStopping.load(); });
    experiment->callWhereLinksFollow([&] { ++changes; });
  });
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return isActing.load(); }));
  isStopping = true;
  experiment->stopExperiment();
  // Lets calls that are still queued for this thread run now, so that a late change would be
  // counted instead of going unnoticed.
  QCoreApplication::processEvents();
  EXPECT_EQ(0, changes);
  EXPECT_TRUE(log.errors().empty());
}

/// The window's thread, in which steps follow their parameters, then waits for the trial.
TEST_F(ExperimentTest, givesEverythingBackWhenUsersStopItWhileATrialEnds)
{
  group->create("lirka.dynamics.HebbianConnection", "learner");
  const auto learner = stepOf(group, "learner");
  const auto sizes = learner->getParameterAs<aux::UIntVectorParameter>("target sizes");
  // With no source dimension and one target dimension the weights form a single row or column, so
  // their number equals the target size of 50.
  learner->getParameterAs<aux::UIntParameter>("source dimension")->setValue(0);
  learner->getParameterAs<aux::UIntParameter>("target dimension")->setValue(1);
  const auto weights = boost::dynamic_pointer_cast<const aux::MatData>(learner->getBuffer("weights"));
  // Copying a cv::Mat copies only its header, so setTo() writes into the step's own weights
  // although the buffer is const.
  cv::Mat(weights->getData()).setTo(7);
  const auto level = addValue(group, "value")->getParameterAs<aux::DoubleParameter>("amplitude");
  using ResetType = proc::experiment::Experiment::ResetType;
  for (const unsigned int reset : {ResetType::None, ResetType::Reset, ResetType::Reload})
  {
    // The rounds without a reload leave 2 behind, so each has to start from 1 again.
    level->setValue(1);
    ExperimentTester tester(group);
    std::atomic<bool> isEnding{false};
    tester.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
      {"element path": "learner", "parameter path": "target sizes", "PropertyParameter": ["20"]}})");
    tester.sequence(AT_ONCE, [&] {
      level->setValue(2);
      isEnding = true;
      // The exception thrown out of the loop tells that the stop has begun. Swallowing it lets the
      // action go on to stopTrial(), so that the end of the trial and the stop by the user meet.
      try
      {
        for (;;) // until the experiment is being stopped
          tester->callWhereLinksFollow([] {});
      }
      catch (...)
      {}
      tester->stopTrial(reset, true);
    });
    tester->startExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return isEnding.load(); }));
    tester->stopExperiment();
    EXPECT_FALSE(tester->isRunning());
    QCoreApplication::processEvents();
    // The size set by an action is given back whatever the reset type, from 20 to 50, and the
    // weights come back with it: 50 entries of 7 sum up to 350.
    EXPECT_EQ(std::vector<unsigned int>{50}, sizes->getValue()) << reset;
    EXPECT_EQ(50 * 7, cv::sum(weights->getData())[0]) << reset;
    // This value was set by a callback, not by an action that gives it back, so it returns to 1
    // only where the trial reloads the architecture.
    EXPECT_EQ(reset == ResetType::Reload ? 1 : 2, level->getValue()) << reset;
  }
}

TEST_F(ExperimentTest, tellsNobodyThatItsArchitectureTakesLongToReset)
{
  experiment->setTrialCount(3);
  experiment.sequence(AT_ONCE, [] { std::this_thread::sleep_for(std::chrono::milliseconds(100)); });
  experiment.sequence(AT_ONCE, END);
  EXPECT_TRUE(runToItsEnd());
  experiment->stopExperiment();
  // Other warnings are let through; the test is about the one on speed alone.
  for (const std::string& warning : log.warnings())
    EXPECT_EQ(std::string::npos, warning.find("not fast enough")) << warning;
}

TEST_F(ExperimentTest, treatsTheArchitectureAsTheResetTypeSays)
{
  struct Row
  {
    std::string type;
    double amplitude;
  };
  const proc::GroupPtr inner = addGroup(group, "inner");
  const auto amplitude = addValue(inner, "value", 1)->getParameterAs<aux::DoubleParameter>("amplitude");
  const aux::ParameterPtr level = inner->addCustomParameter("lirka.aux.DoubleParameter", "level");
  // The callback changes both values from 1 to 2, and only a reload brings back 1. A reset
  // concerns the state of steps, not their parameters. The step's parameter and the group's own
  // one have to behave alike.
  for (const Row& row : {Row{"None", 2}, Row{"Reset", 2}, Row{"Reload", 1}})
  {
    // Needed in each round, since the types None and Reset leave both values at 2.
    amplitude->setValue(1);
    level->setNumber(1);
    ExperimentTester tester(group);
    tester.sequence(AT_START, [&] {
      amplitude->setValue(2);
      level->setNumber(2);
    });
    tester.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": ")" + row.type + "\"}");
    tester->startExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return !tester->isRunning(); }));
    EXPECT_EQ(row.amplitude, amplitude->getValue()) << row.type;
    EXPECT_EQ(row.amplitude, level->asNumber()) << row.type;
  }
}

TEST(ExperimentRunTest, beginsNoTrialWithWhatTheLastOneHasSet)
{
  const proc::GroupPtr group = read(FIELD);
  const proc::StepPtr field = stepOf(group, "field");
  for (const std::string type : {"Reset", "Reload"})
  {
    ExperimentTester experiment(group);
    experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
      {"element path": "field", "parameter path": "resting level", "PropertyParameter": "0"}})");
    experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": ")" + type + "\"}");
    experiment->startExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
    const auto activation = boost::dynamic_pointer_cast<const aux::MatData>(field->getBuffer("activation"));
    // The field falls back to its resting level when it is reset. If the reset came before the
    // resting level is given back, the activation would stay at the 0 that the trial had set
    // instead of -5.
    EXPECT_EQ(-5, activation->getData().at<float>(0)) << type;
  }
}

TEST(ExperimentRunTest, keepsTheStateOfAFieldWhoseSizeItSetsInALaterTrial)
{
  const proc::GroupPtr group = read(FIELD);
  const auto activation =
    boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "field")->getBuffer("activation"));
  ExperimentTester experiment(group);
  std::vector<float> first;
  experiment->setTrialCount(2);
  // Position 10 is the centre of the input, where the activation rises most clearly.
  experiment.sequence(AT_START, [&] { first.push_back(activation->getData().at<float>(10)); });
  // With two trials, number 5 is never reached: the action is prepared but does not act. Its mere
  // presence must not cost the field its state between trials.
  experiment.sequence(R"("type": "OnTrialNumber", "on trial": "5")", R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "field", "parameter path": "sizes", "PropertyParameter": ["30"]}})");
  experiment.sequence(R"("type": "AtTime", "Time": "0.2 s")", R"("action.EndTrial": {"Reset type": "None"})");
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
  ASSERT_EQ(2u, first.size());
  // Without a reset the second trial starts from the activation that the first has built up in 0.2
  // s. Had the state been lost, both entries would be about equal.
  EXPECT_GT(first[1], first[0] + 1);
}

namespace
{
/// Counts its cycles since the last reset.
class Counter : public proc::Step
{
public:
  Counter() : Step(true) {}

private:
  void compute(const proc::Arguments&) override { ++mCount->getData().at<float>(0); }
  void reset() override { mCount->getData().at<float>(0) = 0; }

  // The output matrix is itself the counter, so a recorded value is the number of cycles computed
  // so far.
  const aux::MatDataPtr mCount = declareMatrixOutput("count", cv::Mat::zeros(1, 1, CV_32F));
};

using Rows = std::vector<std::pair<double, double>>; // times and values

// Drops the header line, then reads rows such as "0.01 s, 2" as 0.01 and 2; blanks between the
// parts do not matter. The unit must be a single character, and reading ends without an error at
// the first row that does not fit.
Rows readRows(const std::string& file)
{
  Rows rows;
  std::istringstream text(textOf(file));
  std::string header;
  std::getline(text, header);
  char unit = 0, comma = 0;
  for (double time = 0, value = 0; text >> time >> unit >> comma >> value;)
    rows.emplace_back(time, value);
  return rows;
}

// Records a step that counts its own cycles, so that each row of a file tells both when it was
// taken and how many cycles the trial had computed by then.
class TrialTest : public ExperimentTest
{
protected:
  TrialTest()
  {
    group->add(boost::make_shared<Counter>(), "counter");
    recorder->registerData(stepOf(group, "counter")->getOutput("count"), unit::Time::from_value(0.04), "count");
    clock->setSimulationStepSize(unit::Time::from_value(0.005));
  }
  // Some tests let triggers run on after a trial and change the modes of the shared clock. This
  // also runs when an assertion has left the test early.
  ~TrialTest() override
  {
    group->stopTriggers(true);
    recorder->clear();
    clock->setBatchMode(false);
    clock->setLoopMode(aux::LoopMode::FakeDT);
  }

  // Runs two trials that end under the given condition and returns the recorded rows of each. The
  // second argument holds the members of the EndTrial action. The local experiment hides that of
  // the fixture, so each call starts with a fresh one.
  std::vector<Rows> runTrials(const std::string& condition, const std::string& end)
  {
    ExperimentTester experiment(group);
    experiment->setTrialCount(2);
    experiment.sequence(condition, "\"action.EndTrial\": {" + end + "}");
    experiment->startExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
    // Trials may leave the triggers running, so they are stopped before the reset, which lets the
    // next call begin with a count of zero.
    group->stopTriggers(true);
    group->reset();
    std::vector<Rows> trials;
    const std::string folder = recorder->getOutputDirectory();
    // The directory is that of the last trial and ends with its number, so replacing the final
    // character leads to both: "Trial_1" becomes "Trial_0" and "Trial_1". This works only while
    // trial numbers have one digit and the list matches the trial count.
    for (const char* trial : {"0", "1"})
      trials.push_back(readRows(folder.substr(0, folder.size() - 1) + trial + "/count.csv"));
    return trials;
  }

  const boost::shared_ptr<aux::Recorder> recorder = aux::Singleton<aux::Recorder>::getInstance();
  const boost::shared_ptr<aux::GlobalClock> clock = aux::globalClock();
};

// The count moves in whole numbers, so 4.5 is first exceeded at 5 and no rounding or equality can
// blur which cycle it is.
constexpr char AT_FIVE[] = R"("type": "OnMatrixValue", "value": "4.5",
  "Step Data": {"element path": "counter", "parameter path": "count"})";
}

TEST_F(TrialTest, recordsTheSameTrialsHoweverFastTheyAreSimulated)
{
  // One cycle takes 0.005 s, so a value is its time divided by 0.005: 0.02 gives 4, and 0.025
  // gives 5. The last row is that of the cycle in which the trial ends, and a trial of one cycle
  // still has its row.
  const Rows five{{0.01, 2}, {0.02, 4}, {0.025, 5}}, first{{0.005, 1}};
  // The first two conditions describe the same cycle, once by value and once by time, and
  // therefore share their expected rows. A count or time carried over from the first trial would
  // show in the second.
  for (const auto& [condition, expected] :
       {std::pair(std::string(AT_FIVE), five), std::pair(std::string(R"("type": "AtTime", "Time": "0.025 s")"), five),
        std::pair(std::string(R"("type": "AtTime", "Time": "0.005 s")"), first)})
    for (const std::string end : {R"("Reset type": "Reset")", R"("Reset type": "Reload")",
                                  R"("stop triggers": "false")", R"("Reset type": "Reload", "stop triggers": "false")"})
      for (const bool isBatchMode : {false, true})
      {
        clock->setBatchMode(isBatchMode);
        for (const Rows& rows : runTrials(condition, end))
          EXPECT_EQ(expected, rows) << condition << end << isBatchMode;
      }
}

TEST_F(TrialTest, recordsWhyATrialEndsInRealTimeToo)
{
  clock->setLoopMode(aux::LoopMode::RealDT);
  for (const std::string end : {R"("Reset type": "Reset")", R"("stop triggers": "false")"})
    for (const Rows& rows : runTrials(AT_FIVE, end))
    {
      // Guards the calls of back() below, which are undefined for an empty vector.
      ASSERT_FALSE(rows.empty());
      // The value that ended the trial must be in the file, hence at least 5.
      EXPECT_GE(rows.back().second, 5) << end;
      // Real time allows no exact rows, only a bound: one cycle at the start and one more for each
      // 0.02 s, so at most 6 after 0.1 s. Cycles carried over from the trial before would exceed
      // it.
      EXPECT_LE(rows.back().second, rows.back().first / 0.02 + 1) << end;
    }
}

TEST(ExperimentRunTest, actsInTheVeryCycleThatFulfilsAConditionHoweverFastTheyFollow)
{
  const proc::GroupPtr group = read(R"({
    "steps": {"lirka.processing.sources.Boost": {"name": "boost", "strength": "0", "active": "true"},
              "lirka.processing.steps.NumericalIntegration": {"name": "sum"}},
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "default thread", "listeners": ["sum"]}},
    "connections": [{"source": "boost.boost", "target": "sum.input"}],
    "simulation euler step": "10 ms"
  })");
  aux::globalClock()->setBatchMode(true);
  ExperimentTester experiment(group);
  // The boost is 1 from 0.1 s to 0.3 s and 0 otherwise, so its integral is 0.2. A cycle lasts 10
  // ms, so switching one cycle late at either end would shift the sum by 0.01, far beyond the
  // tolerance.
  for (const auto& [time, strength] : {std::pair{"0.1 s", "1"}, std::pair{"0.3 s", "0"}})
    experiment.sequence(std::string(R"("type": "AtTime", "Time": ")") + time + '"',
                        std::string(R"("action.SetParameterValue": {"Step Parameter": {"element path": "boost",
                          "parameter path": "strength", "PropertyParameter": ")")
                          + strength + "\"}}");
  // Without a reset, time and sum stay as they were in the last cycle and can be read once the
  // experiment is over.
  experiment.sequence(R"("type": "AtTime", "Time": "0.5 s")", R"("action.EndTrial": {"Reset type": "None"})");
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
  aux::globalClock()->setBatchMode(false);
  EXPECT_NEAR(0.5, aux::globalClock()->getTime().value(), 1e-6);
  const auto sum =
    boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "sum")->getOutput("integration result"));
  EXPECT_NEAR(0.2, sum->getData().at<float>(0), 1e-6);
}

TEST(ExperimentRunTest, letsStepsFollowTheirParametersBeforeATrialHoweverBusyTheWindowIs)
{
  const proc::GroupPtr group = read(R"({
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "default thread"}}
  })");
  const auto seen = boost::make_shared<FirstInputs>();
  seen->postConstructor();
  group->add(seen, "seen");
  addValue(group, "value", 1);
  // The step sees the amplitude only by way of the other step's output, so it notices if that
  // output has not yet followed the new value.
  group->connectSlots("value.Gauss input", "seen.input");
  ExperimentTester experiment(group);
  experiment->setTrialCount(5);
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "value", "parameter path": "amplitude", "PropertyParameter": "4"}})");
  experiment.sequence(R"("type": "AtTime", "Time": "0.02 s")", END);
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(30)); // as while a plot is drawn
    return !experiment->isRunning();
  }));
  // Each of the five trials sets the amplitude from 1 to 4 anew. A 1 among the values would mean
  // that a first cycle had run before the change arrived.
  EXPECT_EQ(std::vector<double>(5, 4), seen->values);
}

/// Else all would come later by the time that it takes to draw the window.
TEST_F(ExperimentTest, setsAllParametersOfASequenceBetweenTwoTurnsOfTheWindow)
{
  std::vector<aux::ParameterPtr> strengths;
  std::string actions;
  for (const std::string name : {"first", "second", "third"})
  {
    strengths.push_back(addValue(group, name, 1)->getParameter("amplitude"));
    // The three actions share one key within the same JSON object, and each of them has to be kept
    // for the sum to reach 12.
    actions += std::string(actions.empty() ? "" : ", ")
               + R"("action.SetParameterValue": {"Step Parameter": {"element path": ")" + name
               + R"(", "parameter path": "amplitude", "PropertyParameter": "4"}})";
  }
  experiment->setTrialCount(3);
  experiment.sequence(AT_ONCE, actions);
  experiment.sequence(R"("type": "AtTime", "Time": "0.02 s")", END);
  group->create("lirka.processing.sources.SinusSignal", "signal"); // without which no time would pass
  std::set<double> sums;
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] {
    // Takes a sample with each turn of the wait. 1 + 1 + 1 = 3 and 4 + 4 + 4 = 12 are fine, while
    // 6 or 9 would show a turn in which just a part of the parameters had been set.
    sums.insert(std::accumulate(strengths.begin(), strengths.end(), 0.,
                                [](double sum, const auto& strength) { return sum + *strength->asNumber(); }));
    return !experiment->isRunning();
  }));
  EXPECT_EQ((std::set<double>{3, 12}), sums);
}

TEST_F(ExperimentTest, letsSequencesActInTheVeryCycleInWhichAnotherFulfilsTheirCondition)
{
  addValue(group, "value", 1);
  group->create("lirka.processing.sources.SinusSignal", "signal"); // without which no time would pass
  std::vector<double> times;
  experiment->setTrialCount(3);
  experiment.sequence(R"("type": "AtTime", "Time": "0.1 s")", R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "value", "parameter path": "amplitude", "PropertyParameter": "4"}})");
  // The value starts at 1, below the threshold of 3, and exceeds it only through the sequence
  // above. That this sequence must act at 0.1 s in each trial also shows that the amplitude has
  // gone back to 1 in between.
  experiment.sequence(R"("type": "OnMatrixValue", "value": "3",
    "Step Data": {"element path": "value", "parameter path": "Gauss input"})",
                      [&] { times.push_back(aux::globalClock()->getTime().value()); });
  experiment.sequence(R"("type": "AtTime", "Time": "0.2 s")", END);
  EXPECT_TRUE(runToItsEnd());
  ASSERT_EQ(3, times.size());
  for (const double time : times)
    EXPECT_NEAR(0.1, time, 1e-6);
}

TEST_F(ExperimentTest, letsSequencesThatWaitForTheSameTimeActInTheirOrder)
{
  const auto clock = aux::globalClock();
  clock->setLoopMode(aux::LoopMode::RealDT);
  // Puts the mode of the shared clock back however the test is left.
  const aux::CallOnScopeExit simulate([&] { clock->setLoopMode(aux::LoopMode::FakeDT); });
  constexpr char LATER[] = R"("type": "AtTime", "Time": "0.1 s")";
  bool hasActed = false;
  experiment.sequence(LATER, [&] { hasActed = true; });
  // Real time passes 0.1 s during this pause, between the turns of the two later sequences. If
  // each asked the clock on its own, the first would find it too early and the last would end the
  // trial at once, before hasActed is set.
  experiment.sequence(AT_ONCE, [] { std::this_thread::sleep_for(std::chrono::milliseconds(150)); }); // as to store data
  experiment.sequence(LATER, END);
  EXPECT_TRUE(runToItsEnd());
  EXPECT_TRUE(hasActed);
}

TEST_F(ExperimentTest, letsSignalsBeginAnewInAnArchitectureThatGoesOn)
{
  group->create("lirka.processing.sources.SinusSignal", "signal");
  stepOf(group, "signal")->getParameterAs<aux::DoubleParameter>("period")->setValue(2);
  std::vector<double> values;
  experiment->setTrialCount(2);
  experiment.sequence(R"("type": "AtTime", "Time": "0.02 s")", [&] {
    const auto signal = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "signal")->getOutput("signal"));
    // The architecture computes on while the value is read, so the matrix has to be locked against
    // its step.
    const QReadLocker locker(&signal->getLock());
    values.push_back(signal->getData().at<float>(0));
  });
  // A trial lasts a quarter of the signal's period of 2 s. As the triggers go on, a signal that
  // did not begin anew would be sampled a quarter of a period further on in the second trial.
  experiment.sequence(R"("type": "AtTime", "Time": "0.5 s")", R"("action.EndTrial": {"stop triggers": "false"})");
  EXPECT_TRUE(runToItsEnd());
  // The last trial has left the triggers running as well.
  group->stopTriggers(true);
  ASSERT_EQ(2, values.size());
  EXPECT_NEAR(values[0], values[1], 0.5);
}

TEST_F(ExperimentTest, endsNoTrialForWhatTheLastOneHasLeft)
{
  const auto clock = aux::globalClock();
  const unsigned int formerMode = clock->getLoopMode();
  clock->setLoopMode(aux::LoopMode::RealDT);
  const proc::GroupPtr inner = addGroup(group, "inner");
  inner->create("lirka.processing.sources.SinusSignal", "signal");
  inner->addConnector("out", false);
  inner->connectSlots("signal.signal", "out.input");
  // Each fragment continues the JSON behind "element path" and so names both element and
  // parameter: first the output of the step itself, then the same signal as it leaves its group
  // through a connector.
  for (const std::string source :
       {R"("inner.signal", "parameter path": "signal")", R"("inner", "parameter path": "out")"})
    for (const std::string resetType : {"Reset", "None"})
    {
      std::vector<double> times;
      ExperimentTester tester(group);
      tester->setTrialCount(2);
      const std::string condition =
        R"("type": "OnMatrixValue", "value": "0.5", "Step Data": {"element path": )" + source + "}";
      // Has the same condition as the sequence that ends the trial and stands before it, so that
      // the time is noted first. If the high value left by the first trial counted, the second
      // would end near 0 s.
      tester.sequence(condition, [&] { times.push_back(clock->getTime().value()); });
      tester.sequence(condition, R"("action.EndTrial": {"Reset type": ")" + resetType + "\"}");
      tester->startExperiment();
      EXPECT_TRUE(waitWithEvents([&] { return !tester->isRunning(); }));
      ASSERT_EQ(2, times.size());
      for (const double time : times)
        EXPECT_GT(time, 0.08) << source << resetType; // when the sine has come that far
    }
  clock->setLoopMode(formerMode);
}

TEST_F(ExperimentTest, actsOnWhatOnlyChangesWithParametersInAGroupThatRuns)
{
  const proc::GroupPtr inner = addGroup(group, "inner");
  inner->create("lirka.processing.sources.SinusSignal", "signal"); // lets the group run
  inner->create("lirka.processing.sources.Boost", "boost");
  // Set before the experiment, so nothing changes the boost during the trial: its output has to be
  // noticed without any new change.
  inner->getElement("boost")->getParameterAs<aux::BoolParameter>("active")->setValue(true);
  inner->create("lirka.processing.StaticGain", "gain");
  inner->connectSlots("boost.boost", "gain.input");
  int seen = 0;
  for (const std::string source :
       {R"("inner.boost", "parameter path": "boost")", R"("inner.gain", "parameter path": "output")"})
    experiment.sequence(R"("type": "OnMatrixValue", "value": "0.5", "Step Data": {"element path": )" + source + "}",
                        [&] { seen += 1; });
  experiment.sequence(R"("type": "AtTime", "Time": "0.1 s")", END);
  EXPECT_TRUE(runToItsEnd());
  // One act for the boost itself and one for the gain behind it.
  EXPECT_EQ(2, seen);
}

TEST_F(ExperimentTest, goesBackToWhatStepsHadLearnedBeforeWhenItReloadsThem)
{
  group->create("lirka.dynamics.HebbianConnection", "learner");
  const auto weights = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "learner")->getBuffer("weights"));
  // Writes through a copied matrix header into the step's own weights. They are a state and no
  // parameter, so a reload has to bring back more than the configuration.
  const auto learn = [&](double weight) { cv::Mat(weights->getData()).setTo(weight); };
  learn(7);
  experiment.sequence(AT_START, [&] { learn(9); });
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  EXPECT_TRUE(runToItsEnd());
  EXPECT_EQ(7, weights->getData().at<float>(0));
}

TEST_F(ExperimentTest, reloadsWhatUsersHaveRenamedDuringTheTrial)
{
  group->create("lirka.processing.Group", "model");
  const auto model = group->getElementAs<proc::Group>("model");
  const proc::StepPtr value = addValue(model, "value", 3);
  model->create("lirka.dynamics.HebbianConnection", "learner");
  const proc::StepPtr learner = stepOf(model, "learner");
  const auto weights = boost::dynamic_pointer_cast<const aux::MatData>(learner->getBuffer("weights"));
  const auto learn = [&](double weight) { cv::Mat(weights->getData()).setTo(weight); };
  learn(7);
  // Changes values and names alike, down to the group that contains the steps. The reload must
  // give back the values 3 and 7 but find the steps under their new names and leave these as they
  // are.
  experiment.sequence(AT_START, [&] {
    value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(5);
    learn(9);
    value->setName("other");
    learner->setName("mine");
    model->setName("all");
  });
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  EXPECT_TRUE(runToItsEnd());
  EXPECT_EQ(3, value->getParameter("amplitude")->asNumber());
  EXPECT_EQ(7, weights->getData().at<float>(0));
  EXPECT_EQ("all.other", value->getFullPath());
  EXPECT_EQ("all.mine", learner->getFullPath());
}

TEST_F(ExperimentTest, leavesTheNamesOfUsersAlsoWhenTheyStopItAmidAReload)
{
  const proc::StepPtr value = addValue(group, "value");
  // Renames the step where links follow, as a user would, while the reload to come works with the
  // names from before the trial.
  experiment.sequence(AT_START, [&] { experiment->callWhereLinksFollow([&] { value->setName("mine"); }); });
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return value->getName() == "mine"; }));
  // The name is back while the rest is reloaded, which takes several turns of this thread.
  EXPECT_TRUE(waitWithEvents([&] { return value->getName() == "value" || !experiment->isRunning(); }));
  experiment->stopExperiment();
  EXPECT_EQ("mine", value->getName());
}

TEST_F(ExperimentTest, leavesAloneWhatNeedsNoReload)
{
  group->create("lirka.processing.sources.Picture", "picture");
  const std::string path = "PictureGrabber.channels[0].filename";
  // Keeps the parameter object and not its value: if the reload built the channel anew, the path
  // would lead to another object and the comparison below would fail.
  const aux::ParameterPtr file = stepOf(group, "picture")->getParameter(path);
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  EXPECT_TRUE(runToItsEnd());
  EXPECT_EQ(file, stepOf(group, "picture")->getParameter(path)) << "A new channel records no more.";
}

TEST_F(ExperimentTest, marksOnlyTheParametersThatUsersHaveChanged)
{
  const proc::StepPtr untouched = addValue(group, "untouched"), edited = addValue(group, "edited");
  group->create("lirka.dynamics.HebbianConnection", "map");
  const auto map = group->getElementAs<proc::Step>("map");
  map->getParameterAs<aux::UIntParameter>("source dimension")->setValue(0);
  // Done after the dimension of the map has been set, so that this setup does not count as a
  // change. From here on, only the amplitude of one step is edited.
  for (const proc::StepPtr& step : {untouched, edited, map})
    step->resetChangedStates(false);
  edited->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(2);
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  EXPECT_TRUE(runToItsEnd());
  EXPECT_TRUE(edited->getParameter("amplitude")->isChanged());
  EXPECT_FALSE(edited->getParameter("sigma")->isChanged());
  EXPECT_FALSE(untouched->getParameter("amplitude")->isChanged());
  // Covers whatever parameters the map has after the reload, so that ones built anew would be
  // caught if they came back marked as changed.
  for (const std::string& path : map->listAllParameters())
    EXPECT_FALSE(map->getParameter(path)->isChanged()) << path;
}

TEST_F(ExperimentTest, keepsLinksToFunctionsInStepsThatAreReloaded)
{
  const proc::StepPtr value = addValue(group, "value", 3);
  group->create("lirka.processing.TransferFunction", "function");
  const proc::StepPtr function = stepOf(group, "function");
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->setLinkedParameters(value->getParameter("amplitude"), function->getParameter("function.beta"));
  group->addParameterLink(value, function, link);
  experiment.sequence(AT_START, [&] { value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(5); });
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  EXPECT_TRUE(runToItsEnd());
  // The reload may leave the function with a new parameter object, and the link has to lead to the
  // present one. This can take some turns of the event loop.
  EXPECT_TRUE(waitWithEvents([&] { return link->getTarget() == function->getParameter("function.beta"); }));
  // 4 occurs neither before the experiment nor during the trial, so it can reach the function only
  // through a link that works now.
  value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(4);
  EXPECT_EQ(4, function->getParameter("function.beta")->asNumber());
}

TEST_F(ExperimentTest, keepsItsRecordingsInTheirFolder)
{
  addValue(group, "value");
  aux::Singleton<aux::Recorder>::getInstance()->registerData(stepOf(group, "value")->getOutput("Gauss input"),
                                                             unit::Time::from_value(0.01), "value");
  experiment->setName("../../out");
  experiment.sequence(AT_ONCE, END);
  EXPECT_TRUE(runToItsEnd());
  const std::string directory = aux::Singleton<aux::Recorder>::getInstance()->getOutputDirectory();
  // The slashes of the name have become underscores, so "../../out" yields one folder name instead
  // of a way out of the output directory. The slash in front shows that it is a folder of its own.
  EXPECT_NE(std::string::npos, directory.find("/.._.._out_")) << directory;
  aux::Singleton<aux::Recorder>::getInstance()->clear();
}

TEST_F(ExperimentTest, readsTheNamesOfFormerVersionsAndWritesThePresentOnes)
{
  // The temporary stream is destroyed at the end of this statement, which closes the file before
  // it is read.
  std::ofstream(experiment.file("old.json")) << R"({"name": "old", "filename": "", "repetitions": "2",
    "ActionSequences": {"lirka.proc.experiment.ActionSequence": {"name": "end",
      "ActionSet": {"lirka.proc.experiment.action.StopAllTriggers": {"Message": "bye"}},
      "Condition": {"type": "lirka.proc.experiment.condition.OnTrial", "on trial": "1"}}}, "repeat": "true"})";
  experiment->readJson(experiment.file("old.json"));
  experiment->writeJson(experiment.file("new.json"));
  const aux::ConfigurationNode sequence =
    parse(textOf(experiment.file("new.json"))).get_child("ActionSequences").front().second;
  // The old action StopAllTriggers and the old condition OnTrial are read and then written under
  // their present names; "repetitions" arrives as the trial count.
  EXPECT_EQ("lirka.proc.experiment.action.EndTrial", sequence.get_child("ActionSet").front().first);
  EXPECT_EQ("lirka.proc.experiment.condition.OnTrialNumber", sequence.get<std::string>("Condition.type"));
  EXPECT_EQ(2, experiment->getTrialCount());
  // Sequences refer to their experiment by a weak pointer, which must be set for those read from a
  // file too.
  EXPECT_TRUE(experiment->getActionSequences().at(0)->getExperiment().lock());
}
