/*
 * Drops the group templates into an otherwise empty architecture and checks how they behave as a
 * whole. DroppedTemplate owns the root group, feeds inputs with Gauss curves, lets time pass and
 * reduces an output to the places of its peaks. The tests change the inputs in several phases
 * without a reset, so each phase starts from the activity the previous one left behind. Two other
 * tests look at the declarations themselves, their icons, warnings and required plug-ins.
 */
#include "processing/Group.h"
#include "processing/GroupDeclaration.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

using namespace lirka;

namespace
{
using Places = std::vector<int>;

/// A template that was dropped into an architecture, with sources at its inputs.
struct DroppedTemplate
{
  explicit DroppedTemplate(const std::string& name, bool link = false) : root(new proc::Group)
  {
    root->postConstructor();
    const auto templates = aux::Singleton<proc::GroupDeclarationManager>::getInstance();
    group = boost::dynamic_pointer_cast<proc::Group>(templates->addGroupTemplateToGroup(name, root, link));
    // Noise moves peaks to the next place now and then.
    for (const proc::StepPtr& step : group->findAll<proc::Step>())
      for (const aux::ParameterPtr& parameter : step->getParameters())
        if (parameter->getName() == "input noise gain")
          dynamic_cast<aux::DoubleParameter&>(*parameter).setValue(0);
  }

  /// Puts a Gauss curve at a place of an input, or changes the one that is there.
  void feed(const std::string& input, double amplitude, int place = 0, int size = 50)
  {
    const std::string sum = input + " sum";
    const std::string source = input + " " + std::to_string(place);
    if (!root->nameExists(sum))
      root->create("lirka.processing.steps.Sum", sum);
    if (!root->nameExists(source))
    {
      root->create("lirka.processing.sources.GaussInput", source);
      set<aux::UIntParameter>(source, "dimensionality", 1);
      list<unsigned int>(source, "sizes", size);
      list<double>(source, "centers", place);
      root->connectSlots(source + ".Gauss input", sum + ".terms");
    }
    set<aux::DoubleParameter>(source, "amplitude", amplitude);
    if (!group->getInput(input))
      root->connectSlots(sum + ".sum", group->getName() + "." + input);
  }
  // A Gauss curve of size 1 with its center at 0 consists of its maximum, so the amplitude is the
  // value.
  void feedNode(const std::string& input, double value) { feed(input, value, 0, 1); }

  void run(double seconds)
  {
    // run(0.02) makes exactly one step, which the test of the two-layer field relies on.
    for (double time = 0; time < seconds; time += 0.02)
      root->stepTriggers(unit::Time::from_value(0.02));
    EXPECT_EQ(0, root->getTriggerablesInErrorStateCount());
  }

  cv::Mat output(const std::string& name) const
  {
    // Gives an empty matrix if the output is missing or holds something else, which peaks() then
    // reports as a failure.
    const auto data = boost::dynamic_pointer_cast<const aux::MatData>(group->getOutput(name));
    return data ? data->getData().clone() : cv::Mat();
  }
  /// The middle of each active region, in order.
  Places peaks(const std::string& name = "output") const
  {
    const cv::Mat activity = output(name);
    EXPECT_FALSE(activity.empty());
    Places middles;
    // While places are inactive, start moves along to the next one, so in a region it stays at its
    // first place. If 10 to 14 are active, the region ends at i = 14 and its middle is 12; for an
    // even number of places it is rounded down.
    for (int i = 0, start = 0; i < activity.rows; ++i)
    {
      const bool isActive = activity.at<float>(i) > 0.5;
      start = isActive ? start : i + 1;
      if (isActive && (i + 1 == activity.rows || activity.at<float>(i + 1) <= 0.5))
      {
        EXPECT_LT(i - start, 12) << name << ": a peak should not spread over the field";
        middles.push_back((start + i) / 2);
      }
    }
    return middles;
  }

  template<class P, class T> void set(const std::string& element, const std::string& parameter, const T& value)
  {
    // The cast to a reference throws if the parameter has another type, so a wrong P cannot go
    // unnoticed.
    dynamic_cast<P&>(*root->getElement(element)->getParameter(parameter)).setValue(value);
  }
  template<class T> void list(const std::string& element, const std::string& parameter, const T& value)
  {
    set<aux::VectorParameter<T>>(element, parameter, std::vector<T>{value});
  }

  proc::GroupPtr root;
  proc::GroupPtr group;
};
}

TEST(groupTemplates, areOfferedWithIconsAndReadWithoutComplaint)
{
  const DroppedTemplate first("node"); // also reads the settings, which are not there yet
  const LogRecorder log;
  const auto declarations = aux::Singleton<proc::GroupDeclarationManager>::getInstance()->getDefinitions();
  EXPECT_EQ(6, declarations.size());
  for (const auto& [name, declaration] : declarations)
    EXPECT_EQ(declaration->getIconPath(), declaration->determinedIconPath().toStdString()) << name;
  // Dropping each template reads its file, and the recorder collects the warnings of that.
  for (const auto& declaration : declarations)
    const DroppedTemplate dropped(declaration.first);
  EXPECT_EQ(std::vector<std::string>(), log.warnings());
}

