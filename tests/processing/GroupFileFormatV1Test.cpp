/*
 * Writes groups to JSON text, reads them back and compares texts, values and warnings. The helpers
 * give the material: one reads text into a group and joins the messages of its failures, another
 * builds an architecture with steps, triggers, links, scripts and records. Reading goes on past
 * bad entries: what can be read is kept, failures are thrown together, and lesser trouble is
 * logged as a warning. Later tests use temporary files to check groups that are linked to a
 * definition elsewhere. The recorder is a single object shared by the tests, so several clear it
 * before they go on.
 */
#include "processing/GroupFileFormatV1.h"

#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/CppScript.h"
#include "processing/GroupDeclaration.h"
#include "processing/LoopedTrigger.h"
#include "processing/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"

#include <QTemporaryDir>

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace testscripts
{
// A script that does nothing when it runs; its text tells two scripts apart after a file was read.
// It stands outside the unnamed namespace, as files refer to it as "testscripts.Note".
class Note : public CppScript
{
public:
  ~Note() override { finish(); }
  const boost::intrusive_ptr<aux::StringParameter> text{new aux::StringParameter(this, "text", "")};

private:
  void run() override {}
};
}

namespace
{
// The constant is there for the side effect of its initialisation, which declares the script
// before the tests run.
const bool isNoteDeclared = declareScript<testscripts::Note>();

/// All messages of the failures while an architecture was read from the text.
std::string errorsOf(const GroupPtr& group, const std::string& text)
{
  try
  {
    // What could be read stays in the group even if this throws, so callers can look at both the
    // messages and the group. Exceptions of other types pass through.
    group->readConfiguration(parse(text));
    return "";
  }
  catch (const ArchitectureLoadingException& failures)
  {
    return aux::join(failures.getMessages(), "\n");
  }
}

/// Two inputs into a sum inside a group, with all else that a file can hold.
GroupPtr createArchitecture()
{
  const GroupPtr root = createGroup();
  for (const char* name : {"a", "b"})
    root->create("lirka.processing.sources.GaussInput", name);
  const GroupPtr group = createGroup();
  root->add(group, "group");
  group->create("lirka.processing.steps.Sum", "sum");
  // Both inputs end in the same slot "terms", which takes several. Each connection crosses the
  // border of the group.
  for (const char* name : {"a", "b"})
    Group::connectAcrossGroups(root->getElementAs<Step>(GroupPath(name))->getOutputSlot("Gauss input"),
                               group->getElementAs<Step>(GroupPath("sum"))->getInputSlot("terms"));
  root->create("lirka.processing.LoopedTrigger", "slow thread");
  root->getElementAs<LoopedTrigger>(GroupPath("slow thread"))->setStepSize(unit::Time::from_value(0.5));
  root->addCustomParameter("lirka.aux.DoubleParameter", "strength");
  root->addCustomParameter("lirka.aux.UIntParameter", "steps"); // called like a section of the file
  root->getParameterAs<aux::UIntParameter>("steps")->setValue(7);
  for (const char* name : {"second field", "first field"}) // in the order in which they shall compute
    root->create("lirka.dynamics.NeuralField", name);
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setSource(root->getParameter("strength"));
  link->setTarget(root->getElement(GroupPath("a"))->getParameter("amplitude"));
  root->addParameterLink(ElementPtr(), root->getElement(GroupPath("a")), link);
  for (const char* text : {"first", "second"})
  {
    root->createScript("testscripts.Note");
    root->getOrderedScripts().back()->getParameterAs<aux::StringParameter>("text")->setValue(text);
  }
  group->setCommentString("adds both");
  group->create("lirka.dynamics.NeuralField", "field");
  root->connectTrigger(root->getElementAs<Trigger>("slow thread"), group);
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  // The recorder is shared, so registrations of earlier tests could show up in the text.
  recorder->clear();
  const OwnedDataPtr sum = stepOf(group, "sum")->getOutputSlot("sum");
  recorder->registerData(sum->getData(), unit::Time::from_value(0.5), sum->getDataPath().toString());
  return root;
}
}

TEST(GroupFileFormatV1, givesBackTheSameArchitecture)
{
  const GroupPtr original = createArchitecture();
  const std::string text = write(original);
  for (const char* part : {"adds both", "group.sum[OUTPUT].sum", "second", "slow thread"})
    EXPECT_NE(std::string::npos, text.find(part)) << part;
  const GroupPtr reread = read(text);
  EXPECT_FALSE(reread->getOrderedScripts().back()->getParameter("text")->isChanged());
  EXPECT_EQ(text, write(reread));

  // It works too, not only looks the same.
  reread->getParameterAs<aux::DoubleParameter>("strength")->setValue(3);
  const auto sum = stepOf(reread, "group.sum")->getOutput("sum");
  double maximum = 0;
  cv::minMaxIdx(boost::dynamic_pointer_cast<const aux::MatData>(sum)->getData(), nullptr, &maximum);
  // The parameter link carries the strength of 3 to the amplitude of "a", and "b" adds 1, so the
  // peak is 3 + 1 = 4.
  EXPECT_NEAR(4, maximum, 1e-6);
}

TEST(GroupFileFormatV1, givesBackSeveralConnectionsBetweenTheSameSlots)
{
  const GroupPtr group = createGroup();
  const StepPtr value = addValue(group, "value", 3), sum = addSum(group, "sum");
  for (int i = 0; i < 2; ++i) // as when two ways through a group become one
    connect(value, sum);
  const std::string text = write(group);
  // Both connections have to survive, because the sum counts the value once for each: 3 + 3 = 6.
  EXPECT_EQ(6, valueOf(stepOf(read(text), "sum")));
  // Reading the same text into the filled group fails, as the names are taken, and must not add
  // further connections to the sum that is already there.
  EXPECT_NE("", errorsOf(group, text)) << "It is all there already.";
  EXPECT_EQ(6, valueOf(sum));
}

