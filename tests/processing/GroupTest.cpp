/*
 * Checks groups of processing elements by building small graphs in a fresh root group, driving
 * them and comparing what comes out. Steps are fed through connections, then advanced either by
 * hand with stepTriggers, which takes a fixed time step, or by real threads between startTriggers
 * and stopTriggers. Others write a group as JSON and read it again, or move, rename, copy and
 * remove elements, to see that connections, recordings, parameter links and file references
 * follow. The recorder, the global clock and the name of the current architecture file are shared
 * by the whole process, so tests that touch them put them back before they end.
 */
#include "processing/Group.h"

#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/LoopedTrigger.h"
#include "processing/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"
#include "tests/waitFor.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <fstream>
#include <thread>

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace
{
// GoogleTest builds a new fixture for each test, so elements, names and connections of one test
// cannot reach the next. What lives in singletons is not covered by this.
class Groups : public ::testing::Test
{
protected:
  // The pointer is const, so a test that needs to see a root group end must create its own and
  // reset that one.
  const GroupPtr root = createGroup();
};

/// Counts how often it computes.
class Counter : public Step
{
public:
  Counter()
  {
    // The first step of a chain has nothing connected here and is still expected to compute, which
    // is why the input is declared with false.
    declareInput("in", false);
    declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F));
  }
  // A plain int, set back to 0 by the test after it has built its chain. It would need to be
  // atomic if a thread of a running group were to compute this step.
  int computations = 0;

private:
  void compute(const Arguments&) override { ++computations; }
};

/// Cannot compute with negative numbers.
class Picky : public Step
{
public:
  // Unlike the counter above, this one leaves out the second argument, as its test connects the
  // input before it looks at the state.
  Picky() { declareInput("in"); }

private:
  void compute(const Arguments&) override
  {
    // A missing number counts as 0 and passes. So -1 throws, which the tests see as STATE_FAULT,
    // while 1 ends the computation normally.
    if (getNumberInput("in").value_or(0) < 0)
      LIRKA_THROW(aux::RangeException, "The number is negative.");
  }
};

/// Its state can be set from outside.
class Patient : public Step
{
public:
  using Step::setState;

private:
  // Nothing is computed, so that the states seen by the group are those which the test sets
  // through the published setState.
  void compute(const Arguments&) override {}
};
}

// Follows one element through renaming, copying and removal. The group must look it up by the name
// it has now: after the change to "total", the old key is free and the new one gives the same
// pointer.
TEST_F(Groups, keepElementsUnderTheirPresentNames)
{
  root->create("lirka.processing.steps.Sum", "sum");
  const ElementPtr sum = root->getElement(GroupPath("sum"));
  EXPECT_THROW(root->create("lirka.processing.steps.Sum", "sum"), proc::DuplicateNameException);
  sum->setName("total");
  EXPECT_FALSE(root->contains("sum"));
  EXPECT_EQ(sum, root->getElement(GroupPath("total")));
  // An empty name leaves the choice to the group, which takes the next free one, here "total 2".
  // The next check needs that name to be taken.
  EXPECT_EQ("total 2", root->duplicate("total", ""));
  EXPECT_THROW(sum->setName("total 2"), std::exception);
  // A refused renaming must leave the element as it was, or its own name and the one under which
  // the group finds it would differ.
  EXPECT_EQ("total", sum->getName());
  // The local pointer keeps the element alive after the removal, so that it can still be asked for
  // its group.
  root->remove(sum);
  EXPECT_FALSE(sum->getGroup());
  EXPECT_THROW(root->getElement(GroupPath("total")), aux::InvalidNameException);
}

// Guards against listing by the names given at creation. Of a, b and c, the first becomes d and
// the second goes. Sorted by present names that gives c, d; sorted by the former ones it would
// give d, c.
TEST_F(Groups, listTheirThreadsByPresentNames)
{
  const auto listNames = [this] {
    std::vector<std::string> names;
    for (const auto& thread : root->findAll<proc::LoopedTrigger>())
      names.push_back(thread->getName());
    return names;
  };
  for (const char* name : {"a", "b", "c"})
    root->create("lirka.processing.LoopedTrigger", name);
  root->getElement(GroupPath("a"))->setName("d");
  root->remove(root->getElement(GroupPath("b")));
  EXPECT_EQ((std::vector<std::string>{"c", "d"}), listNames());
}

// Both connections cross two group borders: value lies in the root, the step inside in
// outer.inner, and result in the root again. A change of the amplitude from its initial 1 to 5
// must therefore pass in and out.
TEST_F(Groups, passDataThroughNestedGroups)
{
  const GroupPtr outer = addGroup(root, "outer");
  const GroupPtr inner = addGroup(outer, "inner");
  const StepPtr value = addValue(root, "value");
  const StepPtr inside = addSum(inner, "inside");
  const StepPtr result = addSum(root, "result");
  connect(value, inside);
  connect(inside, result);
  EXPECT_EQ(1, valueOf(result));
  value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(5);
  EXPECT_EQ(5, valueOf(result));

  // Works from the two slots alone, although they belong to different groups. The return value
  // tells that there was a connection to cut, and the input of result must be empty afterwards.
  EXPECT_TRUE(Group::disconnectAcrossGroups(inside->getOutputSlot("sum"), result->getInputSlot("terms")));
  EXPECT_FALSE(result->getInput("terms"));
  outer->remove(inner);
  // The cast gives null both for an empty input and for one without a matrix, so either counts as
  // cut off. The step itself lives on through the local pointer.
  EXPECT_FALSE(boost::dynamic_pointer_cast<const aux::MatData>(inside->getInput("terms")));
}

// Moves the middle of the chain value, first, second, third. One connection then lies wholly
// within the group, while those at both ends must be led across its border.
TEST_F(Groups, moveElementsWithTheirConnections)
{
  const GroupPtr group = addGroup(root, "group");
  const StepPtr value = addValue(root, "value");
  const StepPtr first = addSum(root, "first"), second = addSum(root, "second"), third = addSum(root, "third");
  connect(value, first);
  connect(first, second);
  connect(second, third);
  group->add(std::list<ElementPtr>{first, second});
  EXPECT_EQ("group.second", second->getFullPath());
  EXPECT_EQ(1, valueOf(third));
  // The check before could pass with a value left over from the time before the move. A new
  // amplitude only arrives if the path is really still connected.
  value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(7);
  EXPECT_EQ(7, valueOf(third));
}

// The sources give 1 and 2, so the sum tells which connection is wrong: 1 means that b was lost, 2
// that a was lost, and 6 that both arrive twice.
TEST_F(Groups, keepEveryConnectionOfAMovedSelection)
{
  const GroupPtr group = addGroup(root, "group");
  const StepPtr a = addValue(root, "a", 1), b = addValue(root, "b", 2), sum = addSum(root, "sum");
  connect(a, sum);
  connect(b, sum);
  using Selection = std::list<ElementPtr>;
  // The selections differ in which ends of the connections move: both sources, a source with the
  // target, one source alone, or everything. Each round moves its selection back, so the next one
  // starts from the same arrangement.
  for (const Selection& selection : {Selection{a, b}, Selection{a, sum}, Selection{b}, Selection{a, b, sum}})
  {
    group->add(selection);
    EXPECT_EQ(3, valueOf(sum));
    root->add(selection);
    EXPECT_EQ(3, valueOf(sum));
  }
}

// Some moves are impossible: a group into itself, a group into one nested in it, and anything into
// a linked group. Whatever cannot move must stay where it was instead of dropping out of both
// places.
TEST_F(Groups, loseNothingThatCannotBeMoved)
{
  const GroupPtr outer = addGroup(root, "outer"), inner = addGroup(outer, "inner");
  const StepPtr sum = addSum(root, "sum");
  for (const GroupPtr& target : {outer, inner})
  {
    // Adding a single element reports the impossible move by an exception. Adding a list, as in
    // the next step, skips that element and moves the others.
    EXPECT_THROW(target->add(outer), InvalidObjectException);
    target->add(std::list<ElementPtr>{outer, sum});
    EXPECT_TRUE(root->contains("outer"));
    EXPECT_TRUE(target->contains("sum")) << "the rest moves";
    // Brings the sum back to the root, where the next round and the part with the linked groups
    // expect it.
    root->add(std::list<ElementPtr>{sum});
  }

  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  root->writeJson(file);
  // The root already has an "outer", so the test keeps the returned pointer instead of asking for
  // the group by that name.
  const auto linked = boost::dynamic_pointer_cast<Group>(root->createLinkedGroup("outer", file));
  // The group nested in the linked one must refuse as well, since it comes from the same file.
  for (const GroupPtr& target : {linked, linked->getElementAs<Group>("inner")})
  {
    target->add(std::list<ElementPtr>{sum});
    EXPECT_TRUE(root->contains("sum")) << "what is added to a linked group is not saved";
  }

  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  recorder->registerData(sum->getOutput("sum"), unit::Time::from_value(0.5), "sum[OUTPUT].sum");
  // Occupies the very path that the recording of the sum would get by the move. The recording then
  // has nowhere to go, but this must not hold up the element itself.
  recorder->registerData(boost::make_shared<aux::MatData>(), unit::Time::from_value(0.5), "outer.sum[OUTPUT].sum");
  outer->add(std::list<ElementPtr>{sum});
  EXPECT_TRUE(outer->contains("sum")) << "although its recording cannot go on";
  recorder->clear();
}

