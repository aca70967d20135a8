/*
 * Runs experiments on small architectures and checks what their actions change during a trial and
 * what is left afterwards. A test registers sequences of a trigger with actions or with a function
 * of its own; run() adds the one that ends each trial, starts the experiment and waits until all
 * values are restored. Typically a sequence at the start of the trial changes something, and a
 * function at time 0 notes what it finds then. What is set counts for the trial only, whereas
 * increments last, and much here is about both meeting in linked or dependent parameters.
 */
#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/EquationParameterLink.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/storedValueOf.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "tests/LogRecorder.h"
#include "tests/processing/experiment/ExperimentTester.h"
#include "tests/waitWithEvents.h"

#include <QDateTime>
#include <QDir>
#include <QEventLoop>

using namespace lirka;
using namespace lirka::test;
using proc::experiment::StepPropertyParameter;

namespace
{
// These are members of JSON objects without the braces around them, the first two for triggers and
// the third for an action.
constexpr char AT_START[] = R"("type": "OnEachTrial")";
// Comes after the sequences at the start of the trial; the tests rely on that when they look from
// here at what those have set.
constexpr char AT_ONCE[] = R"("type": "AtTime", "Time": "0 s")";
// Without a reset, so that values which return after a trial were given back by the experiment
// itself.
constexpr char END[] = R"("action.EndTrial": {"Reset type": "None"})";

class ActionsTest : public testing::Test
{
protected:
  /// Ends each trial after all actions have had their turn.
  void run(unsigned int trials = 1)
  {
    // Added last, so that the sequences of the test for the same moment come first. Each call of
    // run() adds another one, which matters to tests that count the sequences.
    experiment.sequence(AT_ONCE, END);
    experiment->setTrialCount(trials);
    experiment->startExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
    experiment->stopExperiment(); // which waits until the values are restored
  }
  bool hasWarned(const std::string& part) const
  {
    // Searches all warnings since the test began, including those of earlier runs, so the absence
    // of a warning has to be checked before the run that causes it.
    const std::vector<std::string> warnings = log.warnings();
    return std::any_of(warnings.begin(), warnings.end(),
                       [&](const std::string& text) { return text.find(part) != std::string::npos; });
  }

  // The log comes first, so that it also records what is said while the group and the experiment
  // are created; the experiment needs the group.
  const LogRecorder log;
  const proc::GroupPtr group = createGroup();
  ExperimentTester experiment{group};
};
}

TEST_F(ActionsTest, setAParameterForTheTrialOnly)
{
  const auto value = addValue(group, "value"), linked = addValue(group, "value that follows");
  const auto sizes = value->getParameterAs<aux::UIntVectorParameter>("sizes");
  const auto follower = linked->getParameterAs<aux::UIntVectorParameter>("sizes");
  // The link passes the 7 on to "sizes", so both steps start with it.
  follower->setValue(0, 7);
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->setLinkedParameters(follower, sizes); // When the file is opened, the follower's value counts.
  group->addParameterLink(linked, value, link);
  // Clears the marks of the changes made above, so that the checks at the end see only what the
  // experiment leaves behind.
  for (const char* saved : {"value", "value that follows"})
    group->getElement(saved)->resetChangedStates(false);
  std::vector<unsigned int> during, inBackup;
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "value", "parameter path": "sizes", "PropertyParameter": ["3"]}})");
  experiment.sequence(AT_ONCE, [&] {
    during.push_back(sizes->getValue().at(0));
    aux::ConfigurationNode file;
    // Stands for a backup that is written in the middle of a trial: it has to hold the user's 7
    // although the parameter is 3 just then. Two steps in each of two trials make four entries.
    group->writeConfiguration(file);
    for (const auto& [type, step] : file.get_child("steps"))
      inBackup.push_back(step.get_child("sizes").front().second.get_value<int>());
  });
  run(2);
  EXPECT_EQ((std::vector<unsigned int>{3, 3}), during);
  EXPECT_EQ((std::vector<unsigned int>{7, 7, 7, 7}), inBackup);
  EXPECT_EQ((std::vector<unsigned int>{7}), sizes->getValue());
  QCoreApplication::processEvents(); // in which the link follows
  // Giving a value back must not mark the architecture as changed either, neither at the parameter
  // nor at the one linked to it.
  EXPECT_FALSE(sizes->isChanged());
  EXPECT_FALSE(follower->isChanged());
  // A change by the user between two runs becomes the value to be given back, and its mark stays.
  sizes->setValue(0, 8);
  run(1);
  EXPECT_EQ((std::vector<unsigned int>{8}), sizes->getValue());
  EXPECT_TRUE(sizes->isChanged());
}