TEST(GroupFileFormatV1, warnsOfSeveralConnectionsToAnInputThatTakesOne) // as programs write them
{
  const LogRecorder log;
  // The type of a step is its key, so keys repeat within "steps" and the reader must keep each of
  // them.
  read(R"({"meta": {"format": "1"},
    "groups": {"group": {"meta": {"format": "1"}, "connectors": {"place": "true"}}},
    "steps": {
      "lirka.processing.sources.GaussInput": {"name": "left"},
      "lirka.processing.sources.GaussInput": {"name": "right"},
      "lirka.processing.steps.Sum": {"name": "sum"}},
    "connections": [
      {"source": "left.Gauss input", "target": "sum.terms"}, {"source": "right.Gauss input", "target": "sum.terms"},
      {"source": "left.Gauss input", "target": "group.place"},
      {"source": "right.Gauss input", "target": "group.place"}]})");
  // The sum takes both sources without a word. The connector "place" takes one, so the second
  // connection to it gives the single warning.
  ASSERT_EQ(1u, log.warnings().size()) << aux::join(log.warnings(), "\n");
  for (const char* name : {"right.Gauss input", "group.place"})
    EXPECT_NE(std::string::npos, log.warnings()[0].find(name)) << log.warnings()[0];
}

TEST(GroupFileFormatV1, letsStepsInGroupsComputeInTheSameOrderAsBefore)
{
  const GroupPtr root = createGroup(), group = addGroup(root, "group");
  for (const char* name : {"sender", "early", "other"})
    group->create("lirka.processing.steps.NoopLooped", name);
  Group::connectAcrossGroups(addValue(root, "value")->getOutputSlot("Gauss input"),
                             stepOf(group, "sender")->getInputSlot("input"));
  for (const char* name : {"early", "other"})
    group->connectSlots("sender.output", std::string(name) + ".input");
  // The new name sorts before "early", while the step was created after it. An order rebuilt from
  // the names would therefore differ from the old one.
  stepOf(group, "other")->setName("another");
  const GroupPtr reread = read(write(root));
  for (const GroupPtr& architecture : {root, reread})
  {
    // A new amplitude followed by a single step makes the order visible: a step that computes
    // before the sender works with the sender's former output.
    stepOf(architecture, "value")->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(7);
    architecture->stepTriggers();
  }
  const auto matrixOf = [](const GroupPtr& architecture, const char* path) {
    return boost::dynamic_pointer_cast<const aux::MatData>(stepOf(architecture, path)->getOutput("output"))->getData();
  };
  for (const char* path : {"group.early", "group.another"})
    EXPECT_TRUE(equalMatrices(matrixOf(root, path), matrixOf(reread, path))) << path;
}

TEST(GroupFileFormatV1, computesWhatFollowsFromInputsInsideGroups)
{
  aux::Singleton<aux::Recorder>::getInstance()->clear();
  const GroupPtr root = createGroup();
  const StepPtr first = addSum(root, "first"), second = addSum(root, "second");
  connect(first, second); // before anything reaches the first one
  connect(addValue(addGroup(root, "group"), "value", 3), first);
  // The connection between the sums was made while both were empty, so the value has to travel on
  // through it later, in the live group as well as after reading.
  EXPECT_EQ(3, valueOf(second));
  EXPECT_EQ(3, valueOf(stepOf(read(write(root)), "second")));
}

TEST(GroupFileFormatV1, addsAPartToWhatIsThere)
{
  const GroupPtr root = createArchitecture();
  root->setName("root");
  root->addConnector("in", true);
  // Neither value occurs in the part that is read below, so both have to stay as they are; the
  // same goes for the name and the connector.
  root->getParameterAs<aux::DoubleParameter>("strength")->setValue(3);
  root->getParameterAs<aux::DoubleParameter>("time factor")->setValue(0.5);
  const std::string before = write(root);
  // The part connects its new step to "in", which belongs to the group already. Its empty "groups"
  // entry must not remove the group that is there.
  EXPECT_EQ("", errorsOf(root, R"({"meta": {"format": "1"}, "groups": "", "steps": {
    "lirka.processing.steps.Sum": {"name": "pasted"}}, "connections": [{"source": "in.output", "target": "pasted.terms"}]})"));
  ASSERT_TRUE(root->contains("pasted"));
  root->remove(root->getElement("pasted"));
  EXPECT_EQ(before, write(root));
}