// Recordings are registered by data path, and this path contains the names of the element and of
// the groups around it. Each renaming or move must carry the entry along, from "group.sum" by way
// of "part.total" to "outer.part.total", with its interval unchanged.
TEST_F(Groups, keepRecordingsOfWhatIsMovedOrRenamed)
{
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  const GroupPtr group = addGroup(root, "group");
  const StepPtr sum = addSum(group, "sum");
  recorder->registerData(sum->getOutput("sum"), unit::Time::from_value(0.5),
                         sum->getOutputSlot("sum")->getDataPath().toString());
  // Asks for exactly one entry, so that an old path left beside the new one fails too. The
  // interval of 0.5 shows that the entry was carried over and not made anew with another setting.
  const auto isRecordedOnlyAs = [&](const std::string& path) {
    const auto registered = recorder->getRegisteredData();
    return registered.size() == 1 && registered.begin()->first == path && registered.begin()->second.value() == 0.5;
  };
  sum->setName("total");
  EXPECT_TRUE(isRecordedOnlyAs("group.total[OUTPUT].sum"));
  group->setName("part");
  EXPECT_TRUE(isRecordedOnlyAs("part.total[OUTPUT].sum"));
  addGroup(root, "outer")->add(std::list<ElementPtr>{group});
  EXPECT_TRUE(isRecordedOnlyAs("outer.part.total[OUTPUT].sum"));
  root->duplicate("outer", "copy");
  EXPECT_TRUE(isRecordedOnlyAs("outer.part.total[OUTPUT].sum")) << "a copy is not recorded";
  // The element goes together with the group around it, so its recording has to end although
  // nobody removed the step directly.
  root->remove(root->getElement("outer"));
  EXPECT_TRUE(recorder->getRegisteredData().empty());

  // The same for an output of the group itself. Its path holds two names that can change, that of
  // the group and that of the connector.
  const GroupPtr source = addGroup(root, "source");
  source->addConnector("out", false);
  const OwnedDataPtr output = source->getOutputSlot("out");
  recorder->registerData(output->getData(), unit::Time::from_value(0.5), output->getDataPath().toString());
  source->setName("origin");
  EXPECT_TRUE(isRecordedOnlyAs("origin[OUTPUT].out"));
  source->renameConnector("out", "way", false);
  EXPECT_TRUE(isRecordedOnlyAs("origin[OUTPUT].way"));

  const StepPtr inner = addSum(source, "sum");
  // From here on the output of the group shows the data of the step. The recording must stay with
  // the path of the group, even when the step that owns this data is renamed.
  source->connectSlots("sum.sum", "way.input");
  inner->setName("total");
  EXPECT_TRUE(isRecordedOnlyAs("origin[OUTPUT].way")) << "although it shows what the step puts out";
  recorder->clear();
}

// An output of a group shows the data of whatever is connected to it inside. The recorder holds
// data and not just a path, so it has to be given the new data whenever this connection changes.
TEST_F(Groups, recordWhatTheirOutputsShowByThen)
{
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  const GroupPtr group = addGroup(root, "group");
  group->addConnector("out", false);
  const OwnedDataPtr output = group->getOutputSlot("out");
  recorder->registerData(output->getData(), unit::Time::from_value(0.5), output->getDataPath().toString());
  // The second round matters: the recording must survive the disconnection and then follow to
  // another step.
  for (const char* name : {"first", "second"})
  {
    const StepPtr sum = addSum(group, name);
    group->connectSlots(std::string(name) + ".sum", "out.input");
    // Asks by the data of the step, not by a path, as only this shows that the recorder was
    // switched over.
    EXPECT_TRUE(recorder->isRegistered(sum->getOutput("sum"))) << name;
    group->disconnectSlots(std::string(name) + ".sum", "out.input");
  }
  // Following the output must replace the registered data. A further entry for every new source
  // would make this 3 or more.
  EXPECT_EQ(1u, recorder->getRegisteredData().size());
  recorder->clear();
}

TEST_F(Groups, endTheRecordingsOfWhatGoesThoughItIsConnectedToNothing)
{
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  // Registers a slot under its present path with the interval that the other tests use, whether it
  // is an input or an output.
  const auto record = [&](const DataSlotPtr& slot) {
    recorder->registerData(slot->getData(), unit::Time::from_value(0.5), slot->getDataPath().toString());
  };
  for (const bool isConnected : {false, true}) // Only then is there something to write.
  {
    GroupPtr architecture = createGroup();
    const GroupPtr group = addGroup(architecture, "group");
    // The input of the group leads to the sum from the start, but gets a source only in the second
    // round. The recorded slots thus exist without data first and with data then.
    group->addConnector("in", true);
    group->addConnector("out", false);
    const StepPtr sum = addSum(group, "sum"), other = addSum(architecture, "other");
    group->connectSlots("in.output", "sum.terms");
    connect(addValue(architecture, "value"), other);
    if (isConnected)
    {
      architecture->connectSlots("value.Gauss input", "group.in");
      group->connectSlots("sum.sum", "out.input");
    }
    // Three recordings begin here. Removing the other step leaves two, and the end of the
    // architecture leaves none.
    record(sum->getInputSlot("terms"));
    record(other->getInputSlot("terms"));
    record(group->getOutputSlot("out"));
    if (isConnected)
      recorder->start();
    other->setName("renamed");
    // The path of an input has to follow a renaming just as that of an output does.
    EXPECT_TRUE(recorder->isRegistered("renamed[INPUT].terms"));
    architecture->remove(other);
    EXPECT_EQ(2u, recorder->getRegisteredData().size());
    // The test still holds the inner group and the sum, so these objects outlive their root. Their
    // recordings must end with the architecture all the same, not only when the elements are
    // destroyed.
    architecture.reset();
    EXPECT_EQ(0u, recorder->getRegisteredData().size()) << "or the next file would hold them";
    recorder->stop();
  }
}

// Covers slots that vanish while their element stays, once through a parameter of a step and once
// through a removed connector. Removing the element would not show this.
TEST_F(Groups, endTheRecordingsOfSlotsThatGo)
{
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  const GroupPtr group = addGroup(root, "group");
  group->addConnector("in", true);
  addValue(root, "value");
  root->connectSlots("value.Gauss input", "group.in");
  root->create("lirka.processing.VectorToScalars", "step");
  const StepPtr step = stepOf(root, "step");
  // The casts give both slots the same type, which the braced list needs, as inputs and outputs
  // are of different classes.
  for (const DataSlotPtr& slot : {DataSlotPtr(group->getInputSlot("in")), DataSlotPtr(step->getOutputSlot("scalar 2"))})
    recorder->registerData(slot->getData(), unit::Time::from_value(0.5), slot->getDataPath().toString());
  // With two entries the scalars are numbered 0 and 1, so the recorded "scalar 2" goes. Of the two
  // recordings, that of the group's input remains.
  step->getParameterAs<aux::UIntParameter>("number of vector entries")->setValue(2);
  EXPECT_EQ(1u, recorder->getRegisteredData().size());
  group->removeConnector("in", true);
  EXPECT_EQ(0u, recorder->getRegisteredData().size()) << "or no program could read the file";
}

// Two threads run, one in the root and one in the nested group, but there is only one clock. If
// each of them pushed it on by its own time, it would reach 0.1 too early.
TEST_F(Groups, runByOneClock)
{
  const auto clock = aux::Singleton<aux::GlobalClock>::getInstance();
  root->setLoopMode(aux::LoopMode::RealDT);
  GroupPtr group = addGroup(root, "group");
  for (const GroupPtr& each : {root, group})
    each->create("lirka.processing.LoopedTrigger", "thread");
  // The clock may hold time from earlier runs. Unless it starts again, the loop below could end at
  // once and the measured duration would mean nothing.
  clock->reset();
  const auto begin = std::chrono::steady_clock::now();
  root->startTriggers(true);
  EXPECT_TRUE(group->getElementAs<LoopedTrigger>("thread")->isRunning());
  while (clock->getTime().value() < 0.1)
    std::this_thread::yield();
  const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - begin;
  // Only the lower bound is checked, since a busy machine can make the run longer. The missing
  // millisecond leaves room for rounding and for the moment between both measurements.
  EXPECT_GE(elapsed.count(), 0.099);

  // Held separately, so that the trigger can still be asked whether it runs after its group has
  // been removed.
  const auto inner = group->getElementAs<LoopedTrigger>("thread");
  addGroup(root, "other")->add(std::list<ElementPtr>{group});
  EXPECT_TRUE(inner->isRunning()) << "moving stops nothing";
  root->remove(root->getElement("other"));
  EXPECT_FALSE(inner->isRunning());
  group.reset();
  // Creates a root group and drops it at once. Neither its end nor that of the removed group may
  // stop the clock while this root still runs.
  createGroup();
  EXPECT_TRUE(clock->isRunning()) << "the architecture goes on without the group";
  root->stopTriggers(true);
  EXPECT_FALSE(clock->isRunning());
  root->setLoopMode(aux::LoopMode::FakeDT);
}

// The step named "a highest" keeps the largest sum it has seen. It must be reset only when the sum
// no longer contains the integral of the former run, or it would take up that high value again.
TEST_F(Groups, forgetTheFormerRunWhenTheyAreReset)
{
  // The names give the order: what keeps the highest value comes first, the integral behind the other term.
  root->create("lirka.processing.steps.OverTime", "a highest");
  const StepPtr value = addValue(root, "b"), sum = addSum(root, "sum");
  root->create("lirka.processing.steps.NumericalIntegration", "integral");
  connect(value, sum);
  root->connectSlots("b.Gauss input", "integral.input");
  root->connectSlots("integral.integration result", "sum.terms");
  root->connectSlots("sum.sum", "a highest.input");
  // The integral grows with each second of the constant input, so the sum rises above the 1 that
  // the constant alone contributes.
  for (int i = 0; i < 3; ++i)
    root->stepTriggers(unit::Time::from_value(1));
  EXPECT_LT(1, valueOf(sum));
  root->reset();
  const auto highest = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(root, "a highest")->getOutput("output"));
  // Nothing is stepped after the reset, so this is the value the reset itself left behind: 1 from
  // the constant plus 0 from the integral.
  EXPECT_EQ(1, highest->getData().at<float>(0));
}