TEST_F(ActionsTest, takeBackWhatStepsHaveChangedWithAParameterButNothingOfTheUsers)
{
  for (const char* name : {"field", "linked field"})
    group->create("lirka.dynamics.NeuralField", name);
  const auto field = group->getElement("field"), linked = group->getElement("linked field");
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  // Setting the dimensionality of the first field therefore changes the second as well, and in
  // each of them the border type of the kernel convolution, which no action names.
  link->setLinkedParameters(field->getParameter("dimensionality"), linked->getParameter("dimensionality"));
  group->addParameterLink(field, linked, link);
  const auto borders = [&] {
    std::vector<std::string> names;
    for (const auto& each : {field, linked})
      names.push_back(aux::storedValueOf(*each->getParameter("lateral kernel convolution.borderType")).data());
    return names;
  };
  const std::vector<std::string> former = borders();
  std::vector<std::string> during;
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "field", "parameter path": "dimensionality", "PropertyParameter": "3"}})");
  experiment.sequence(AT_ONCE, [&] {
    during = borders();
    // This comes from no action, so it counts as a change by the user and has to outlast the trial
    // in which it was made.
    field->getParameter("resting level")->setNumber(-7);
  });
  run(2);
  // Proves that the border types had changed at all; otherwise the comparison after the run would
  // show nothing.
  for (const size_t i : {0, 1})
    EXPECT_NE(former[i], during.at(i));
  EXPECT_EQ(former, borders());
  EXPECT_EQ(-7, field->getParameter("resting level")->asNumber());
}

TEST_F(ActionsTest, takeBackWhatTheStepsBehindHaveChangedForAnotherNumberOfDimensions)
{
  group->create("lirka.processing.sources.GaussInput", "stimulus");
  group->create("lirka.processing.steps.Convolution", "blur");
  // The border type of "blur" depends on what arrives at its input. The action changes only the
  // stimulus, yet the experiment has to undo what follows from that in the step behind it.
  group->connectSlots("stimulus.Gauss input", "blur.matrix");
  const auto border = group->getElement("blur")->getParameter("convolution.borderType");
  const std::string former = aux::storedValueOf(*border).data();
  std::vector<std::string> during;
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "stimulus", "parameter path": "dimensionality", "PropertyParameter": "3"}})");
  experiment.sequence(AT_ONCE, [&] { during.push_back(aux::storedValueOf(*border).data()); });
  run();
  EXPECT_NE(std::vector<std::string>{former}, during);
  EXPECT_EQ(former, aux::storedValueOf(*border).data());
}

TEST_F(ActionsTest, tellOfNoFaultsThatPassWhenAllOfASequenceIsSet)
{
  group->create("lirka.processing.steps.InnerProduct", "product");
  std::string actions;
  for (const std::string name : {"one", "other"})
  {
    addValue(group, name);
    // Joins both actions with a comma into one sequence. After the first the inputs of the product
    // have different sizes, after the second they match again, and only the latter state may be
    // judged.
    actions += std::string(actions.empty() ? "" : ", ") + R"("action.SetParameterValue": {"Step Parameter":
      {"element path": ")"
               + name + R"(", "parameter path": "sizes", "PropertyParameter": ["3"]}})";
  }
  group->connectSlots("one.Gauss input", "product.input");
  group->connectSlots("other.Gauss input", "product.input 2");
  experiment.sequence(AT_START, actions);
  run(2);
  EXPECT_EQ(std::vector<std::string>(), log.errors());
}

TEST_F(ActionsTest, takeBackWhatAKernelHadWithTheFormerNumberOfDimensions)
{
  group->create("lirka.dynamics.NeuralField", "field");
  const auto field = group->getElement("field");
  field->getParameter("dimensionality")->setNumber(1);
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "field", "parameter path": "lateral kernels[0].sigmas", "PropertyParameter": ["5"]}})");
  // A sequence of its own that comes second: first the one sigma becomes 5, then the kernel gets a
  // second dimension and with it a second sigma.
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "field", "parameter path": "dimensionality", "PropertyParameter": "2"}})");
  std::vector<size_t> sizes;
  const auto sigmas = field->getParameterAs<aux::DoubleVectorParameter>("lateral kernels[0].sigmas");
  experiment.sequence(AT_ONCE, [&] { sizes.push_back(sigmas->size()); });
  run(2);
  // A length of 2 in each trial, but 1 again at the end: the number of dimensions has to be
  // restored together with the list, or the 3 would come back into a list of the wrong length.
  EXPECT_EQ((std::vector<size_t>{2, 2}), sizes);
  EXPECT_EQ((std::vector<double>{3}), sigmas->getValue());
}

TEST_F(ActionsTest, leaveAKernelLinkedWhoseNodeIsAFieldForTheTrial)
{
  for (const char* name : {"node", "other node"})
  {
    group->create("lirka.dynamics.NeuralField", name);
    // Both start without dimensions; the action gives one of them a single dimension for the
    // trial.
    group->getElement(name)->getParameter("dimensionality")->setNumber(0);
  }
  const auto node = group->getElement("node"), other = group->getElement("other node");
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  const std::string strength = "lateral kernels[0].amplitude";
  link->setLinkedParameters(node->getParameter(strength), other->getParameter(strength));
  group->addParameterLink(node, other, link);
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "node", "parameter path": "dimensionality", "PropertyParameter": "1"}})");
  run();
  // The link is put to the test only after the run: it has to have survived the change to one
  // dimension and back.
  node->getParameter(strength)->setNumber(3);
  EXPECT_EQ(3, other->getParameter(strength)->asNumber());
}