TEST(GroupFileFormatV1, readsAllButTheBadEntries)
{
  const GroupPtr group = createGroup();
  const LogRecorder log;
  // Good and bad entries alternate, so a reader that gave up at the first failure would miss the
  // good ones behind it. The failures cover unknown types, missing ends of a connection, a
  // connector value that is neither true nor false, a format of "x" in a nested group and an
  // equation that does not parse.
  const std::string errors = errorsOf(group, R"({
    "meta": {"format": "1"},
    "steps": {
      "lirka.processing.steps.Missing": {"name": "gone"},
      "lirka.processing.sources.GaussInput": {"name": "good", "amplitude": "2"},
      "lirka.processing.steps.Sum": {"name": "sum"}
    },
    "time factor": "0.5", "connectors": {"a.b": "true", "in": "true", "odd": "perhaps"},
    "groups": {"part": {"meta": {"format": "x"}, "steps": {"lirka.processing.steps.Sum": {"name": "sum"}}}},
    "connections": [
      {"source": "nobody.output", "target": "sum.terms"},
      {"source": "good.Gauss input"},
      {"source": "good.Gauss input", "target": "sum.terms"}
    ],
    "triggers": {
      "lirka.processing.steps.Sum": {"name": "no trigger", "listeners": ["sum"]},
      "lirka.processing.LoopedTrigger": {"name": "thread", "listeners": ["missing step"]}
    },
    "records": {"sum[OUTPUT].sum": "often", "good_Gauss input": "2 s", "lost_output": "1 s", "sum[OUTPUT].x": "1 s"},
    "custom parameters": [{"name": "odd", "type": "no type"}],
    "parameter links": [{"type": "no link"}, {"type": "lirka.aux.DirectParameterLink", "source element": "part.new"},
      {"type": "lirka.aux.EquationParameterLink",
      "configuration": {"equation": "target = (source"}, "source parameter": "time factor",
      "target element": "good", "target parameter": "amplitude"}],
    "scripts": [{"type": "no script"}, {"type": "testscripts.Note"}]
  })");
  for (const char* entry :
       {"gone", "lirka.processing.steps.Missing", "nobody", "to \"\"", "no trigger", "missing step", "sum[OUTPUT].sum",
        "element \"lost\"", "name \"x\"", "odd", "no link", "\"target = (source\"", "no script", "a.b"})
    EXPECT_NE(std::string::npos, errors.find(entry)) << entry << " is not in:\n" << errors;
  EXPECT_TRUE(stepOf(group, "sum")->getInput("terms"));
  EXPECT_TRUE(group->contains("thread"));
  EXPECT_EQ((std::map<std::string, bool>{{"in", true}}), group->getConnectorMap());
  EXPECT_EQ(0.5, group->getTimeFactor());
  EXPECT_TRUE(group->nameExists("part.sum"));
  // The link with an unknown type is dropped. The one with the missing source "part.new" and the
  // one with the broken equation both stay in the list.
  EXPECT_EQ(2u, group->getParameterLinks().size());
  EXPECT_NE(std::string::npos, aux::join(log.warnings(), "\n").find("part.new"))
    << "Its target would change unnoticed.";
  EXPECT_NE(0.5, stepOf(group, "good")->getParameter("amplitude")->asNumber()) << "nobody knows what the link means";
  EXPECT_EQ(1u, group->getScripts().size());
  const auto recorded = aux::Singleton<aux::Recorder>::getInstance()->getRegisteredData();
  // Of the four records just the second is usable: "often" is no time, "lost" no element and "x"
  // no data. "good_Gauss input" is the older spelling and becomes a full data path.
  ASSERT_EQ(1u, recorded.size());
  EXPECT_EQ("good[OUTPUT].Gauss input", recorded.begin()->first);
}

TEST(GroupFileFormatV1, readsAllOfAStepButTheBadEntries)
{
  const GroupPtr library = createGroup();
  library->create("lirka.dynamics.NeuralField", "field");
  const StepPtr field = stepOf(library, "field");
  field->setCommentString("keep me");
  field->getParameterAs<aux::DoubleParameter>("global inhibition")->setValue(-0.5); // stands behind the sigmoid
  const std::string text = write(library);
  // Damages two places: the type of the sigmoid is made unknown, and an unknown kernel is put in
  // front of the others.
  const std::string damaged =
    aux::replaceAll(aux::replaceAll(text, "lirka.aux.math.AbsSigmoid", "lirka.aux.math.Unknown"),
                    R"("lateral kernels": {)", R"("lateral kernels": {"lirka.aux.kernel.Unknown": "", )");
  ASSERT_NE(std::string::npos, damaged.find("lirka.aux.kernel.Unknown"));
  const GroupPtr root = createGroup();
  EXPECT_NE(std::string::npos, errorsOf(root, damaged).find("lirka.aux.math.Unknown"));
  // The damaged entries are passed over and the rest is read, including the inhibition behind the
  // sigmoid. The text equals the undamaged one, so the sigmoid kept the type it has in a new
  // field.
  EXPECT_EQ(text, write(root));

  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  aux::writeJsonFile(file, parse(damaged));
  const GroupPtr other = createGroup();
  // The import reports the unknown type by an exception, but the step is left in the group with
  // what could be read.
  EXPECT_THROW(other->importStepFromFile("field", file), aux::UnknownTypeException);
  ASSERT_TRUE(other->contains("field"));
  EXPECT_EQ("keep me", stepOf(other, "field")->getCommentString());
}

TEST(GroupFileFormatV1, keepsAGroupWhoseNameIsTakenUnderItsKey)
{
  // The name of the group is taken by the step, so its key serves as the name instead. "inner" has
  // no contents and no format and still has to survive the second round.
  const GroupPtr root = read(R"({"meta": {"format": "1"}, "steps": {"lirka.processing.steps.Sum": {"name": "taken"}},
                                 "groups": {"key": {"name": "taken", "groups": {"inner": {}}}}})");
  EXPECT_TRUE(read(write(root))->nameExists("key.inner"));
}

TEST(GroupFileFormatV1, recordsWhatOlderFilesNameByStepAndData)
{
  const GroupPtr root = createGroup();
  // These records join step and data with an underscore and say nothing of the role, which has to
  // be found out: a buffer for one, an output for the other.
  EXPECT_EQ("", errorsOf(root, R"({"steps": {"lirka.dynamics.NeuralField": {"name": "field"}},
                                   "records": {"field_activation": "1 s", "field_sigmoided activation": "1 s"}})"));
  const auto recorded = aux::Singleton<aux::Recorder>::getInstance()->getRegisteredData();
  EXPECT_EQ(1u, recorded.count("field[BUFFER].activation"));
  EXPECT_EQ(1u, recorded.count("field[OUTPUT].sigmoided activation"));
}