TEST_F(Groups, beginAnewAfterAResetAsAfterLoading)
{
  // The noise is switched off because both runs are compared exactly. The size of 1 makes the
  // single number read below the whole output.
  const GroupPtr group = read(R"({
    "steps": {
      "lirka.dynamics.NeuralField": {"name": "field", "dimensionality": "1", "sizes": ["1"], "input noise gain": "0"},
      "lirka.processing.steps.Delay": {"name": "delay"}
    },
    "connections": [{"source": "field.sigmoided activation", "target": "delay.input"}]
  })");
  // Fetched once and read after each step, also after the reset. This relies on the step keeping
  // the same data object for its output.
  const auto delayed = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "delay")->getOutput("output"));
  const auto run = [&] {
    std::vector<float> values;
    for (int i = 0; i < 3; ++i)
    {
      group->stepTriggers(unit::Time::from_value(0.02));
      values.push_back(delayed->getData().at<float>(0));
    }
    return values;
  };
  const std::vector<float> first = run();
  // Makes sure that the values change during the run. Two runs of one constant would be equal
  // without telling anything about the reset.
  EXPECT_LT(first[0], first[1]);
  group->reset();
  EXPECT_EQ(first, run());
}

// The constant 1 must be in place before steps with a memory begin to remember. If one of them
// first saw 0, the change would show a jump and the smoothing would creep up towards 1.
TEST_F(Groups, beginAfterLoadingAsAfterAReset) // also steps that compute before the one that they follow
{
  root->create("lirka.processing.steps.NumericalDifferentiation", "change");
  root->create("lirka.processing.steps.NoopLooped", "decoupled");
  const StepPtr sum = addSum(root, "sum");
  root->connectSlots("decoupled.output", "change.input");
  root->connectSlots("sum.sum", "decoupled.input");
  connect(addValue(root, "constant"), sum);
  root->create("lirka.processing.steps.Delay", "delayed"); // It remembers what it has seen, though it has no thread.
  root->create("lirka.processing.steps.ExponentialSmoothing", "smoothed");
  root->connectSlots("decoupled.output", "delayed.input");
  root->connectSlots("delayed.output", "smoothed.input");
  // Goes through the written form, so the steps are set up as by opening a file and not in the
  // order in which the test connected them.
  const GroupPtr group = read(write(root));
  const auto smoothed = stepOf(group, "smoothed")->getOutput("forecast");
  // Read before the first step. The value of 1 has passed through the decoupling step, the delay
  // and the smoothing by loading alone.
  EXPECT_EQ(1, boost::dynamic_pointer_cast<const aux::MatData>(smoothed)->getData().at<float>(0));
  const auto change = stepOf(group, "change")->getOutput("differentiated result");
  for (int i = 0; i < 3; ++i)
  {
    group->stepTriggers(unit::Time::from_value(0.02));
    EXPECT_EQ(0, boost::dynamic_pointer_cast<const aux::MatData>(change)->getData().at<float>(0)) << i;
  }
}

// The two looped steps form a ring with the sum, so neither is clearly the first. The result of a
// reset must not depend on an accident such as the order of their addresses.
TEST_F(Groups, beginLoopsOfSeveralLoopedStepsAlikeWhereverTheseLieInMemory)
{
  const auto valueAfterReset = [](const GroupPtr& group, const std::vector<std::string>& names) {
    // The names come in opposite order in the two calls, which makes it likely that the steps lie
    // differently in memory, while the connections are the same.
    for (const std::string& name : names)
      group->create("lirka.processing.steps.NoopLooped", name);
    const StepPtr sum = addSum(group, "sum");
    connect(addValue(group, "constant"), sum);
    group->connectSlots("sum.sum", "first.input");
    group->connectSlots("first.output", "second.input");
    group->connectSlots("second.output", "sum.terms");
    group->reset();
    return valueOf(sum);
  };
  // The second call needs a group of its own, since the names are already taken in the root.
  EXPECT_EQ(valueAfterReset(root, {"first", "second"}), valueAfterReset(createGroup(), {"second", "first"}));
}

TEST_F(Groups, showWhatFollowsFromLoopedStepsAsSoonAsTheyAreRead)
{
  // The connections are listed against the flow of the data: the one from the sum to the last step
  // comes before the one that feeds the sum. What is shown after reading must not depend on this.
  const GroupPtr group = read(R"({
    "steps": {
      "lirka.dynamics.NeuralField": {"name": "field"},
      "lirka.processing.TransferFunction": {"name": "half"},
      "lirka.processing.steps.Sum": {"name": "sum"},
      "lirka.processing.steps.AddConstant": {"name": "last", "constant": "1"}
    },
    "connections": [
      {"source": "field.sigmoided activation", "target": "half.input"},
      {"source": "sum.sum", "target": "last.input"},
      {"source": "half.sigmoided output", "target": "sum.terms"}
    ]
  })");
  const auto last = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "last")->getOutput("output"));
  // The step named half gives 0.5 for the field's first output, the sum passes this on, and the
  // constant 1 is added. No time step is taken, so the value has to come from reading alone.
  EXPECT_EQ(1.5f, last->getData().at<float>(0));
}

// The data run from "b" through "c highest" to "a delay", against the order of the names.
// Resetting by name would give the delay the old maximum of 2 before that is cleared.
TEST_F(Groups, resetStepsAfterThoseBeforeThem)
{
  // The names give the order in which elements are listed.
  const StepPtr value = addValue(root, "b", 2);
  root->create("lirka.processing.steps.OverTime", "c highest");
  root->create("lirka.processing.steps.Delay", "a delay");
  // Stays without input on purpose, so that the last check can tell whether a reset still reports
  // steps that cannot compute.
  root->create("lirka.processing.StaticGain", "unconnected");
  root->connectSlots("b.Gauss input", "c highest.input");
  root->connectSlots("c highest.output", "a delay.input");
  // The highest value so far is 2. After the change to 1, only a proper reset can bring the
  // maximum down.
  value->getParameter("amplitude")->setNumber(1);
  root->reset();
  const auto shownBy = [this](const char* step) {
    return boost::dynamic_pointer_cast<const aux::MatData>(stepOf(root, step)->getOutput("output"))->getData();
  };
  EXPECT_EQ(1, shownBy("c highest").at<float>(0));
  // Makes the delay put out what it took in during the reset, which its output right after the
  // reset would not yet reveal.
  value->recompute();
  EXPECT_EQ(1, shownBy("a delay").at<float>(0)) << "not what it got before the reset";
  EXPECT_EQ(1u, root->getTriggerablesInErrorStateCount()) << "a step still lacks its input";
}

/// Such as the highest smoothed activation of each trial.
TEST_F(Groups, leaveNothingOfTheFormerRunBehindStepsThatDecoupleOrSmooth)
{
  // The two classes call their outputs by different names, hence the pairs. The rest of the
  // architecture is the same for both.
  for (const auto& [classId, output] :
       std::map<std::string, std::string>{{"ExponentialSmoothing", "forecast"}, {"NoopLooped", "output"}})
  {
    // The name of the step in between sorts before "field", so a reset in the order of names would
    // reach it while the field still shows its old activation.
    const GroupPtr group = read(R"({
      "steps": {
        "lirka.dynamics.NeuralField": {"name": "field", "dimensionality": "0", "input noise gain": "0"},
        "lirka.processing.steps.)"
                                + classId + R"(": {"name": "a step before the field"},
        "lirka.processing.steps.OverTime": {"name": "highest"}
      },
      "connections": [{"source": "field.sigmoided activation", "target": "a step before the field.input"},
                      {"source": "a step before the field.)"
                                + output + R"(", "target": "highest.input"}]
    })");
    const StepPtr stimulus = addValue(group, "stimulus", 8);
    group->connectSlots("stimulus.Gauss input", "field.input");
    // A trial is 50 steps of 0.02, that is 1 second. It returns the maximum over the whole trial,
    // so one single leftover value is enough to show up.
    const auto runTrial = [&group = group] {
      for (int i = 0; i < 50; ++i)
        group->stepTriggers(unit::Time::from_value(0.02));
      const auto highest = stepOf(group, "highest")->getOutput("output");
      return boost::dynamic_pointer_cast<const aux::MatData>(highest)->getData().at<float>(0);
    };
    EXPECT_LT(0.9, runTrial()) << classId;
    stimulus->getParameter("amplitude")->setNumber(0);
    group->restart();
    // Without a stimulus the field stays low. Had the step in between kept the activation of the
    // former trial, the maximum would be above 0.9 again from the start.
    EXPECT_GT(0.1, runTrial()) << classId;
  }
}