TEST_F(ActionsTest, bringBackWhatAStepHadLearnedBeforeItsSizeWasSet)
{
  group->create("lirka.dynamics.HebbianConnection", "learner");
  // With no source dimension and one target dimension the weights are a single row or column of 50
  // numbers.
  for (const auto& [parameter, number] : std::map<std::string, int>{{"source dimension", 0}, {"target dimension", 1}})
    group->getElement("learner")->getParameter(parameter)->setNumber(number);
  const auto weights = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "learner")->getBuffer("weights"));
  // Copying a matrix copies only its header, so this writes into the buffer of the step itself.
  cv::Mat(weights->getData()).setTo(7);
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "learner", "parameter path": "target sizes", "PropertyParameter": ["20"]}})");
  // Atomic, because the function writes it during the experiment while the test waits for it.
  std::atomic<size_t> size{0};
  experiment.sequence(AT_ONCE, [&] { size = weights->getData().total(); });
  // Not by run(), since no sequence may end this trial: it has to be stopped in the middle, while
  // the weights have 20 entries.
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return size == 20; }));
  experiment->stopExperiment();
  // The sum is 350 only if all 50 entries are back with their 7; weights that were merely enlarged
  // or reset would give another number.
  EXPECT_EQ(50 * 7, cv::sum(weights->getData())[0]) << "after a trial that was stopped";
  run(2);
  EXPECT_EQ(50 * 7, cv::sum(weights->getData())[0]);
}

TEST_F(ActionsTest, bringBackLinesAndRecordingsOfSlotsThatAStepLacksForTheTrial)
{
  group->create("lirka.processing.VectorToScalars", "parts");
  addSum(group, "sum");
  group->connectSlots("parts.scalar 2", "sum.terms");
  addSum(group, "sum of users");
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  // The recorder is shared by the whole program, so the entry must not stay for other tests.
  const aux::CallOnScopeExit clear([&] { recorder->clear(); });
  const std::string recorded = "parts[OUTPUT].scalar 2";
  // The output "scalar 2" is the third of the step. With a single vector entry it vanishes, and
  // with it the line to "sum" and the recording.
  recorder->registerData(stepOf(group, "parts")->getOutput("scalar 2"), unit::Time::from_value(0.1), recorded);
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "parts", "parameter path": "number of vector entries", "PropertyParameter": "1"}})");
  std::vector<size_t> terms;
  experiment.sequence(AT_ONCE, [&] {
    terms.push_back(termsOf(*stepOf(group, "sum")).size());
    // Only in the first trial, a user draws a line from the output that is still there. It has to
    // stay, although other lines of the same step are restored around it.
    if (terms.size() == 1)
      experiment->callWhereLinksFollow([&] { group->connectSlots("parts.scalar 0", "sum of users.terms"); });
  });
  run(2);
  // No term in the second trial either: the line was restored after the first and has gone anew.
  EXPECT_EQ((std::vector<size_t>{0, 0}), terms);
  EXPECT_EQ((std::vector<std::string>{"parts"}), termsOf(*stepOf(group, "sum")));
  EXPECT_TRUE(recorder->isRegistered(recorded));
  EXPECT_EQ((std::vector<std::string>{"parts"}), termsOf(*stepOf(group, "sum of users")));
}

TEST_F(ActionsTest, bringBackLinesInTheirOrderThatHadGoneOneAfterTheOther)
{
  addSum(group, "sum");
  group->create("lirka.processing.VectorToScalars", "parts");
  for (const char* output : {"parts.scalar 1", "parts.scalar 2"})
    group->connectSlots(output, "sum.terms");
  connect(addValue(group, "value"), stepOf(group, "sum"));
  // With 2 entries "scalar 2" goes, with 1 entry "scalar 1" goes too, so the two lines are lost by
  // different actions of the same trial.
  for (const std::string count : {"2", "1"})
    experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
      {"element path": "parts", "parameter path": "number of vector entries", "PropertyParameter": ")"
                                    + count + "\"}}");
  run();
  // Lines that were simply added again would stand behind "value", which had kept its place.
  EXPECT_EQ((std::vector<std::string>{"parts", "parts", "value"}), termsOf(*stepOf(group, "sum")));
}

TEST_F(ActionsTest, bringBackWhatHadGoneFromStepsThatUsersRenameMeanwhileAndNoLineThatTheyDelete)
{
  addSum(group, "sum");
  group->create("lirka.processing.VectorToScalars", "parts");
  for (const char* output : {"parts.scalar 0", "parts.scalar 2"})
    group->connectSlots(output, "sum.terms");
  group->create("lirka.dynamics.HebbianConnection", "learner");
  const auto weights = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "learner")->getBuffer("weights"));
  cv::Mat(weights->getData()).setTo(7);
  // Each text ends inside the object of the step parameter, which the two braces added below close
  // together with that of the action.
  for (const std::string set : {R"("parts", "parameter path": "number of vector entries", "PropertyParameter": "1")",
                                R"("learner", "parameter path": "target sizes", "PropertyParameter": ["20"])"})
    experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter": {"element path": )" + set + "}}");
  experiment.sequence(AT_ONCE, [&] {
    experiment->callWhereLinksFollow([&] {
      // With one entry left "scalar 0" still exists, so this line is deleted by the user and not
      // by the action. It must not come back, unlike that of "scalar 2".
      group->disconnectSlots("parts.scalar 0", "sum.terms");
      // Afterwards the former names lead nowhere, so what was lost has to be given back to the
      // steps themselves.
      for (const std::string name : {"parts", "learner"})
        group->getElement(name)->setName("renamed " + name);
    });
  });
  run();
  EXPECT_EQ((std::vector<std::string>{"renamed parts"}), termsOf(*stepOf(group, "sum")));
  EXPECT_EQ(7, cv::mean(weights->getData())[0]);
}