TEST(GroupFileFormatV1, takesTheTimingOfOlderFilesFromTheirTriggers)
{
  // Neither the group's loop mode nor its time step is stated here; both have to come from the
  // triggers.
  const std::string text = R"({
    "time factor": "1",
    "steps": {"lirka.dynamics.NeuralField": {"name": "field"}},
    "triggers": {
      "lirka.processing.LoopedTrigger": {"name": "default trigger", "loop mode": "lirka::aux::LoopMode::RealTime",
                                         "fake Euler step size": "0.03 s", "listeners": ["field"]},
      "lirka.processing.LoopedTrigger": {"name": "other", "loop mode": "lirka::aux::LoopMode::RealTime", "fake Euler step size": "0.01 s"}
    }
  })";
  const GroupPtr group = createGroup();
  EXPECT_EQ("", errorsOf(group, text));
  // The "default trigger" of the text becomes the "default thread", with its listener, instead of
  // standing beside a third trigger.
  EXPECT_EQ(2u, group->listLoopedTriggers(false).size());
  EXPECT_TRUE(group->getElementAs<LoopedTrigger>("default thread")->isListener(stepOf(group, "field")));
  EXPECT_EQ(aux::LoopMode::RealDT, group->getLoopMode());
  // Of the step sizes 0.03 s and 0.01 s the expected one is 0.01 s, which is both the smaller and
  // the later.
  EXPECT_DOUBLE_EQ(0.01, group->getSimulationTimeStep().value());
  EXPECT_EQ(write(group), write(read(write(group))));
}

TEST(GroupFileFormatV1, keepsThePaceThatAHandWrittenFileStates)
{
  // The group states its own pace here, so the loop mode and the fake Euler step of "slow", in the
  // manner of older files, must not override it.
  const GroupPtr group = read(R"({
    "meta": {"format": "1"}, "loop mode": "Fixed",
    "simulation euler step": "0.005 s", "default CPU step": "0.004 s",
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "default thread", "listeners": ""},
                 "lirka.processing.LoopedTrigger": {"name": "slow", "step size": "0.5 s", "fake Euler step size": "0.1 s",
                                                    "loop mode": "RealTime"}}
  })");
  EXPECT_EQ(aux::LoopMode::Fixed, group->getLoopMode());
  EXPECT_DOUBLE_EQ(0.005, group->getSimulationTimeStep().value());
  EXPECT_DOUBLE_EQ(0.004, group->getDefaultCPUStep().value());
  const auto usesDefault = [&](const char* name) {
    return group->getElementAs<LoopedTrigger>(name)
      ->LoopedThread::getParameterAs<aux::BoolParameter>("use default CPU step")
      ->getValue();
  };
  EXPECT_TRUE(usesDefault("default thread"));
  EXPECT_FALSE(usesDefault("slow"));
  EXPECT_DOUBLE_EQ(0.5, group->getElementAs<LoopedTrigger>("slow")->getStepSize().value());
  EXPECT_EQ(write(group), write(read(write(group))));
}

TEST(GroupFileFormatV1, givesValidNamesToElementsWhoseOwnNobodyCouldUse)
{
  const LogRecorder log;
  // Connections, listeners and records still use the names as the file states them, so the reader
  // has to translate these after it has renamed an element.
  const GroupPtr group = read(R"({
    "meta": {"format": "1"},
    "steps": {
      "lirka.processing.sources.GaussInput": {"name": "source"},
      "lirka.processing.steps.Sum": {"name": "a.b"},
      "lirka.processing.steps.Sum": {"name": ""},
      "lirka.processing.steps.Sum": {"name": "default thread"},
      "lirka.processing.steps.Sum": {"name": "twice"},
      "lirka.processing.steps.Sum": {"name": "twice"},
      "lirka.dynamics.NeuralField": {"name": "field.1"}
    },
    "groups": {
      "": {"steps": {"lirka.processing.steps.Sum": {"name": "inner"}}},
      "part": {"name": "v1.2", "connectors": {"in": "true"},
               "steps": {"lirka.processing.steps.Sum": {"name": "c.d"}},
               "connections": [{"source": "in.output", "target": "c.d.terms"}]},
      "twice": {"groups": {"innermost": {}}}
    },
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "my.thread", "listeners": ["field.1"]}},
    "connections": [
      {"source": "source.Gauss input", "target": "a.b.terms"},
      {"source": "source.Gauss input", "target": ".terms"},
      {"source": "source.Gauss input", "target": "default thread.terms"},
      {"source": "source.Gauss input", "target": "v1.2.in"}
    ],
    "records": {"v1.2.c.d[OUTPUT].sum": "1 s"}
  })");
  const auto countRenamed = [&] {
    const std::vector<std::string> warnings = log.warnings();
    return std::count_if(warnings.begin(), warnings.end(),
                         [](const std::string& warning) { return warning.find("is called") != std::string::npos; });
  };
  // Ten elements are renamed: the steps "a.b", "", "default thread", the second "twice" and
  // "field.1", the groups "", "v1.2" and "twice", the inner step "c.d" and the trigger
  // "my.thread".
  EXPECT_EQ(10, countRenamed()) << aux::join(log.warnings(), "\n");
  EXPECT_EQ(4u, group->getDataConnections().size());
  EXPECT_TRUE(stepOf(group, "part.c_d")->getInput("terms")) << "its key was a good name";
  EXPECT_TRUE(group->getElementAs<Trigger>("my_thread")->isListener(stepOf(group, "field_1")));
  // Both parts of the path have changed: "v1.2" took its key "part" and "c.d" became "c_d".
  EXPECT_EQ("part.c_d[OUTPUT].sum", aux::Singleton<aux::Recorder>::getInstance()->getRegisteredData().begin()->first);
  // The two steps called "twice" use up the first two names, so the group gets the third.
  EXPECT_TRUE(group->nameExists("twice 3.innermost"));
  const std::string text = write(group);
  EXPECT_EQ(text, write(read(text)));
  // The log still records, so the same count shows that reading the written names renamed nothing.
  EXPECT_EQ(10, countRenamed());
  EXPECT_THROW(stepOf(group, "source")->setName("default thread"), aux::ValidationFailedException);
  EXPECT_THROW(group->addConnector("default thread", true), aux::ValidationFailedException);
}