// The sum feeds a step that leads back into the sum. A reset has to cut this circle somewhere, or
// the value accumulated in the former run would keep itself alive.
TEST_F(Groups, beginAnewAlsoWhereStepsFeedThemselves)
{
  for (const auto& [classId, output] :
       std::map<std::string, std::string>{{"ExponentialSmoothing", "forecast"}, {"NoopLooped", "output"}})
  {
    const GroupPtr group = createGroup();
    const StepPtr sum = addSum(group, "sum");
    connect(addValue(group, "value"), sum);
    group->create("lirka.processing.steps." + classId, "back");
    group->connectSlots("sum.sum", "back.input");
    group->connectSlots("back." + output, "sum.terms");
    // Notes the sum before the first step and after each of the three, then restarts the group.
    // The restart belongs to the trial, so the next call finds whatever it leaves behind.
    const auto runTrial = [&group = group, &sum] {
      std::vector<double> values{valueOf(sum)};
      for (int i = 0; i < 3; ++i)
      {
        group->stepTriggers(unit::Time::from_value(0.02));
        values.push_back(valueOf(sum));
      }
      group->restart();
      return values;
    };
    const std::vector<double> first = runTrial();
    // The feedback must have raised the sum, since otherwise the comparison of both trials would
    // hold even if nothing were reset.
    EXPECT_LT(first.front(), first.back()) << classId;
    EXPECT_EQ(first, runTrial()) << classId;
  }
}

// In each layer the sum feeds the state, the state its leak, and the leak the sum. The size thus
// circulates in the loop and cannot change by itself when the stimulus does.
TEST_F(Groups, letLoopsFollowAnotherSizeWithTheNextReset) // as that of a leaky integrator's stimulus
{
  const StepPtr stimulus = addValue(root, "stimulus");
  const auto sizes = stimulus->getParameterAs<aux::UIntVectorParameter>("sizes");
  sizes->setValue({5});
  StepPtr source = stimulus;
  for (const std::string layer : {"first ", "second "})
  {
    const StepPtr sum = addSum(root, layer + "sum");
    connect(source, sum);
    root->create("lirka.processing.steps.NumericalIntegration", layer + "state");
    root->create("lirka.processing.StaticGain", layer + "leak");
    root->connectSlots(layer + "sum.sum", layer + "state.input");
    root->connectSlots(layer + "state.integration result", layer + "leak.input");
    root->connectSlots(layer + "leak.output", layer + "sum.terms");
    // The sum of the first layer drives the second one, so a new size has to get through two loops
    // one after the other.
    source = sum;
  }
  sizes->setValue({6});
  // The first sum gets 6 entries from the stimulus but still 5 from its leak. It is the one step
  // in trouble, as the second layer is not handed the new size yet.
  EXPECT_EQ(1u, root->getTriggerablesInErrorStateCount()) << "The sum cannot add up both sizes.";
  root->reset();
  EXPECT_EQ(0u, root->getTriggerablesInErrorStateCount());
  const auto state = stepOf(root, "second state")->getOutput("integration result");
  // Looks at the state farthest from the stimulus. It must have the new size and hold zeros, even
  // though the loop before it had to be resized first.
  EXPECT_TRUE(
    equalMatrices(cv::Mat::zeros(6, 1, CV_32F), boost::dynamic_pointer_cast<const aux::MatData>(state)->getData()));
}

TEST_F(Groups, recordNothingOfTheFormerRunWithTheTimeOfTheNext)
{
  // Counts how often it is cloned, which is how the test notices that the recorder takes a sample.
  struct CountedData : aux::MatData
  {
    aux::DataPtr clone() const override
    {
      ++samples;
      return MatData::clone();
    }
    // Mutable because clone is const, and atomic because samples are taken on another thread while
    // this one sleeps in reset.
    mutable std::atomic<int> samples{0};
  };
  struct SlowToReset : Step
  {
    void compute(const Arguments&) override {}
    // Stays in the reset for 50 ms while a sample would be due every millisecond. Any sample taken
    // in this time would put values of the former run beside the time of the new one.
    void reset() override
    {
      const int before = data->samples;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      samplesMeanwhile = data->samples - before;
    }
    const boost::shared_ptr<CountedData> data = boost::make_shared<CountedData>();
    // Starts at -1, so that the expected 0 also proves that the reset was run.
    int samplesMeanwhile = -1;
  };
  const auto step = boost::make_shared<SlowToReset>();
  root->add(step, "slow");
  root->setLoopMode(aux::LoopMode::RealDT);
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  // Registers the data directly, under a path of its own, since the step declares no output for
  // it.
  recorder->registerData(step->data, unit::Time::from_value(0.001), "data");
  recorder->start();
  root->restart();
  EXPECT_EQ(0, step->samplesMeanwhile);
  const int before = step->data->samples;
  // The recording must only pause for the reset. A new sample has to come afterwards, without the
  // test starting the recorder again.
  EXPECT_TRUE(waitFor([&] { return step->data->samples > before; }));
  recorder->stop();
  recorder->clear();
  root->setLoopMode(aux::LoopMode::FakeDT);
}

// The state begins at 3 and the leak turns it into -3, while the smoothed input gives 1. The
// change therefore has to be -2 right after a restart; a loop begun with an empty state would give
// 1.
TEST_F(Groups, beginLoopsWithTheStatesInThem) // also where something smooth leads into the loop
{
  const GroupPtr group = read(R"({
    "steps": {
      "lirka.processing.steps.ExponentialSmoothing": {"name": "smooth"},
      "lirka.processing.steps.Sum": {"name": "change"},
      "lirka.processing.StaticGain": {"name": "leak", "gain factor": "-1"},
      "lirka.processing.steps.NumericalIntegration": {"name": "state"}
    },
    "connections": [{"source": "smooth.forecast", "target": "change.terms"},
                    {"source": "leak.output", "target": "change.terms"},
                    {"source": "state.integration result", "target": "leak.input"},
                    {"source": "change.sum", "target": "state.input"}]
  })");
  addValue(group, "value", 1);
  addValue(group, "initial", 3);
  group->connectSlots("value.Gauss input", "smooth.input");
  group->connectSlots("initial.Gauss input", "state.initial state (optional)");
  // Drives the state and the smoothing away from where they began, so that the restart has
  // something to undo.
  for (int i = 0; i < 5; ++i)
    group->stepTriggers(unit::Time::from_value(0.02));
  group->restart();
  EXPECT_EQ(1 - 3, valueOf(stepOf(group, "change"))) << "The first step would lead elsewhere.";
}

// One thread restarts the group while another starts its triggers. The lock on the clock's cycle
// holds up whatever needs it, so that both calls overlap before either can go on.
TEST_F(Groups, endAResetAlsoWhenTheyAreStartedMeanwhile)
{
  root->create("lirka.processing.LoopedTrigger", "thread");
  // Taken before the other thread exists. Otherwise the restart could be over before the triggers
  // are started, and nothing would overlap.
  std::unique_lock<std::shared_timed_mutex> cycle(aux::globalClock()->getCycleMutex());
  std::atomic<bool> hasEnded{false};
  std::thread reset([&] {
    root->restart();
    hasEnded = true;
  });
  const auto letOthersWait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(20)); }; // They mostly do then.
  letOthersWait();
  // Comes from this thread, which holds the cycle mutex itself. The lock is released only after
  // the other side has had time to meet the started triggers.
  root->startTriggers(true);
  letOthersWait();
  cycle.unlock();
  if (!waitFor([&] { return hasEnded.load(); }))
    std::abort(); // Nobody could end the threads any more.
  reset.join();
  root->stopTriggers(true);
}

// The chain runs c, a, d, b, so neither the order of the names nor its reverse fits the flow of
// the data. A step that computes before its predecessor would have to do so again.
TEST_F(Groups, letEachStepOfAChainComputeOnceWhenTheyAreReset)
{
  std::vector<boost::shared_ptr<Counter>> chain;
  for (const char* name : {"c", "a", "d", "b"})
  {
    chain.push_back(boost::make_shared<Counter>());
    root->add(chain.back(), name);
    // The new step is already the last entry, so its predecessor is the one at size minus 2. The
    // first step gets no input.
    if (chain.size() > 1)
      Group::connectAcrossGroups(chain[chain.size() - 2]->getOutputSlot("out"), chain.back()->getInputSlot("in"));
  }
  // Adding and connecting the steps may already have made them compute. The counts are cleared so
  // that they show the reset alone.
  for (const auto& step : chain)
    step->computations = 0;
  root->reset();
  for (const auto& step : chain)
    EXPECT_EQ(1, step->computations) << step->getName();
}

// A step that cannot compute carries an annotation with the reason. Running threads must not wipe
// it out, so it is compared before, during and after a run.
TEST_F(Groups, goOnTellingWhatKeepsTheirStepsFromComputingOnceTheyHaveRun)
{
  root->create("lirka.processing.Group", "group");
  const auto group = root->getElementAs<Group>(GroupPath("group"));
  group->create("lirka.dynamics.NeuralField", "field"); // lets the thread lead the group
  group->create("lirka.processing.StaticGain", "unconnected");
  group->create("lirka.processing.sources.GaussInput", "constant");
  group->create("lirka.processing.Projection", "unmapped");
  group->connectSlots("constant.Gauss input", "unmapped.input");
  // Makes the step without input try to compute, so that it has a reason to show before the
  // reasons are noted below.
  stepOf(group, "unconnected")->recompute();
  std::map<StepPtr, std::string> reasons;
  for (const char* name : {"unconnected", "unmapped"})
    reasons[stepOf(group, name)] = stepOf(group, name)->getStateAnnotation();
  // Compares the texts and the number of elements in trouble as the root counts it, which must
  // include those in the nested group.
  const auto expectSameReasons = [&] {
    for (const auto& [step, reason] : reasons)
      EXPECT_EQ(reason, step->getStateAnnotation()) << step->getName();
    EXPECT_EQ(2u, root->getTriggerablesInErrorStateCount());
  };
  expectSameReasons();
  root->startTriggers(true);
  // Once the field has computed, a thread has really been through the group. Checking right after
  // the start might only show the state from before.
  ASSERT_TRUE(waitFor([&] { return stepOf(group, "field")->hasComputedSinceReset(); }));
  expectSameReasons();
  root->stopTriggers(true);
  expectSameReasons();
}