TEST_F(ActionsTest, incrementForGoodBesideWhatIsSetForTheTrial)
{
  constexpr int TRIALS = 25;
  group->create("lirka.dynamics.NeuralField", "field");
  const auto field = group->getElement("field");
  const auto gain = field->getParameter("input noise gain"), peak = field->getParameter("lateral kernels[0].amplitude");
  // Both start at 0, so that after 25 trials with a step of 1 the value equals the number of
  // trials, and each lost or doubled increment would show.
  for (const aux::ParameterPtr& raised : {gain, peak})
    raised->setNumber(0);
  for (const std::string set : {R"("resting level", "PropertyParameter": "-3")",
                                R"("dimensionality", "PropertyParameter": "1")"}) // by which the kernels change, too
    experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
      {"element path": "field", "parameter path": )"
                                    + set + "}}");
  for (const std::string raised : {"input noise gain", "lateral kernels[0].amplitude"})
    experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
      {"element path": "field", "PropertyParameter": "1", "parameter path": ")"
                                    + raised + R"("}})");
  // Does the work of run() by hand, as the test has to wait in an event loop of its own.
  experiment.sequence(AT_ONCE, END);
  experiment->setTrialCount(TRIALS);
  QEventLoop editor; // which looks at each change at once
  // Connected before the start, so that the end cannot be missed however short the experiment is.
  // The signal also tells of the beginning, which is passed over.
  QObject::connect(experiment.operator->(), &proc::experiment::Experiment::experimentRunning, &editor,
                   [&](bool isRunning) { isRunning ? void() : editor.quit(); });
  experiment->startExperiment();
  editor.exec();
  EXPECT_EQ(TRIALS, gain->asNumber());
  EXPECT_EQ(TRIALS, peak->asNumber());
}

TEST_F(ActionsTest, raiseANumberOfDimensionsWhileAListThatFollowsItIsSet)
{
  group->create("lirka.dynamics.NeuralField", "field");
  const auto dimensionality = group->getElement("field")->getParameter("dimensionality");
  dimensionality->setNumber(1);
  const auto sigmas =
    group->getElement("field")->getParameterAs<aux::DoubleVectorParameter>("lateral kernels[0].sigmas");
  sigmas->setValue({4});
  // Lasting increments lead from 1 to 2 in the first trial and to 3 in the second, and the list of
  // sigmas grows with them.
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "field", "parameter path": "dimensionality", "PropertyParameter": "1"}})");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "field", "parameter path": "lateral kernels[0].sigmas", "PropertyParameter": ["2"]}})");
  std::vector<double> during;
  experiment.sequence(AT_ONCE, [&] { during = sigmas->getValue(); });
  run(2);
  EXPECT_EQ(std::vector<std::string>(), log.errors());
  // From the second trial: the set value stands in the first place, and the two places that have
  // come with the dimensions hold 3.
  EXPECT_EQ((std::vector<double>{2, 3, 3}), during);
  // Only the first entry returns to its former 4. The list keeps its three entries, because the
  // number of dimensions was raised for good.
  EXPECT_EQ((std::vector<double>{4, 3, 3}), sigmas->getValue());
}

TEST_F(ActionsTest, keepTheFurtherValuesOfAListThatHasBecomeLonger)
{
  const auto stimulus = addValue(group, "stimulus");
  const auto centers = stimulus->getParameterAs<aux::DoubleVectorParameter>("centers");
  std::vector<double> during;
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "stimulus", "parameter path": "centers", "PropertyParameter": ["3"]}})");
  experiment.sequence(AT_ONCE, [&] { during = centers->getValue(); });
  // Has to follow the sequence above, which was thus read while the list had one entry. Its single
  // value then meets a list of two.
  stimulus->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(2);
  centers->setValue({7, 9});
  run();
  // The action replaces the first entry only; the 9 must neither be cut off nor overwritten.
  EXPECT_EQ((std::vector<double>{3, 9}), during);
  EXPECT_EQ((std::vector<double>{7, 9}), centers->getValue());
}