TEST(GroupFileFormatV1, keepsCustomParametersThatAreCalledLikeKeysOfTheFile)
{
  const GroupPtr root = createGroup();
  root->setCommentString("about the group");
  for (const char* name : {"comments", "stored data", "meta", "groups", "linked file", "linked group template"})
  {
    const aux::ParameterPtr parameter = root->addCustomParameter("lirka.aux.StringParameter", "new parameter");
    parameter->setName(name); // as users do
    // Each value equals its name, so a mix-up with the file's own entry of that name would show.
    parameter->readFromNode(aux::ConfigurationNode(name));
  }
  const GroupPtr reread = read(write(root));
  EXPECT_EQ(write(root), write(reread));
  EXPECT_EQ("comments", reread->getParameterAs<aux::StringParameter>("comments")->getValue());
  EXPECT_EQ("about the group", reread->getCommentString());
}

TEST(GroupFileFormatV1, warnsOnceOfEachPartOfAFileThatNothingReads)
{
  const LogRecorder log;
  // "ui view" and the empty "comments" must pass without a warning. "steps" occurs twice and is
  // warned of, though "sum" in the second block is read.
  const GroupPtr group = read(R"({
    "meta": {"format": "1"}, "lop mode": "x", "ui view": "", "connections": "a to b",
    "steps": {"lirka.dynamics.NeuralField": {
      "name": "field", "comments": "", "restng level": "-1", "sizes": "50",
      "lateral kernels": {"lirka.aux.kernel.Gauss": {"amplitud": "3"}}, "noise correlation kernel": {"sigma": "2"}}},
    "steps": {"lirka.processing.steps.Sum": {"name": "sum", "term": "x"}},
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "thread", "listeners": ["field"], "stepsize": "1 s"},
                 "lirka.processing.LoopedTrigger": {"name": "slow", "listeners": "field"}}
  })");
  EXPECT_TRUE(group->contains("sum"));
  std::vector<std::string> warnings = log.warnings();
  // Pairs an element with a key that its warning has to name. An empty element matches any
  // warning, since an empty text is found everywhere.
  for (const auto& [element, key] :
       std::initializer_list<std::pair<const char*, const char*>>{{"group", "lop mode"},
                                                                  {"group", "connections"},
                                                                  {"group", "steps"},
                                                                  {"field", "restng level"},
                                                                  {"", "sizes"},
                                                                  {"field", "amplitud"},
                                                                  {"field", "sigma"},
                                                                  {"sum", "term"},
                                                                  {"thread", "stepsize"},
                                                                  {"slow", "listeners"}})
  {
    const auto found = std::find_if(warnings.begin(), warnings.end(), [&](const std::string& warning) {
      return warning.find(element) != std::string::npos && warning.find(key) != std::string::npos;
    });
    ASSERT_NE(warnings.end(), found) << key << " is not in:\n" << aux::join(warnings, "\n");
    // Each match is taken out, so one warning cannot serve two entries, and whatever is left at
    // the end is one too many.
    warnings.erase(found);
  }
  EXPECT_EQ("", aux::join(warnings, "\n"));
}

TEST(GroupFileFormatV1, givesBackFieldsWithoutDimensions)
{
  const GroupPtr group = createGroup();
  group->create("lirka.dynamics.NeuralField", "node");
  stepOf(group, "node")->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(0);
  EXPECT_EQ(write(group), write(read(write(group))));
}

TEST(GroupFileFormatV1, readsKernelsWithTooFewWidths)
{
  const LogRecorder log;
  // The kernel gets one width where it needs more. The entry behind it, "time scale", must still
  // be read.
  const GroupPtr group = read(R"({"meta": {"format": "1"}, "steps": {"lirka.dynamics.NeuralField": {
    "name": "field", "lateral kernels": {"lirka.aux.kernel.RotatedGauss": {"sigmas": ["3"]}}, "time scale": "7"}}})");
  EXPECT_EQ(7, stepOf(group, "field")->getParameterAs<aux::DoubleParameter>("time scale")->getValue());
  ASSERT_EQ(1u, log.warnings().size());
  EXPECT_NE(std::string::npos, log.warnings()[0].find("sigmas")) << log.warnings()[0];
}

TEST(GroupFileFormatV1, warnsOfListsWithMoreValuesThanTheStepTakes)
{
  const LogRecorder log;
  read(R"({"meta": {"format": "1"}, "steps": {
    "lirka.processing.ConstVector": {"name": "place", "entries": ["1", "2", "3"]},
    "lirka.processing.ConstVector": {"name": "good", "number of vector entries": "3", "entries": ["1", "2", "3"]}}})");
  // Without "number of vector entries" the first step has room for one value, and the other two
  // are dropped with a warning. The second step states 3 and takes them all.
  EXPECT_EQ((std::vector<std::string>{R"("place" takes only 1 of the 3 values that the file holds for "entries".)"}),
            log.warnings());
}