// The faulty step hangs on a constant, which is not recomputed by the running thread as a looped
// step is. The correction must therefore reach it both during a run and after one.
TEST_F(Groups, letAStepGoOnOnceItsConstantInputIsMended)
{
  const GroupPtr group = addGroup(root, "group");
  const auto picky = boost::make_shared<Picky>();
  group->add(picky, "picky");
  const StepPtr number = addValue(group, "number", -1);
  group->connectSlots("number.Gauss input", "picky.in");
  group->create("lirka.dynamics.NeuralField", "field"); // lets the thread lead the group
  for (const bool isMendedDuringRun : {true, false})
  {
    number->getParameter("amplitude")->setNumber(-1);
    // Sends the changed amplitude on to the picky step now, so that its state can be checked right
    // away.
    number->recompute();
    ASSERT_EQ(Triggerable::STATE_FAULT, picky->getState());
    root->startTriggers(true);
    ASSERT_TRUE(waitFor([&] { return stepOf(group, "field")->hasComputedSinceReset(); }));
    // In the second round the run is over before the input is mended, so no thread can help the
    // step out of its fault.
    if (!isMendedDuringRun)
      root->stopTriggers(true);
    EXPECT_EQ(Triggerable::STATE_FAULT, picky->getState()) << "It still cannot compute.";
    number->getParameter("amplitude")->setNumber(1);
    number->recompute();
    EXPECT_EQ(Triggerable::STATE_ACTIVE, picky->getState()) << isMendedDuringRun;
    root->stopTriggers(true);
  }
}

// A start can be interrupted by events of the program, among them some that the stop just before
// may have left in the queue. These must not halt the clock of the new run.
TEST_F(Groups, letTheClockRunWhenTheyStartAgainAtOnce)
{
  /// Starts slowly, while the program goes on with other things.
  class Slow : public Step
  {
  public:
    Slow() : Step(true) {}

  private:
    // Handles waiting Qt events in the middle of the start, which makes the overlap certain
    // instead of a matter of timing.
    void onStart() override { QCoreApplication::processEvents(); }
    void compute(const Arguments&) override {}
  };
  root->add(boost::make_shared<Slow>(), "slow");
  root->setLoopMode(aux::LoopMode::RealDT);
  // Only the second round starts right after a stop, which is the case in question. The first one
  // has no former run behind it.
  for (int i = 0; i < 2; ++i)
  {
    root->startTriggers(true);
    EXPECT_TRUE(aux::globalClock()->isRunning()) << "or the time stands still";
    root->stopTriggers(true);
    EXPECT_FALSE(aux::globalClock()->isRunning());
  }
  root->setLoopMode(aux::LoopMode::FakeDT);
}

// Listeners of the root hear of its own trigger connections. When they are called, the connection
// must already be as announced, and the element must be found in the root by its bare name.
TEST_F(Groups, announceTriggerConnectionsAsTheyAre)
{
  const GroupPtr group = addGroup(root, "group");
  root->create("lirka.dynamics.NeuralField", "field");
  group->create("lirka.dynamics.NeuralField", "inner");
  root->create("lirka.processing.LoopedTrigger", "slow");
  const auto slow = root->getElementAs<LoopedTrigger>("slow");
  // Made before anyone listens, and to a step in the nested group. This connection must go
  // silently when that step is removed below.
  root->connectTrigger(slow, group->getElementAs<Triggerable>("inner"));
  int changes = 0;
  // Disconnects by itself at the end of the test. It is declared after the counter that the
  // callback changes, so it goes before that counter does.
  const boost::signals2::scoped_connection connection = root->connectToTriggerConnectionChangedSignal(
    [&](const TriggerPtr& trigger, const TriggerablePtr& triggerable, bool isAdded) {
      ++changes;
      EXPECT_EQ(isAdded, trigger->isListener(triggerable));
      const auto element = boost::dynamic_pointer_cast<Element>(triggerable);
      // Looking up a step of the nested group this way would throw, as the root has no element
      // called "inner". The removal further down would then fail.
      EXPECT_EQ(element, root->getElement(element->getName())) << "as the editor finds its item";
    });
  root->connectTrigger(slow, root->getElementAs<Triggerable>("field"));
  // Connecting the field to another trigger gives two announcements: one that it has left the
  // default thread and one that it has come to the new one.
  EXPECT_EQ(2, changes) << "gone from the default thread, and added";
  EXPECT_NO_THROW(group->remove(group->getElement("inner")));
  // Two listeners were connected to this trigger. With the inner step gone, the field alone
  // remains.
  EXPECT_EQ(1u, slow->getTriggerCount());
}

// What was chosen for a group must outlast changes to its contents. Removing a source outside, or
// taking the looped step out and putting it back, must not return the group to the default thread.
TEST_F(Groups, comeBackAsTheyWereToTheirTriggersAndRecordings)
{
  const GroupPtr group = addGroup(root, "group");
  group->create("lirka.dynamics.NeuralField", "field");
  const auto field = group->getElementAs<Step>("field");
  root->create("lirka.processing.LoopedTrigger", "own");
  root->connectTrigger(root->getElementAs<Trigger>("own"), group);
  const StepPtr value = addValue(root, "value");
  Group::connectAcrossGroups(value->getOutputSlot("Gauss input"), field->getInputSlot("input"));
  // Cuts a connection that crosses the border of the group. This may make the group look for its
  // trigger anew, which must not undo the choice made above.
  root->remove(value);
  EXPECT_EQ("own", group->getLoopedTrigger()->getName()) << "although a source has gone";

  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->clear();
  const OwnedDataPtr output = field->getOutputSlot("sigmoided activation");
  recorder->registerData(output->getData(), unit::Time::from_value(0.5), output->getDataPath().toString());
  // The local pointers keep the step and its slot alive, so the same objects come back below and
  // their recording can be resumed.
  group->remove(field);
  EXPECT_TRUE(recorder->getRegisteredData().empty());
  group->add(field);
  EXPECT_EQ("own", group->getLoopedTrigger()->getName());
  EXPECT_EQ(1u, recorder->getRegisteredData().count(output->getDataPath().toString()));
  recorder->clear();
}

// The copy must bring its steps, their connections, parameter values and comment along. The value
// 6 in the copied sum needs the copied source as well as the connection to it.
TEST_F(Groups, duplicateWithAllThatIsInside)
{
  const GroupPtr group = addGroup(root, "group");
  const StepPtr sum = addSum(group, "sum");
  connect(addValue(group, "value", 6), sum);
  group->create("lirka.dynamics.NeuralField", "field");
  group->setCommentString("why it is there");
  ASSERT_EQ("group 2", root->duplicate("group", ""));
  const auto copy = root->getElementAs<Group>("group 2");
  EXPECT_EQ(6, valueOf(stepOf(copy, "sum")));
  EXPECT_EQ("why it is there", copy->getCommentString());
  EXPECT_FALSE(copy->contains("default thread")) << "only a root drives its looped steps itself";
  // The copy holds a looped step and so needs a trigger. It has to be connected to the default
  // thread of the root, since it has none of its own.
  EXPECT_TRUE(root->getElementAs<LoopedTrigger>("default thread")->isListener(copy));
  EXPECT_THROW(root->duplicate("nothing", ""), aux::InvalidNameException);
}

TEST_F(Groups, findNewNamesLikePeopleWould)
{
  for (const char* name : {"Sum", "Sum 3", "camera"})
    root->create("lirka.processing.steps.Sum", name);
  struct Case
  {
    const char* wanted;
    const char* given;
  };
  // A name that is free stays, apart from a space put between its words. For a taken one, a number
  // at its end is dropped and counting begins at 2: "Sum 3" becomes "Sum", then "Sum 2", which is
  // still free.
  for (const Case& row : {Case{"Gauss", "Gauss"},
                          {"Sum", "Sum 2"},
                          {"Sum 3", "Sum 2"},
                          {"camera", "camera 2"},
                          {"NeuralField", "Neural Field"}})
    EXPECT_EQ(row.given, root->getUniqueIdentifier(row.wanted)) << row.wanted;
}

// A refused connection must leave nothing behind, and a group must keep its hands off connections
// between elements that are not its own.
TEST_F(Groups, refuseWhatCannotBeConnected)
{
  root->create("lirka.processing.steps.Sum", "sum");
  root->create("lirka.processing.steps.Sum", "other");
  EXPECT_ANY_THROW(root->connectSlots("sum.nothing", "other.terms"));
  EXPECT_ANY_THROW(root->connectSlots("nobody.sum", "other.terms"));
  root->connectSlots("sum.sum", "other.terms");
  EXPECT_THROW(root->connectSlots("sum.sum", "other.terms"), proc::DuplicateConnectionException);
  // The second attempt failed, so the connection is still listed once and not twice.
  EXPECT_EQ(1u, root->getDataConnections().size());

  const GroupPtr group = addGroup(root, "group");
  const OwnedDataPtr output = stepOf(root, "sum")->getOutputSlot("sum");
  const ExternalDataPtr input = stepOf(root, "other")->getInputSlot("terms");
  // Both slots exist and are even connected, but their steps lie in the root. Asked for them, the
  // nested group has to refuse instead of acting on the connections of its parent.
  EXPECT_THROW(group->connectSlots(output, input), aux::InvalidNameException);
  EXPECT_THROW(group->disconnectSlots(output, input), proc::MissingConnectionException);
  // Removing a step that is not in the group does nothing. In particular it must not cut the
  // connections that the step has elsewhere.
  EXPECT_NO_THROW(group->remove(stepOf(root, "sum")));
  EXPECT_TRUE(root->isConnected("sum.sum", "other.terms")) << "these connections are no business of the group";
  EXPECT_EQ(1u, root->getElementAs<Step>(GroupPath("other"))->getInputSlot("terms")->getDataCount());
}