TEST_F(ActionsTest, raiseAParameterFromTrialToTrialThatIsSetDuringEach)
{
  const auto strength = addValue(group, "stimulus", 5)->getParameterAs<aux::DoubleParameter>("amplitude");
  // Cleared, so that the mark found after the run can only come from the increments.
  strength->setChangedFlag(false);
  std::vector<double> strengths;
  const std::string change = R"({"element path": "stimulus", "parameter path": "amplitude", "PropertyParameter": )";
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter": )" + change + R"("2"}})");
  experiment.sequence(AT_START, [&] { strengths.push_back(strength->getValue()); });
  experiment.sequence(AT_ONCE, R"("action.SetParameterValue": {"Step Parameter": )" + change + R"("0"}})");
  run(3);
  // The 5 grows by 2 in each trial. If the 0 set in mid-trial were not given back before the next
  // increment, the second trial would have 2 and not 9.
  EXPECT_EQ((std::vector<double>{7, 9, 11}), strengths);
  EXPECT_EQ(11, strength->getValue());
  EXPECT_TRUE(strength->isChanged());
  strengths.clear();
  // Functions count as sequences too: the increment is at 0, the function at 1, the setting at 2
  // and the end that run() added at 3.
  experiment->removeActionSequence(experiment->getActionSequences().at(3)); // the end without a reset
  experiment.sequence(AT_ONCE, R"("action.EndTrial": {"Reset type": "Reload"})");
  run(2);
  // Starts at 11 and gives 11 + 2 both times, not 13 and then 15. The reload after the last trial
  // takes the increment back as well, which leaves 11.
  EXPECT_EQ((std::vector<double>{13, 13}), strengths) << "That brings back all that the first trial began with.";
  EXPECT_EQ(11, strength->getValue());
}

TEST_F(ActionsTest, raiseAParameterAlsoWhereTheOneLinkedToItIsSetDuringEachTrial)
{
  const auto left = addValue(group, "left", 5), right = addValue(group, "right");
  const auto strength = left->getParameterAs<aux::DoubleParameter>("amplitude");
  const auto link = boost::make_shared<aux::EquationParameterLink>();
  // The equation couples the two in opposite directions: 5 on the left means 7 on the right.
  link->getParameterAs<aux::StringParameter>("equation")->setValue("target = 12 - source");
  link->setLinkedParameters(strength, right->getParameter("amplitude"));
  group->addParameterLink(left, right, link);
  std::vector<double> strengths;
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "left", "parameter path": "amplitude", "PropertyParameter": "2"}})");
  experiment.sequence(AT_START, [&] { strengths.push_back(strength->getValue()); });
  // Trials are numbered from 0, so this reloads after the third one. The series goes 7, 9, 11 and
  // starts again with 7.
  experiment.sequence(R"("type": "OnTrialNumber", "on trial": "2")", R"("action.EndTrial": {"Reset type": "Reload"})");
  // Through the link the 0 on the right would make 12 on the left. The next increment must
  // nevertheless start from the value that the series had reached.
  experiment.sequence(AT_ONCE, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "right", "parameter path": "amplitude", "PropertyParameter": "0"}})");
  experiment.sequence(AT_ONCE, [&] {
    aux::ConfigurationNode file;
    group->writeConfiguration(file);
    std::map<std::string, double> saved;
    for (const auto& [type, step] : file.get_child("steps"))
      saved[step.get<std::string>("name")] = step.get<double>("amplitude");
    // A file written meanwhile holds the pair as it was before the setting, in the first trial 7
    // and 5, and not the 0 of the trial.
    EXPECT_EQ((std::map<std::string, double>{{"left", strengths.back()}, {"right", 12 - strengths.back()}}), saved);
  });
  run(5);
  EXPECT_EQ((std::vector<double>{7, 9, 11, 7, 9}), strengths);
  QCoreApplication::processEvents(); // in which the link follows
  // The last two trials have raised 5 to 9, which is left once the setting on the right is undone.
  EXPECT_EQ(9, strength->getValue());
}

TEST_F(ActionsTest, changeAParameterAlsoAfterTheOneLinkedToItHasChanged)
{
  const auto left = addValue(group, "left", 5), right = addValue(group, "right", 5);
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->setLinkedParameters(left->getParameter("amplitude"), right->getParameter("amplitude"));
  group->addParameterLink(left, right, link);
  std::vector<double> strengths;
  // The place of a call among the sequences matters: what is registered earlier for the start of a
  // trial is done earlier.
  const auto setRight = [&](const std::string& trial, const std::string& value) {
    experiment.sequence(R"("type": "OnTrialNumber", "on trial": )" + trial,
                        R"("action.SetParameterValue": {"Step Parameter": {"element path": "right",
                          "parameter path": "amplitude", "PropertyParameter": )"
                          + value + "}}");
  };
  setRight("2", "1");
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "left", "parameter path": "amplitude", "PropertyParameter": "2"}})");
  setRight("1", "0");
  experiment.sequence(AT_ONCE, [&] { strengths.push_back(*right->getParameter("amplitude")->asNumber()); });
  run(3);
  // First trial: 5 + 2 on the left, followed by the right. Second: the right is set to 0 after the
  // increment. Third: the right is first set to 1, the left follows, and the increment makes 3 of
  // both.
  EXPECT_EQ((std::vector<double>{7, 0, 3}), strengths);
}

TEST_F(ActionsTest, giveBackAlsoWhatNoUserMayEnter)
{
  group->create("lirka.processing.sinks.LocalWriter", "writer");
  const auto port = group->getElement("writer")->getParameterAs<aux::StringParameter>("port");
  // Read from the step and not written out here, so that the test holds whatever port it starts
  // with.
  const std::string former = port->getValue();
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "writer", "parameter path": "port", "PropertyParameter": "trial"}})");
  experiment.sequence(AT_START, [&] { EXPECT_EQ("trial", port->getValue()); });
  run();
  EXPECT_EQ(former, port->getValue());
}