TEST(GroupFileFormatV1, givesBackLinkedSizesOfInputsWithDifferentDimensions)
{
  const GroupPtr root = createGroup();
  for (const char* name : {"plane", "volume"})
    root->create("lirka.processing.sources.GaussInput", name);
  const ElementPtr plane = root->getElement(GroupPath("plane")), volume = root->getElement(GroupPath("volume"));
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setLinkedParameters(plane->getParameter("sizes"), volume->getParameter("sizes"));
  root->addParameterLink(plane, volume, link);
  // Raised after the link was made, so one link joins sizes of different length: the plane keeps
  // two values while the volume holds three.
  volume->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(3);
  volume->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({10, 20, 30});
  const LogRecorder log;
  const GroupPtr reread = read(write(root));
  const auto sizes = [&](const char* name) {
    return reread->getElement(GroupPath(name))->getParameterAs<aux::UIntVectorParameter>("sizes")->getValue();
  };
  // The plane takes the first two of 10, 20 and 30. Reading must neither cut the volume to the
  // plane's length nor warn of surplus values.
  EXPECT_EQ((std::vector<unsigned int>{10, 20}), sizes("plane"));
  EXPECT_EQ((std::vector<unsigned int>{10, 20, 30}), sizes("volume"));
  EXPECT_EQ(std::vector<std::string>(), log.warnings());
}

TEST(GroupFileFormatV1, keepsTheRecordingsOfAnArchitectureWhenTheFormerOneEnds)
{
  const std::string text = R"({
    "meta": {"format": "1"},
    "steps": {"lirka.processing.sources.GaussInput": {"name": "value"}, "lirka.processing.steps.Sum": {"name": "sum"}},
    "groups": {"group": {"meta": {"format": "1"}, "connectors": {"in": "true", "out": "false"}}},
    "connections": [{"source": "value.Gauss input", "target": "sum.terms"},
                    {"source": "value.Gauss input", "target": "group.in"}],
    "records": {"group[INPUT].in": "1 s", "group[OUTPUT].out": "1 s", "sum[INPUT].terms": "1 s", "sum[OUTPUT].sum": "1 s"}
  })";
  GroupPtr former = read(text);
  const GroupPtr next = read(text);
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  const auto recorded = recorder->getRegisteredData();
  // Four and not eight, since both architectures register the same paths. When the former one
  // ends, it has to leave the entries that now belong to the next.
  EXPECT_EQ(4u, recorded.size());
  former.reset();
  EXPECT_EQ(recorded, recorder->getRegisteredData());
}

TEST(GroupFileFormatV1, letsStepsOfLinkedGroupsBeginWithTheValuesSetForThem)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  // The library sets "rest" to -7 and links it to the resting level of the field.
  read(R"({"meta": {"format": "1"}, "groups": {"part": {
    "meta": {"format": "1"}, "name": "part", "rest": "-7",
    "steps": {"lirka.dynamics.NeuralField": {"name": "field"}},
    "custom parameters": [{"name": "rest", "type": "lirka.aux.DoubleParameter"}],
    "parameter links": [{"type": "lirka.aux.DirectParameterLink", "source parameter": "rest",
                         "target element": "field", "target parameter": "resting level"}]}}})")
    ->writeJson(file);
  const GroupPtr root = read(R"({"meta": {"format": "1"}, "groups": {"part": {
    "meta": {"format": "1"}, "linked file": ")"
                             + file + R"(", "linked group name": "part", "name": "part", "rest": "-3"}}})");
  // The activation has to start at the -3 set beside the link. Had the field been prepared with
  // the library's value and not again, it would begin at -7.
  const auto activation = stepOf(root, "part.field")->getBuffer("activation");
  EXPECT_EQ(-3, boost::dynamic_pointer_cast<const aux::MatData>(activation)->getData().at<float>(0, 0));
}

TEST(GroupFileFormatV1, linksParametersThatItCallsByFormerNames)
{
  // The text says "sigmoid" where the step now has "function", both for the entry and for the
  // link's target "sigmoid.beta".
  const GroupPtr root = read(R"({"meta": {"format": "1"},
    "steps": {"lirka.processing.TransferFunction": {"name": "shape", "sigmoid": {"type": "lirka.aux.math.ExpSigmoid"}}},
    "custom parameters": [{"name": "steepness", "type": "lirka.aux.DoubleParameter"}], "steepness": "7", "name": "root",
    "parameter links": [{"type": "lirka.aux.DirectParameterLink", "source parameter": "steepness",
                         "target element": "shape", "target parameter": "sigmoid.beta"}]})");
  EXPECT_EQ(7, root->getElement(GroupPath("shape"))->getParameter("function.beta")->asNumber());
  EXPECT_NE(std::string::npos, write(root).find("\"function.beta\""));
}

TEST(GroupFileFormatV1, followsLinkedGroupsThatOnlyHoldParameters)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("constants.json").toStdString();
  const GroupPtr library = createGroup(), root = createGroup();
  const auto size = addGroup(library, "constants")->addCustomParameter("lirka.aux.UIntParameter", "size");
  library->writeJson(file);
  // Declares the same group of the file as a template too, so that root can refer to it in two
  // ways: by file and by declaration.
  boost::make_shared<GroupDeclaration>("offered constants", file, "constants", "My category")->declare();
  root->createLinkedGroup("constants", file);
  root->createLinkedTemplate("constants", file, "offered constants");
  // Saved while the size still has its first value; the library changes afterwards, so a 7 has to
  // come from following the links on reading.
  const std::string saved = write(root);
  size->setNumber(7);
  library->writeJson(file);
  const GroupPtr opened = read(saved);
  for (const char* name : {"constants", "constants 2"})
    EXPECT_EQ(7u, opened->getElement(GroupPath(name))->getParameterAs<aux::UIntParameter>("size")->getValue()) << name;
}