// The gain takes one input, so the second source displaces the first, though both connections
// remain. The sum gets the first source directly and adds what comes from the gain.
TEST_F(Groups, giveASingleInputBackToTheSourceThatAnotherOneDisplaced)
{
  const StepPtr sum = addSum(root, "sum");
  addValue(root, "first", 1);
  addValue(root, "second", 2);
  root->create("lirka.processing.StaticGain", "gain");
  connect(stepOf(root, "first"), sum); // which must not get it twice
  for (const char* source : {"first.Gauss input", "second.Gauss input"})
    root->connectSlots(source, "gain.input");
  root->connectSlots("gain.output", "sum.terms");
  // 1 comes directly from the first source and 2 through the gain, which now follows the second
  // source.
  EXPECT_EQ(3, valueOf(sum));
  root->disconnectSlots("second.Gauss input", "gain.input");
  // The gain is back with the first source, so the sum is 1 + 1. If the first source were handed
  // out again to all its targets, the sum could get it twice and show 3.
  EXPECT_EQ(2, valueOf(sum));
  root->disconnectSlots("first.Gauss input", "gain.input");
  EXPECT_FALSE(stepOf(root, "gain")->getInput("input"));
}

// Paths are built from the names between a group and an element. The same name may occur in
// several groups, here "sum", so searches can give more than one element.
TEST_F(Groups, findElementsByTheirPaths)
{
  const GroupPtr group = addGroup(root, "group");
  addSum(group, "sum");
  addSum(root, "sum");
  std::string paths;
  for (const GroupPath& path : root->listAllElementPaths(GroupPath()))
    paths += path.toString() + " ";
  // Each group is followed by its contents before the next element of the same level comes.
  EXPECT_EQ("group group.sum sum ", paths);
  EXPECT_EQ("group.sum", root->findPath(group->getElement("sum")));
  EXPECT_EQ("", group->findPath(root->getElement("sum")));
  EXPECT_EQ(2u, root->findElementsAcrossGroupsFullName("sum").size());
  // The letter occurs in "group", "group.sum" and "sum". The group itself matches, so the step in
  // it is left out and two remain.
  EXPECT_EQ(2u, root->findElementsAcrossGroupsContainsString("u").size()) << "a group that matches is not searched";
  EXPECT_FALSE(root->nameExists("sum.sum"));
  // The default thread does not exist yet, as nothing looped has been added. The second path leads
  // through a step, which cannot contain anything.
  for (const char* path : {"default trigger", "sum.sum", "group.nothing", "nothing"})
    EXPECT_THROW(root->getElement(path), aux::InvalidNameException) << path;
  // A looped step, even one in a nested group, makes the root create its default thread, which the
  // older name must then find too.
  group->create("lirka.dynamics.NeuralField", "field");
  EXPECT_EQ(root->getElement("default thread"), root->getElement("default trigger")) << "as older files call it";
}

// A link lets one parameter follow another. It has to hold across group borders, through saving
// and reading, and when its ends are moved one at a time.
TEST_F(Groups, linkParametersOfTheirElements)
{
  const StepPtr a = addValue(root, "a"), b = addValue(root, "b");
  const auto amplitude = [](const StepPtr& step) { return step->getParameterAs<aux::DoubleParameter>("amplitude"); };
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setSource(amplitude(a));
  link->setTarget(amplitude(b));
  root->addParameterLink(a, b, link);
  amplitude(a)->setValue(4);
  EXPECT_EQ(4, amplitude(b)->getValue());
  for (const GroupPtr& place : {addGroup(root, "group"), root}) // in, and out again
  {
    place->add(std::list<ElementPtr>{b});
    // Reads the links back from text and tests them on the copy, so a link that works only in
    // memory does not pass.
    const GroupPtr reread = read(write(root));
    amplitude(stepOf(reread, "a"))->setValue(5);
    // The full path is "group.b" in the first round and "b" in the second, so the same line finds
    // the step in both places.
    EXPECT_EQ(5, amplitude(stepOf(reread, b->getFullPath()))->getValue());
  }
  const GroupPtr group = root->getElementAs<Group>(GroupPath("group"));
  // With both ends inside, the link belongs to the group itself. It then goes along when the group
  // is copied or saved alone.
  group->add(std::list<ElementPtr>{a, b});
  EXPECT_EQ(1, group->getParameterLinks().size()) << "else copies of the group would lack it";
  // Takes one end of the link away. Writing has to cope with this, as a link that names a missing
  // element could not be written.
  group->remove(a);
  EXPECT_NO_THROW(write(root)) << "the architecture must still be saved";
}

// Linking two lists makes their common entries equal but must not cut the longer one or extend the
// shorter one. This is checked in both directions, and again after saving and reading.
TEST_F(Groups, keepAllEntriesOfLinkedListsOfDifferentLengths)
{
  const struct
  {
    const char* classId;
    const char* count;
    const char* list;
  } cases[] = {{"lirka.processing.ConstVector", "number of vector entries", "entries"},
               {"lirka.dynamics.HebbianConnection", "source dimension", "source sizes"},
               {"lirka.processing.Projection", "output dimensionality", "output dimension sizes"}};
  for (const auto& [classId, count, list] : cases)
    for (const bool isLongFirst : {true, false})
    {
      const GroupPtr group = createGroup();
      for (const char* name : {"long", "short"})
        group->create(classId, name);
      const StepPtr longer = stepOf(group, "long"), shorter = stepOf(group, "short");
      // The flags serve as indices: when the long one comes first, 0 picks it as the source and 1
      // picks the short one as the target. Otherwise they change places.
      StepPtr ends[] = {longer, shorter};
      // Gives the long list 2 entries, while the other step keeps its single one. This is where
      // the expected lengths 2 and 1 come from.
      longer->getParameterAs<aux::UIntParameter>(count)->setValue(2);
      const auto link = boost::make_shared<aux::DirectParameterLink>();
      link->postConstructor();
      link->setLinkedParameters(ends[!isLongFirst]->getParameter(list), ends[isLongFirst]->getParameter(list));
      group->addParameterLink(ends[!isLongFirst], ends[isLongFirst], link);
      // The length is taken from what the parameter writes into a node, so it counts the entries
      // that would be saved. The list's name is captured by a copy, as C++17 does not let lambdas
      // capture structured bindings directly.
      const auto lengths = [list = list](const GroupPtr& of) {
        aux::ConfigurationNode longList, shortList;
        stepOf(of, "long")->getParameter(list)->writeToNode(longList);
        stepOf(of, "short")->getParameter(list)->writeToNode(shortList);
        return std::make_pair(longList.get_child(list).size(), shortList.get_child(list).size());
      };
      const std::pair<size_t, size_t> expected(2, 1);
      EXPECT_EQ(expected, lengths(group)) << classId;
      EXPECT_EQ(expected, lengths(read(write(group)))) << classId;
    }
}

// The picture has two bounds and the vector one, so the link can only share the first. The second
// bound of the picture, 17, must survive in both directions.
TEST_F(Groups, keepAllBoundsOfLinkedSlicesOfAPictureAndAVector)
{
  using Bounds = aux::UIntVectorParameter;
  for (const bool isVectorFirst : {true, false})
  {
    const GroupPtr group = createGroup();
    for (const std::string name : {"picture", "vector"})
    {
      group->create("lirka.processing.sources.GaussInput", name);
      group->create("lirka.processing.MatrixSlice", "part of " + name);
    }
    // Set before the slices are connected, so that the slice of this source is given a vector from
    // the beginning.
    stepOf(group, "vector")->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(1);
    for (const std::string name : {"picture", "vector"})
      group->connectSlots(name + ".Gauss input", "part of " + name + ".matrix");
    const StepPtr ofPicture = stepOf(group, "part of picture"), ofVector = stepOf(group, "part of vector");
    ofPicture->getParameterAs<Bounds>("range upper")->setValue({13, 17});
    ofVector->getParameterAs<Bounds>("range upper")->setValue(0, 9);
    const StepPtr source = isVectorFirst ? ofVector : ofPicture, target = isVectorFirst ? ofPicture : ofVector;
    const auto link = boost::make_shared<aux::DirectParameterLink>();
    link->postConstructor();
    link->setLinkedParameters(source->getParameter("range upper"), target->getParameter("range upper"));
    group->addParameterLink(source, target, link);
    // The source of the link decides. From the vector, the picture gets 9 and shows 9, 17; from
    // the picture, the vector gets 13.
    const unsigned int shared = isVectorFirst ? 9 : 13;
    // The same is expected of the reread group, where the link is set up while the parameters are
    // being loaded.
    for (const GroupPtr& present : {group, read(write(group))})
    {
      const auto boundsOf = [&](const char* name) {
        return stepOf(present, name)->getParameterAs<Bounds>("range upper")->getValue();
      };
      EXPECT_EQ((std::vector<unsigned int>{shared, 17}), boundsOf("part of picture"));
      EXPECT_EQ(std::vector<unsigned int>{shared}, boundsOf("part of vector"));
    }
  }
}