TEST(groupTemplates, nameThePluginWithoutWhichNobodyCanReadThem)
{
  const auto templates = aux::Singleton<proc::GroupDeclarationManager>::getInstance();
  const auto mine = boost::make_shared<proc::GroupDeclaration>(
    "my node", aux::Path("resource://groupTemplates/fieldTemplates.json"), "node", "My category");
  const_cast<std::string&>(mine->getSource()) = "myPlugin"; // as whoever loads plug-ins does
  mine->declare();
  // A copy brings its elements along and does without the plug-in, while a link refers to the
  // declaration and needs whoever provides it.
  EXPECT_EQ(std::set<std::string>(), DroppedTemplate("my node", false).root->listRequiredPlugins());
  EXPECT_EQ(std::set<std::string>{"myPlugin"}, DroppedTemplate("my node", true).root->listRequiredPlugins());
  // The manager is shared by all tests of the program, and the one above counts its declarations.
  templates->removeDeclaration("my node");
}

TEST(groupTemplates, holdANodeThatIsActiveWithItsInput)
{
  for (const bool link : {false, true})
  {
    DroppedTemplate node("node", link);
    node.feedNode("input", 4);
    node.run(2);
    EXPECT_EQ(Places{}, node.peaks());
    node.feedNode("input", 6);
    node.run(2);
    EXPECT_EQ(Places{0}, node.peaks());
    // The same input of 4 left the node inactive before. Now that it is active, it has to stay so:
    // what the node does between its two thresholds depends on where it comes from.
    node.feedNode("input", 4);
    node.run(2);
    EXPECT_EQ(Places{0}, node.peaks()) << "the node should not flicker while its input is near the threshold";
    node.feedNode("input", 0);
    node.run(2);
    EXPECT_EQ(Places{}, node.peaks());
  }
}

TEST(groupTemplates, holdFieldsThatDifferInWhatTheyKeep)
{
  const struct
  {
    const char* name;
    // Both peaks survive in the plain field. The other two keep the one with the stronger input at
    // 12, and the self-sustained field holds it even without input.
    Places both, afterwards; // with a strong and a weaker input, and when these are gone
  } rows[] = {{"one-dimensional field", {12, 36}, {}},
              {"selective field (1D)", {12}, {}},
              {"self-sustained field (1D)", {12}, {12}}};
  for (const auto& row : rows)
  {
    DroppedTemplate field(row.name);
    field.feed("input", 8, 12);
    field.feed("input", 7, 36);
    field.run(3);
    EXPECT_EQ(row.both, field.peaks()) << row.name;
    field.feed("input", 0, 12);
    field.feed("input", 0, 36);
    // Long enough for a peak that merely decays slowly to be gone, so what is left sustains
    // itself.
    field.run(10);
    EXPECT_EQ(row.afterwards, field.peaks()) << row.name;
  }
}

TEST(groupTemplates, holdAFieldThatSelectsEvenAmongSimilarInputs)
{
  for (const double strength : {6, 8, 12})
  {
    DroppedTemplate field("selective field (1D)");
    field.feed("input", strength, 12);
    // The difference stays at 0.1 while the strength doubles from 6 to 12, so it gets ever smaller
    // in proportion. Still, one peak has to win, and it has to be the one with the stronger input.
    field.feed("input", strength - 0.1, 36);
    field.run(3);
    EXPECT_EQ(Places{12}, field.peaks()) << strength;
  }
}

TEST(groupTemplates, holdALayerThatInhibitsAnother)
{
  DroppedTemplate field("two-layer field");
  field.feed("input", 8, 25);
  // The largest total output of the first 25 steps, or 0.5 s. Inhibition from the second layer
  // builds up later, so the peak has to shrink below 80 % of this without vanishing.
  double mostActive = 0;
  for (int step = 0; step < 25; ++step)
  {
    field.run(0.02);
    mostActive = std::max(mostActive, cv::sum(field.output("output"))[0]);
  }
  field.run(3);
  EXPECT_EQ(Places{25}, field.peaks());
  EXPECT_LT(cv::sum(field.output("output"))[0], 0.8 * mostActive) << "the inhibition should come after the excitation";
  field.feed("input", 0, 25);
  field.run(3);
  EXPECT_EQ(Places{}, field.peaks());
}

TEST(groupTemplates, holdABehaviorThatEndsWhenItsGoalIsPerceived)
{
  DroppedTemplate behavior("elementary behavior");
  // Each call lets 3 s pass and continues from the state of the one before, so the order of the
  // phases is part of the test. The condition of satisfaction is a node, hence {0} when it is
  // active and {} when not.
  const auto expect = [&](const Places& intention, const Places& satisfaction, const char* when) {
    behavior.run(3);
    EXPECT_EQ(intention, behavior.peaks("intention")) << when;
    EXPECT_EQ(satisfaction, behavior.peaks("condition of satisfaction")) << when;
  };
  behavior.feed("goal", 1, 20);
  behavior.feed("perception", 1, 40);
  behavior.feedNode("task", 0);
  expect({}, {}, "without a task");
  behavior.feedNode("task", 1);
  expect({20}, {}, "while something else is perceived");
  // This adds a source at 20; the one at 40 stays. The intention has to end because its goal is
  // among the things perceived.
  behavior.feed("perception", 1, 20);
  expect({}, {0}, "when the goal is reached");
  // The satisfaction has to outlast the perception, or the intention would come back while the
  // task is still on. It is the end of the task that clears it.
  behavior.feed("perception", 0, 20);
  expect({}, {0}, "when the goal is out of sight again");
  behavior.feedNode("task", 0);
  expect({}, {}, "when the task is over");
}