TEST(GroupFileFormatV1, givesBackTheValueThatALinkSharesWithALinkedGroup)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  std::ofstream(file) << R"({"meta": {"format": "1"}, "groups": {"part": {"meta": {"format": "1"}, "name": "part",
    "steps": {"lirka.dynamics.NeuralField": {"name": "field", "resting level": "-7"}}}}})";
  // The equation is target = -6 - source. With a source of -3 both ends are -3. Taken from the
  // linked file, the field's -7 would give -6 + 7 = 1, so the stated -3 has to win in both
  // directions.
  for (const auto& [source, target] : {std::pair("own", "part.field"), {"part.field", "own"}})
  {
    const GroupPtr root =
      read(R"({"meta": {"format": "1"}, "steps": {"lirka.dynamics.NeuralField": {"name": "own", "resting level": "-3"}},
        "groups": {"part": {"meta": {"format": "1"}, "linked group name": "part", "linked file": ")"
           + file + R"("}}, "parameter links": [{"type": "lirka.aux.EquationParameterLink", "source element": ")"
           + source + R"(", "source parameter": "resting level", "target element": ")" + target
           + R"(", "target parameter": "resting level", "configuration": {"equation": "target = -6 - source"}}]})");
    for (const char* name : {"own", "part.field"})
      EXPECT_EQ(-3, stepOf(root, name)->getParameterAs<aux::DoubleParameter>("resting level")->getValue())
        << name << " with the source " << source;
  }
}

TEST(GroupFileFormatV1, warnsOfContentsBesideALinkThatOnlyTheLinkedFileCanSet) // as scripts write them for each use
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  read(R"({"meta": {"format": "1"}, "groups": {"part": {
    "meta": {"format": "1"}, "name": "part", "steps": {"lirka.processing.steps.Sum": {"name": "sum"}}}}})")
    ->writeJson(file);
  const LogRecorder log;
  // The contents of "own" come from the linked file, so the "steps" beside the link have no effect
  // and are warned of. The empty "connections" and the nested "groups", which hold nothing but
  // interface settings, give no warning.
  read(
    R"({"meta": {"format": "1"}, "groups": {"own": {"meta": {"format": "1"}, "linked group name": "part", "linked file": ")"
    + file + R"(", "steps": {"lirka.processing.steps.Sum": {"name": "sum", "comments": "mine"}}, "connections": "",
        "groups": {"inner": {"ui": [{"type": "step"}], "groups": {"innermost": {"ui generic": {"width": "9"}}}}}}}})");
  ASSERT_EQ(1u, log.warnings().size()) << aux::join(log.warnings(), "\n");
  for (const char* name : {"\"own\"", "\"steps\""})
    EXPECT_NE(std::string::npos, log.warnings()[0].find(name)) << log.warnings()[0];
}

TEST(GroupFileFormatV1, keepsLinksToGroupsOfOtherFiles)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  const GroupPtr library = createArchitecture();
  library->getElementAs<Group>("group")->addCustomParameter("lirka.aux.DoubleParameter", "speed");
  library->getElementAs<Group>("group")->addCustomParameter("lirka.aux.DoubleParameter", "leak");
  library->getElementAs<Group>("group")->addCustomParameter("lirka.aux.DoubleVectorParameterPtr", "gains");
  library->getElementAs<Group>("group")->addCustomParameter("lirka.aux.FileParameter", "table");
  library->writeJson(file);
  // The library registered a record under its own path, which does not belong in the text compared
  // below.
  aux::Singleton<aux::Recorder>::getInstance()->clear();

  const GroupPtr root = createGroup();
  const ElementPtr linked = root->createLinkedGroup("group", file);
  ASSERT_TRUE(root->nameExists("group.sum"));
  // Three values are set on the linked group, while "leak" is left alone. The text has to hold
  // these three beside the link.
  linked->getParameterAs<aux::DoubleParameter>("speed")->setValue(2.5);
  linked->getParameterAs<aux::DoubleVectorParameter>("gains")->setValue({0.1, 2});
  linked->getParameterAs<aux::FileParameter>("table")->setValue("/tables/own.csv");
  root->addCustomParameter("lirka.aux.DoubleParameter", "pace");
  root->getParameterAs<aux::DoubleParameter>("pace")->setValue(2.5);
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setLinkedParameters(root->getParameter("pace"), linked->getParameter("speed"));
  root->addParameterLink(root, linked, link);
  addValue(root, "input");
  root->connectSlots("input.Gauss input", "group.external input");
  const std::string text = write(root);
  EXPECT_EQ(std::string::npos, text.find("lirka.processing.steps.Sum")) << "the other file holds the contents";
  const GroupPtr reread = read(text);
  EXPECT_TRUE(reread->nameExists("group.sum"));
  EXPECT_EQ(2.5, reread->getElement("group")->getParameterAs<aux::DoubleParameter>("speed")->getValue());
  EXPECT_EQ(text, write(reread));

  const ElementPtr definition = library->getElement("group");
  definition->getParameterAs<aux::DoubleParameter>("speed")->setValue(7);
  definition->getParameterAs<aux::DoubleParameter>("leak")->setValue(7);
  library->writeJson(file);
  // The same text is read against a changed library: "speed" was set here and stays 2.5, "leak"
  // was not and follows to 7.
  const GroupPtr following = read(text);
  for (const auto& [parameter, value] : {std::pair("speed", 2.5), std::pair("leak", 7.0)})
    EXPECT_EQ(value, following->getElement("group")->getParameterAs<aux::DoubleParameter>(parameter)->getValue())
      << "Only what was set here stays.";

  // The definition has changed since.
  library->getElementAs<Group>("group")->renameConnector("external input", "new input", true);
  library->getElement("group")->getParameter("speed")->setName("tempo");
  library->writeJson(file);
  const GroupPtr changed = createGroup();
  const LogRecorder log;
  // The text still names the connector "external input", which the library now calls "new input".
  EXPECT_NE(std::string::npos, errorsOf(changed, text).find("external input")) << "the connection is lost";
  EXPECT_EQ("The linked file has no parameter \"speed\" for the group \"group\". What was set here, 2.5, is kept until "
            "it is back.\n"
            "\"group\" has no parameter \"speed\", which a parameter link names.",
            aux::join(log.warnings(), "\n"));
  EXPECT_NO_THROW(changed->getElementAs<Group>("group")->pruneUnusedConnectors());
  // Saved while the library has no "speed". The value 2.5 must be in this text, or it could not
  // come back once the parameter has its name again.
  const std::string meanwhile = write(changed);
  definition->getParameter("tempo")->setName("speed");
  library->writeJson(file);
  EXPECT_EQ(2.5, read(meanwhile)->getElement("group")->getParameterAs<aux::DoubleParameter>("speed")->getValue())
    << "A colleague's new name must not cost the value.";

  std::remove(file.c_str());
  const GroupPtr without = createGroup();
  const std::string errors = errorsOf(without, text);
  // The message names the file that is missing. Troubles that follow from it, such as the
  // parameter link, are not listed by themselves.
  EXPECT_NE(std::string::npos, errors.find(file));
  EXPECT_EQ(std::string::npos, errors.find("parameter link")) << "only follows from the missing file: " << errors;
  EXPECT_EQ(text, write(without)) << "saving must lose neither the link nor the connections to it";
}