// The group holds a link whose source is a parameter of the group itself. If the link held the
// group in turn, both would keep each other alive and the group would never end.
TEST_F(Groups, endAlthoughTheyLinkParametersOfTheirOwn)
{
  GroupPtr group = createGroup();
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setSource(group->getParameter("time factor"));
  link->setTarget(addValue(group, "value")->getParameter("amplitude"));
  group->addParameterLink(group, group->getElement("value"), link);
  // Replaces the group by its reread copy. The local link still refers to the parameters of the
  // first group, so it cannot disturb the check on this one.
  group = read(write(group));
  group->setTimeFactor(3);
  EXPECT_EQ(3, stepOf(group, "value")->getParameterAs<aux::DoubleParameter>("amplitude")->getValue());
  // Observes the group without owning it. Once the last shared pointer is gone it expires, unless
  // some circle of pointers is left.
  const GroupWeakPtr former = group;
  group.reset();
  EXPECT_TRUE(former.expired());
}

// Stored data are found again by the path of their element. Entries that no longer fit must be
// reported, but must not keep the rest from being loaded.
TEST_F(Groups, keepStoredDataByPath)
{
  const auto build = [](const GroupPtr& architecture) {
    const StepPtr sum = addSum(addGroup(architecture, "group"), "sum");
    sum->getOutputSlot("sum")->setSerializable(true);
    // Gives the output data without its const, so that the test can write learned values into it
    // as the step would.
    return boost::const_pointer_cast<aux::MatData>(
      boost::dynamic_pointer_cast<const aux::MatData>(sum->getOutput("sum")));
  };
  // The second number is tiny, so it would turn into 0 if it were stored with a few fixed
  // decimals.
  const cv::Mat learned = (cv::Mat_<float>(1, 2) << 0.1f, 1e-9f);
  build(root)->setData(learned);
  addSum(root, "stores nothing");
  aux::ConfigurationNode stored;
  root->writeData(stored);
  // Only the step whose slot was marked as serializable leaves an entry. The other sum and the
  // group itself add nothing.
  EXPECT_EQ(1u, stored.size());
  // The misfitting entries are put in front, so they are met before the good data. Reading that
  // stopped at the first problem would not reach the learned matrix.
  stored.push_front({"an element that is gone", aux::ConfigurationNode()});
  stored.get_child("group.sum").push_front({"INPUT", parse(R"({"terms": "data for an input that is not connected"})")});
  stored.push_front({"misfit", parse(R"({"INPUT": {"terms": "data for an input that is not connected"}})")});

  const GroupPtr other = createGroup();
  const auto data = build(other);
  addSum(other, "misfit");
  EXPECT_THROW(other->readData(stored), ArchitectureLoadingException);
  // The exception comes although this matrix has been loaded, so it must be thrown only after
  // everything has been tried.
  EXPECT_TRUE(equalMatrices(learned, data->getData()));
}

// Takes a group and a step from a file into an architecture that already has elements of the same
// names. The copies get new names, keep their settings, and can be connected from outside.
TEST_F(Groups, importFromOtherFiles)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  const GroupPtr part = addGroup(root, "part");
  connect(addValue(root, "value", 8), addSum(part, "sum"));
  connect(stepOf(part, "sum"), addSum(part, "result"));
  part->addCustomParameter("lirka.aux.FileParameter", "picture");
  const auto pictureOf = [](const ElementPtr& group) { return group->getParameterAs<aux::FileParameter>("picture"); };
  pictureOf(part)->setPathMode(aux::FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  const std::string picture = folder.filePath("a.png").toStdString();
  pictureOf(part)->setValue(picture);
  // The picture is saved relative to the current architecture, so that has to be this file while
  // it is written. It is cleared afterwards, so the import must work out the folder from the
  // library itself.
  aux::setCurrentArchitectureFileName(file);
  root->writeJson(file);
  aux::setCurrentArchitectureFileName("");

  const ElementPtr imported = root->importGroupFromFile("part", file);
  EXPECT_EQ("part 2", imported->getName());
  EXPECT_EQ(picture, pictureOf(imported)->getAbsolutePath()) << "which lies beside the other file";
  // Feeds the copy through the input by which the original part was reached from outside. The
  // value must pass both sums within the copy to arrive as 8.
  root->connectSlots("value.Gauss input", "part 2.external input");
  EXPECT_EQ(8, valueOf(stepOf(root, "part 2.result")));
  EXPECT_EQ("value 2", root->importStepFromFile("value", file)->getName());
  EXPECT_EQ(8, root->getElement("value 2")->getParameterAs<aux::DoubleParameter>("amplitude")->getValue());
  // Noted before the attempts that fail. None of them may leave a half-made element in the group.
  const size_t count = root->getElements().size();
  EXPECT_THROW(root->importGroupFromFile("other", file), aux::NotFoundException);
  EXPECT_THROW(root->importStepFromFile("other", file), aux::NotFoundException);
  EXPECT_THROW(root->createLinkedGroup("other", file), aux::NotFoundException);
  EXPECT_ANY_THROW(root->createLinkedGroup("part", file + "x"));
  EXPECT_EQ(count, root->getElements().size());
}

// New names are made readable by splitting them, as "NeuralField" becomes "Neural Field". Names
// that come from a file were chosen by somebody and must not be split, though a taken one still
// gets a number.
TEST_F(Groups, keepTheNamesThatUsersGaveToWhatComesFromOtherFiles)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  addGroup(root, "CoS");
  addSum(root, "rightArm");
  root->writeJson(file);
  const GroupPtr other = createGroup();
  EXPECT_EQ("CoS", other->importGroupFromFile("CoS", file)->getName());
  EXPECT_EQ("CoS 2", other->createLinkedGroup("CoS", file)->getName());
  EXPECT_EQ("rightArm", other->importStepFromFile("rightArm", file)->getName());
}

// The link must be stored relative to the model, since the absolute path is wrong once the whole
// folder is renamed. It is tried with the model above the library's folder and in a folder beside
// it, which needs a step upwards.
TEST_F(Groups, findLinkedFilesAfterTheirFolderHasMoved)
{
  addSum(addGroup(root, "part"), "sum");
  for (const QString model : {"model.json", "models/model.json"})
  {
    const QTemporaryDir folder;
    const QDir place(folder.path());
    const auto path = [&](const QString& name) { return place.filePath(name).toStdString(); };
    ASSERT_TRUE(place.mkpath("before/parts") && place.mkpath("before/models"));
    root->writeJson(path("before/parts/library.json"));
    const GroupPtr user = createGroup();
    user->createLinkedGroup("part", path("before/parts/library.json"));
    user->writeJson(path("before/" + model));
    // The old path no longer exists after this, so the library cannot be found by it.
    ASSERT_TRUE(QDir().rename(place.filePath("before"), place.filePath("after")));

    // Has to precede the reading, because relative paths are resolved from the current
    // architecture file.
    aux::setCurrentArchitectureFileName(path("after/" + model));
    const GroupPtr opened = createGroup();
    EXPECT_NO_THROW(opened->readJson(path("after/" + model)));
    EXPECT_TRUE(opened->nameExists(GroupPath("part.sum"))) << model.toStdString();
    aux::setCurrentArchitectureFileName("");
  }
}

// A project was copied, but its link still points into the original. If the copy has a library of
// its own with other contents, the user must be told which one is followed.
TEST_F(Groups, tellThatACopyFollowsTheOriginal)
{
  const QTemporaryDir folder;
  const QDir place(folder.path());
  const auto path = [&](const QString& name) { return place.filePath(name).toStdString(); };
  addSum(addGroup(root, "part"), "sum");
  for (const QString project : {"original", "copy"})
  {
    ASSERT_TRUE(place.mkpath(project + "/parts") && place.mkpath(project + "/models"));
    root->writeJson(path(project + "/parts/library.json"));
  }
  // Pretends that the given model is open, links the library of the original project and counts
  // the warnings that come meanwhile. The recorder of the log lives within one call, so the counts
  // do not add up.
  const auto countWarnings = [&](const QString& model) {
    aux::setCurrentArchitectureFileName(path(model));
    const LogRecorder log;
    createGroup()->createLinkedGroup("part", path("original/parts/library.json"));
    aux::setCurrentArchitectureFileName("");
    return log.warnings().size();
  };
  // Both libraries are still the same, so it makes no difference which one is used and no warning
  // is due.
  EXPECT_EQ(0u, countWarnings("copy/models/model.json"));
  addSum(root->getElementAs<Group>("part"), "new sum");
  // Changes the library of the copy only. The next two checks differ just in the project from
  // which the model is opened.
  root->writeJson(path("copy/parts/library.json"));
  EXPECT_EQ(1u, countWarnings("copy/models/model.json"));
  EXPECT_EQ(0u, countWarnings("original/models/model.json"));
  ASSERT_TRUE(place.mkdir("flat copy"));
  root->writeJson(path("flat copy/library.json"));
  // Here the library lies right beside the model and not in a folder for parts. It must be noticed
  // there too.
  EXPECT_EQ(1u, countWarnings("flat copy/model.json"));
}