TEST_F(ActionsTest, giveEachTrialItsFile)
{
  const auto picture = boost::dynamic_pointer_cast<aux::FileParameter>(
    addGroup(group, "inner")->addCustomParameter("lirka.aux.FileParameter", "picture"));
  const auto note = boost::dynamic_pointer_cast<aux::StringParameter>(
    group->getElementAs<proc::Group>("inner")->addCustomParameter("lirka.aux.StringParameter", "note"));
  QDir().mkpath(QString::fromStdString(experiment.file("pictures")));
  // Only two of these count: "a.txt" does not match the filter, and the name with a leading dot is
  // that of a hidden file.
  for (const char* name : {"b.png", "C.png", "a.txt", ".backup of b.png"})
    std::ofstream(experiment.file("pictures/") + name) << " ";
  std::vector<std::string> files, notes;
  // The directory of the action is relative, so it needs the place of the architecture's file to
  // be found.
  aux::setCurrentArchitectureFileName(experiment.file("model.json"));
  const aux::CallOnScopeExit reset([] { aux::setCurrentArchitectureFileName(""); });
  // The order of the two actions matters: the second appends the file that the first has just
  // chosen to the text "shown: ".
  experiment.sequence(AT_START, R"text("action.IterateDirectoryContents": {"file filter regex": "png$",
    "Step Parameter": {"element path": "inner", "parameter path": "picture"},
    "directory": {"path": "pictures", "isRelative": "true"}}, "action.SetParameterValue": {
    "Step Parameter": {"element path": "inner", "parameter path": "note", "PropertyParameter": "shown: "},
    "append experiment info (string para only)": "true"})text");
  experiment.sequence(AT_START, [&] {
    files.push_back(picture->getPath(true));
    notes.push_back(note->getValue());
  });
  run(3);
  const std::string first = experiment.file("pictures/b.png"), last = experiment.file("pictures/C.png");
  // "b" comes before "C", so capitals make no difference to the order. The third trial finds no
  // third file and keeps the last one.
  EXPECT_EQ((std::vector<std::string>{first, last, last}), files);
  EXPECT_EQ("shown: " + first, notes.at(0));
  EXPECT_TRUE(hasWarned("Number of files in directory (2)"));
  // The new name comes first in the order, so a list kept from the last run would show here.
  QFile::rename(first.c_str(), experiment.file("pictures/a.png").c_str());
  run(1);
  EXPECT_EQ(experiment.file("pictures/a.png"), files.back()) << "The files may have changed since the last run.";
}

TEST_F(ActionsTest, findPicturesAgainWhenTheExperimentWasOpenedBeforeItsArchitecture)
{
  const auto picture = boost::dynamic_pointer_cast<aux::FileParameter>(
    addGroup(group, "inner")->addCustomParameter("lirka.aux.FileParameter", "picture"));
  QDir().mkpath(QString::fromStdString(experiment.file("pictures")));
  std::ofstream(experiment.file("pictures/a.png")) << " ";
  const aux::CallOnScopeExit reset([] { aux::setCurrentArchitectureFileName(""); });
  // While the sequence is read, the architecture lies in another folder that has no pictures.
  aux::setCurrentArchitectureFileName(experiment.file("copies/model.json"));
  experiment.sequence(AT_START, R"("action.IterateDirectoryContents": {"directory": {"path": "pictures", "isRelative":
    "true"}, "Step Parameter": {"element path": "inner", "parameter path": "picture"}})");
  std::string shown;
  experiment.sequence(AT_START, [&] { shown = picture->getPath(true); });
  // From here on the relative path leads to the right folder, so it has to be resolved when the
  // experiment runs and not when it is read.
  aux::setCurrentArchitectureFileName(experiment.file("model.json"));
  run();
  EXPECT_EQ(experiment.file("pictures/a.png"), shown);

  proc::experiment::Messages errors, warnings;
  experiment->checkValidity(errors, warnings);
  EXPECT_TRUE(warnings.empty());
  // The same check that was content before has to look at the disk again and miss the folder.
  QFile::rename(experiment.file("pictures").c_str(), experiment.file("stimuli").c_str());
  experiment->checkValidity(errors, warnings);
  EXPECT_EQ(1u, warnings.size()) << "Users would notice only after the last trial.";
}

TEST_F(ActionsTest, callWhatAStepOffers)
{
  struct TestStep : proc::Step
  {
    TestStep()
    {
      // The action finds the function by this name; the step is called "host" below, which is the
      // path to it.
      registerFunction("greet", [this] { ++greetings; });
    }
    void compute(const proc::Arguments&) override {}
    int greetings = 0;
  };
  const auto step = boost::make_shared<TestStep>();
  step->postConstructor();
  step->setName("host");
  group->add(step);
  experiment.sequence(AT_START, R"("action.CallElementAction":
    {"connectable": {"connectable path": "host"}, "action": {"action": "greet"}})");
  run(2);
  // One greeting for each trial.
  EXPECT_EQ(2, step->greetings);
}