TEST(GroupFileFormatV1, keepsLinksThatCannotBeFollowed)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("circle.json").toStdString();
  const std::string link = R"("linked file": "absolute://)" + file + R"(", "linked group name": "a")";
  const std::string missing = R"("linked group template": "missing")";
  // Three links that lead nowhere: "b" inside "a" links to "a" again, "b" names a template that is
  // not declared, and "a" links to itself.
  for (const auto& [content, place] : {std::make_pair(link, R"("groups": {"b": {)"),
                                       std::make_pair(missing, R"("groups": {"b": {)"), std::make_pair(link, "")})
  {
    const std::string text =
      R"({"meta": {"format": "1"}, "groups": {"a": {)" + std::string(place) + content + (*place ? "}}}}}" : "}}}");
    aux::writeJsonFile(file, parse(text));
    const GroupPtr group = createGroup();
    EXPECT_NE("", errorsOf(group, text));
    const std::string saved = write(group);
    // Compares the first 20 characters, which for a file link end at "abso", so the rest of the
    // path may be written in another form.
    EXPECT_NE(std::string::npos, saved.find(content.substr(0, 20))) << saved;
    EXPECT_NE("", errorsOf(createGroup(), saved)) << "the link is still there";
  }
}

TEST(GroupFileFormatV1, followsLinkedGroupsThatNeedNoThreadForATime)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  const GroupPtr library = createGroup(), root = createGroup();
  const GroupPtr part = addGroup(library, "part");
  addSum(part, "sum");
  part->create("lirka.dynamics.NeuralField", "field");
  library->writeJson(file);
  root->createLinkedGroup("part", file);
  const std::string saved = write(root);
  // The saved text was written while the part held a looped field. Now the field goes, and the
  // text is read against the smaller library.
  part->remove(part->getElement("field"));
  // Used twice: 0 or 1 says whether the field is put back, and is also the number of elements that
  // the default thread then has to drive.
  for (const size_t driven : {0, 1})
  {
    if (driven)
      part->create("lirka.dynamics.NeuralField", "field");
    library->writeJson(file);
    const GroupPtr opened = createGroup();
    EXPECT_EQ("", errorsOf(opened, saved));
    EXPECT_EQ(driven, opened->getElementAs<Trigger>("default thread")->getTriggerCount());
  }
}

TEST(GroupFileFormatV1, keepsLinksToWhatIsLinkedInTurn)
{
  const QTemporaryDir folder;
  const std::string first = folder.filePath("first.json").toStdString();
  const std::string second = folder.filePath("second.json").toStdString();
  aux::Singleton<aux::Recorder>::getInstance()->clear();
  const GroupPtr definition = createGroup(), between = createGroup(), root = createGroup();
  addSum(addGroup(definition, "part"), "sum");
  definition->writeJson(first);
  // Builds a chain: root links to the second file, whose group links to the first file.
  between->createLinkedGroup("part", first);
  between->writeJson(second);
  root->createLinkedGroup("part", second);
  EXPECT_TRUE(root->nameExists("part.sum"));
  // The link of root names the nearest file, not the one at the end of the chain.
  EXPECT_EQ(second, root->getElementAs<Group>("part")->getLinkedFile().toString());

  // An empty group overwrites the first file, so the link inside the second file fails. Position 0
  // means that the message begins with the name of the second file, where the link stands.
  createGroup()->writeJson(first);
  EXPECT_EQ(0u, errorsOf(createGroup(), write(root)).find("In " + second + ": ")) << "Users look for it in their own.";
}