// A model is saved under another folder, then again at its former place. The link has to lead to
// the same library each time, and to be relative again once the model is back beside it.
TEST_F(Groups, findLinkedFilesAfterTheyWereSavedInAnotherFolder)
{
  const QTemporaryDir folder;
  const QDir place(folder.path());
  const auto path = [&](const QString& name) { return place.filePath(name).toStdString(); };
  ASSERT_TRUE(place.mkpath("model/parts") && place.mkpath("other"));
  const GroupPtr part = addGroup(root, "part");
  addSum(part, "sum");
  const auto picture = part->addCustomParameter("lirka.aux.FileParameter", "picture");
  // Makes the library the current file, so that its picture is relative to its own folder. It
  // leaves this setting behind, so the callers have to name their model again afterwards.
  const auto writeLibrary = [&](const char* shown) {
    aux::setCurrentArchitectureFileName(path("model/parts/library.json"));
    picture->readFromNode(parse(std::string(R"({"isRelative": "true", "path": ")") + shown + R"("})"));
    root->writeJson(path("model/parts/library.json"));
  };
  writeLibrary("first.png");
  const GroupPtr opened = createGroup();
  aux::setCurrentArchitectureFileName(path("model/model.json"));
  {
    const LogRecorder log;
    opened->createLinkedGroup("part", "parts/library.json");
    EXPECT_TRUE(log.warnings().empty()) << "It lies where the file says.";
  }

  aux::setCurrentArchitectureFileName(path("other/model.json"));
  opened->writeJson(path("other/model.json"));
  // The library changes after the model was saved elsewhere. Finding the second picture proves
  // that the file was read anew, and not just replaced by contents kept in the model.
  writeLibrary("second.png");
  aux::setCurrentArchitectureFileName(path("other/model.json"));
  const GroupPtr copy = createGroup();
  EXPECT_NO_THROW(copy->readJson(path("other/model.json")));
  EXPECT_TRUE(stepOf(copy, "part.sum"));
  EXPECT_EQ(path("model/parts/second.png"),
            copy->getElement("part")->getParameterAs<aux::FileParameter>("picture")->getAbsolutePath());

  // Saves the model beside its library again. The path must not stay absolute merely because it
  // had to lead out of the other folder in between.
  aux::setCurrentArchitectureFileName(path("model/model.json"));
  opened->writeJson(path("model/model.json"));
  const GroupPtr again = createGroup();
  again->readJson(path("model/model.json"));
  EXPECT_EQ("parts/library.json", again->getElementAs<Group>("part")->getLinkedFile().toString(true))
    << "Folders could not be moved any more.";
  aux::setCurrentArchitectureFileName("");
}

// The linked file disappears for a while, and the model is saved during that time. A file of the
// same name near the model may stand in for it, but must not take over the link for good.
TEST_F(Groups, followLinkedFilesAgainThatWereOutOfReachWhenTheyWereSaved)
{
  const QTemporaryDir folder;
  QDir place(folder.path());
  const auto path = [&](const QString& name) { return place.filePath(name).toStdString(); };
  const auto size = addGroup(root, "constants")->addCustomParameter("lirka.aux.UIntParameter", "size");
  // Both folders get the same file with a different size, 1 in the one of the model and 2 in the
  // one it links to. The number read later tells which file was used.
  for (const auto& [owner, value] : {std::pair("my", 1), {"lab's", 2}})
  {
    ASSERT_TRUE(place.mkpath(QString(owner) + "/parts"));
    size->setNumber(value);
    root->writeJson(path(QString(owner) + "/parts/constants.json"));
  }
  const GroupPtr model = createGroup();
  model->createLinkedGroup("constants", path("lab's/parts/constants.json"));
  model->writeJson(path("my/model.json"));
  aux::setCurrentArchitectureFileName(path("my/model.json"));
  // In the first round the linked folder is renamed, so the nearby file gives 1, and the model is
  // saved in this state. In the second one the folder is back, and the value has to be 2 again.
  for (const auto& [from, to, value] : {std::tuple("lab's", "away", 1), {"away", "lab's", 2}}) // as without its network
  {
    ASSERT_TRUE(place.rename(from, to));
    const GroupPtr opened = createGroup();
    opened->readJson(path("my/model.json"));
    EXPECT_EQ(value, opened->getElement("constants")->getParameter("size")->asNumber());
    opened->writeJson(path("my/model.json"));
  }
  aux::setCurrentArchitectureFileName("");
}

// The library contains a picture and a further link, both lying beside it. They must be found from
// there, whichever model is open, and still be found after the model has been saved and read
// again.
TEST_F(Groups, findFilesBesideTheOneThatLinksThem)
{
  const QTemporaryDir folder;
  const QDir place(folder.path());
  const auto path = [&](const QString& name) { return place.filePath(name).toStdString(); };
  ASSERT_TRUE(place.mkpath("library/parts") && place.mkpath("model"));
  addSum(addGroup(root, "part"), "sum");
  root->writeJson(path("library/parts/part.json"));
  const std::string picture = path("library/a.png");
  // The picture has to exist, as the file's own path is of no use in the rounds where it names a
  // foreign folder.
  std::ofstream(picture) << "picture";
  for (const char* openFile : {"model/model.json", ""})
    for (const std::string writer : {"", "/his/folder/"})
    {
      std::ofstream(path("library/library.json")) << R"({"meta": {"format": "1"}, "groups": {"outer": {"name": "outer",
        "custom parameters": {"": {"name": "picture", "type": "lirka.aux.FileParameter"}},
        "picture": {"path": ")" << writer << R"(a.png", "isRelative": ")"
                                                  << (writer.empty() ? "true" : "false") << R"("}, "groups": {"part":
        {"name": "part", "linked group name": "part", "linked file": ")"
                                                  << writer << R"(parts/part.json"}}}}})";
      aux::setCurrentArchitectureFileName(*openFile ? path(openFile) : "");
      const GroupPtr opened = createGroup();
      EXPECT_NO_THROW(opened->createLinkedGroup("outer", path("library/library.json")));
      // The name is taken by the linked group, so this one becomes "outer 2". The loops below thus
      // check linking and importing alike.
      EXPECT_NO_THROW(opened->importGroupFromFile("outer", path("library/library.json")));
      aux::setCurrentArchitectureFileName(path("model/model.json"));
      opened->writeJson(path("model/model.json"));
      const GroupPtr reopened = createGroup();
      EXPECT_NO_THROW(reopened->readJson(path("model/model.json")));
      // The opened model shows whether the paths were found, the reopened one whether they were
      // saved so that they can be found from another folder.
      for (const GroupPtr& model : {opened, reopened})
        for (const std::string outer : {"outer", "outer 2"})
        {
          EXPECT_TRUE(model->nameExists(GroupPath(outer + ".part.sum"))) << outer << writer << openFile;
          EXPECT_EQ(picture,
                    model->getElement(outer)->getParameterAs<aux::FileParameter>("picture")->getAbsolutePath());
        }
    }
  aux::setCurrentArchitectureFileName("");
}

// The root counts the elements in trouble at any depth. The count must follow when such an element
// is removed, added, moved, or comes along within a group.
TEST_F(Groups, countTheElementsInTrouble)
{
  const GroupPtr group = addGroup(root, "group");
  group->create("lirka.processing.steps.Sum", "sum");
  const StepPtr sum = group->getElementAs<Step>(GroupPath("sum"));
  const auto data = boost::make_shared<aux::MatData>(cv::Mat::zeros(2, 2, CV_32F));
  const auto misfit = boost::make_shared<aux::MatData>(cv::Mat::zeros(3, 3, CV_32F));
  // The two inputs differ in size, 2 by 2 and 3 by 3, and so cannot be added. The direct trigger
  // call makes the step notice this without a running thread.
  sum->setInput("terms", data);
  sum->setInput("terms", misfit);
  sum->onTrigger(ArgumentsPtr(), TriggerPtr());
  EXPECT_EQ(1u, root->getTriggerablesInErrorStateCount());
  group->remove(sum);
  EXPECT_EQ(0u, root->getTriggerablesInErrorStateCount());
  // The step does not compute again here, so its present state has to be counted as it arrives.
  root->add(sum);
  EXPECT_EQ(1u, root->getTriggerablesInErrorStateCount()) << "also of those that come in trouble";
  group->add(std::list<ElementPtr>{sum});
  // Starts at the right count, so the check fails only if the signal last came with another one,
  // such as 0 between leaving one group and entering the next.
  unsigned int shown = 1;
  const auto connection = QObject::connect(root.get(), &Group::triggerableStateCountsChanged,
                                           [&] { shown = root->getTriggerablesInErrorStateCount(); });
  addGroup(root, "outer")->add(std::list<ElementPtr>{group});
  EXPECT_EQ(1u, shown) << "also of those in a group that comes";
  // The root belongs to the fixture and outlives the local variable that the callback writes to,
  // so the callback has to go first.
  QObject::disconnect(connection);
  const GroupPtr unconnected = read(R"({"steps": {"lirka.processing.MatrixMultiply": {"name": "product"}}})");
  // Nothing has been triggered by the test, so the missing inputs must have been noticed while
  // reading.
  EXPECT_EQ(1u, unconnected->getTriggerablesInErrorStateCount());
}

// The group listens to the states of its elements, and here one changes on another thread just as
// the group ends. There is nothing to compare: the test passes if the program survives, and
// repeats itself since the bad moment is hit by chance.
TEST_F(Groups, mayEndWhileAnotherThreadChangesTheStatesOfTheirElements)
{
  for (int i = 0; i < 100; ++i)
  {
    GroupPtr group = createGroup();
    // The test shares ownership, so the step outlives its group and the other thread can go on
    // using it.
    const auto patient = boost::make_shared<Patient>();
    group->add(patient, "patient");
    std::atomic<bool> hasBegun{false}, isDone{false};
    std::thread other([&] {
      while (!isDone)
      {
        // Switches between trouble and none, so that each change matters to the count kept by the
        // group.
        patient->setState(Triggerable::STATE_FAULT, "ill");
        patient->setState(Triggerable::STATE_CLEAR, "");
        hasBegun = true;
      }
    });
    // Without this wait, the group could be gone before the other thread has made its first
    // change, and the two would not meet.
    while (!hasBegun)
      std::this_thread::yield();
    group.reset();
    // The order matters: the flag ends the loop of the other thread, and joining before it is set
    // would wait forever.
    isDone = true;
    other.join();
  }
}