TEST_F(ActionsTest, storeDataOnlyWhenThereIsAny)
{
  // Without the time in its name, so that the test knows exactly which file to look for.
  experiment.sequence(AT_START, R"("action.StoreSerializableData": {"append time to filename": "false",
    "filename": ")" + experiment.file("data.json")
                                  + "\"}");
  run();
  EXPECT_TRUE(hasWarned("has no data to be stored"));
  EXPECT_FALSE(QFile::exists(experiment.file("data.json").c_str()));
  // This step has something to store, so the same sequence writes the file in the next run.
  group->create("lirka.dynamics.Preshape", "memory");
  run();
  EXPECT_TRUE(QFile::exists(experiment.file("data.json").c_str()));
}

TEST_F(ActionsTest, keepTheDataOfEveryTrialHoweverShortItIs)
{
  group->create("lirka.dynamics.Preshape", "memory");
  const QDir folder(QString::fromStdString(experiment.file("data"))); // There is none yet.
  // Here the time is appended to the name, as the pattern below expects it between "of." and
  // ".json".
  experiment.sequence(AT_START,
                      R"("action.StoreSerializableData": {"filename": ")" + experiment.file("data/of.json") + "\"}");
  // The trials are so short that many end within the same second; names with too coarse a time
  // would overwrite each other.
  run(24);
  const QFileInfoList files = folder.entryInfoList({"of.*.json"}, QDir::Files, QDir::Name);
  EXPECT_EQ(24, files.size());
  const auto isEarlier = [](const auto& one, const auto& other) { return one.lastModified() < other.lastModified(); };
  EXPECT_TRUE(std::is_sorted(files.begin(), files.end(), isEarlier))
    << "Programs read them in the order of their names.";
}

TEST_F(ActionsTest, tellInWhichSequenceTheyCannotWork)
{
  for (const char* name : {"weak", "strong"})
  {
    // Both sequences fail for the same reason, as there is no such step, so only their names tell
    // the two messages apart.
    experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
      {"element path": "renamed", "parameter path": "amplitude", "PropertyParameter": "4"}})");
    experiment->getActionSequences().back()->setName(name);
  }
  proc::experiment::Messages errors, warnings;
  EXPECT_FALSE(experiment->checkValidity(errors, warnings));
  const std::string error = "Cannot set parameter value: Element was not found.";
  EXPECT_EQ((proc::experiment::Messages{"\"weak\": " + error, "\"strong\": " + error}), errors);
}

TEST_F(ActionsTest, keepTheValueForAParameterWhoseStepIsMissing)
{
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "value", "parameter path": "amplitude", "PropertyParameter": "4"}})");
  const auto parameter =
    experiment->getActionSequences()[0]->getActions()[0]->getParameterAs<StepPropertyParameter>("StepParameter");
  std::string error;
  EXPECT_FALSE(parameter->checkValidity(error));
  EXPECT_EQ("Element was not found.", error);
  aux::ConfigurationNode written;
  // Without the step the kind of the parameter is unknown, yet the 4 has to be written back as it
  // was read, or saving the experiment would lose it.
  parameter->writeToNode(written);
  EXPECT_EQ("4", written.get<std::string>("StepParameter.PropertyParameter"));

  addValue(group, "value");
  // Looks the parameter up again, now with success, and the kept 4 becomes the value of the copy.
  parameter->setElementPath("value");
  ASSERT_TRUE(parameter->getParameterCopy());
  EXPECT_EQ(4, parameter->getParameterCopy()->asNumber());
  run();
  // The step starts with an amplitude of 1, to which one trial adds 4.
  EXPECT_EQ(5, group->getElement("value")->getParameter("amplitude")->asNumber());
}

TEST_F(ActionsTest, keepTheValueForAParameterThatAColleagueHasRenamedUntilUsersChooseAnother)
{
  addValue(group, "value");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "value", "parameter path": "strength", "PropertyParameter": "4"}})");
  // Reading warns but goes on, with both the unknown path and its value kept.
  EXPECT_TRUE(hasWarned("\"value\" has no parameter \"strength\""));
  const auto parameter =
    experiment->getActionSequences()[0]->getActions()[0]->getParameterAs<StepPropertyParameter>("Step Parameter");
  const auto write = [&] {
    aux::ConfigurationNode written;
    parameter->writeToNode(written);
    return written.get<std::string>("Step Parameter.parameter path") + " "
           + written.get<std::string>("Step Parameter.PropertyParameter");
  };
  EXPECT_EQ("strength 4", write());
  // A choice by the user ends the keeping: the value now comes from the chosen parameter, whose
  // amplitude is 1, and the 4 is dropped.
  parameter->setParameterPath("amplitude");
  EXPECT_EQ("amplitude 1", write());
}

TEST_F(ActionsTest, setAParameterThatTheirFileCallsByAFormerName)
{
  group->create("lirka.dynamics.HebbianConnection", "memory");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "memory", "parameter path": "association sizes", "PropertyParameter": ["7", "8"]}})");
  // The action says "association sizes" where the step has "target sizes"; the former name has to
  // lead to the same parameter.
  const auto sizes = group->getElement("memory")->getParameterAs<aux::UIntVectorParameter>("target sizes");
  std::vector<unsigned int> during;
  experiment.sequence(AT_ONCE, [&] { during = sizes->getValue(); });
  run();
  EXPECT_EQ((std::vector<unsigned int>{7, 8}), during);
}

TEST_F(ActionsTest, findTheirParameterInTheArchitectureThatIsOpenedAfterThem)
{
  // A step of the right name but of another kind, so the name alone must not count as a find.
  addSum(group, "value");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "value", "parameter path": "amplitude", "PropertyParameter": "4"}})");
  const auto parameter =
    experiment->getActionSequences()[0]->getActions()[0]->getParameterAs<StepPropertyParameter>("Step Parameter");
  const proc::GroupPtr next = createGroup();
  addValue(next, "value");
  // Opens three architectures in turn: one without the step, one whose step lacks the parameter
  // and one that has both. The 4 has to survive the two vain searches before the last.
  for (const auto& [opened, path] : {std::pair(createGroup(), ""), std::pair(group, ""), std::pair(next, "amplitude")})
  {
    experiment->setGroup(opened);
    parameter->lookUp();
    EXPECT_EQ(path, parameter->getParameterPath());
  }
  ASSERT_TRUE(parameter->getParameterCopy());
  EXPECT_EQ(4, parameter->getParameterCopy()->asNumber());
}

TEST_F(ActionsTest, keepTheValueForAParameterThatIsATextWhileTheFileOfItsGroupIsMissing)
{
  // Each call makes a new architecture with a parameter of the same path, so that only its kind
  // differs.
  const auto open = [&](const char* kind) {
    const proc::GroupPtr root = createGroup();
    addGroup(root, "part")->addCustomParameter(kind, "strength");
    experiment->setGroup(root);
  };
  open("lirka.aux.DoubleParameter");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "part", "parameter path": "strength", "PropertyParameter": "4.5"}})");
  const auto parameter =
    experiment->getActionSequences()[0]->getActions()[0]->getParameterAs<StepPropertyParameter>("Step Parameter");
  // First the number turns into a text, then into a number again, and the 4.5 must come through
  // both.
  for (const char* kind : {"lirka.aux.StringParameter", "lirka.aux.DoubleParameter"})
  {
    open(kind);
    parameter->lookUp();
  }
  EXPECT_EQ(4.5, parameter->getParameterCopy()->asNumber());
}

TEST_F(ActionsTest, tellUsersWhoTypeTheNameOfAListThatItIsNotIncremented)
{
  addValue(group, "value");
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "value", "parameter path": "sizes", "PropertyParameter": ["4"]}})");
  // A list has no single number to raise, so the run goes on without a change and says so.
  run();
  EXPECT_TRUE(hasWarned("\"sizes\" of \"value\" stays as it is"));
}

TEST_F(ActionsTest, tellUsersWhenASeriesComesToTheLimitOfItsParameter)
{
  group->create("lirka.dynamics.NeuralField", "field");
  experiment.sequence(AT_START, R"("action.IncrementParameter": {"StepParameter":
    {"element path": "field", "parameter path": "resting level", "PropertyParameter": "2.5"}})");
  // Two steps of 2.5 lead from -5 exactly to the limit of 0, which is no reason for a warning yet.
  run(2);
  EXPECT_EQ(0, group->getElement("field")->getParameter("resting level")->asNumber());
  EXPECT_FALSE(hasWarned("no further"));
  // The third step would lead to 2.5; the value stays at 0 and the user is told.
  run();
  EXPECT_TRUE(hasWarned("\"resting level\" of \"field\" goes no further than 0."));
  // Setting a value is limited as well, here from below: -1 is less than the gain may be.
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "field", "parameter path": "input noise gain", "PropertyParameter": "-1"}})");
  run();
  EXPECT_TRUE(hasWarned("\"input noise gain\" of \"field\" goes no further than 0."));
}

TEST_F(ActionsTest, nameNoParameterOfWhichNoValueCanBeMade)
{
  group->create("lirka.processing.TransferFunction", "curve");
  experiment.sequence(AT_START, R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "curve", "parameter path": "function", "PropertyParameter": ""}})");
  const auto parameter =
    experiment->getActionSequences()[0]->getActions()[0]->getParameterAs<StepPropertyParameter>("Step Parameter");
  // No value can be entered for "function" as a whole, but one can for "beta" inside it. The same
  // object is asked for both, so the second path has to do away with the complaint about the
  // first.
  for (const std::string path : {"function", "function.beta"}) // as users write it
  {
    parameter->setParameterPath(path);
    std::string error;
    EXPECT_EQ(path == "function.beta", parameter->checkValidity(error)) << path;
  }
}

TEST_F(ActionsTest, refuseASecondClassOfTheSameNameWithoutEndingTheProgram)
{
  using proc::experiment::action::Action;
  struct Shout : Action
  {
    void run() override {}
  };
  // The second pair of parentheses keeps the macro from taking the comma between the template
  // arguments as its own.
  EXPECT_TRUE((proc::experiment::registerPart<Action, Shout>()));
  EXPECT_FALSE((proc::experiment::registerPart<Action, Shout>())); // as by another copy of its plug-in
  // The refusal is logged and returned, not thrown, and the first registration leaves no error.
  EXPECT_EQ(1u, log.errors().size());
}
