/*
 * Checks which steps compute, and in which order, once a step has finished, and that this stays
 * right while connections, groups and names change. Witness steps write their names into the log
 * of the fixture; fire() empties it, sets off the finished trigger of one step and returns what
 * was written. The step that is fired does not compute itself, so its name appears only if a loop
 * leads back to it.
 */
#include "processing/Trigger.h"

#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"
#include "tests/processing/StepTester.h"

#include <random>

using namespace lirka;
using namespace lirka::proc;

namespace
{
/// Writes its name whenever it computes.
class Witness : public Step
{
public:
  explicit Witness(std::vector<std::string>& log) : mLog(log)
  {
    // A collection, since several outputs lead into the one slot, as b and c do into d.
    declareInputCollection("in");
    declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F));
  }

private:
  void compute(const Arguments&) override { mLog.push_back(getName()); }
  std::vector<std::string>& mLog;
};

class Triggering : public ::testing::Test
{
protected:
  StepPtr add(const std::string& name, const GroupPtr& group)
  {
    const auto step = boost::make_shared<Witness>(log);
    group->add(step, name);
    return step;
  }

  // The name has to be that of a step directly in the root. The result is a copy, which later
  // computations leave alone.
  std::vector<std::string> fire(const std::string& name)
  {
    log.clear();
    root->getElementAs<Step>(name)->getFinishedTrigger()->trigger(ArgumentsPtr());
    return log;
  }

  // Declared before the root, so that it outlives the steps that hold a reference to it.
  std::vector<std::string> log;
  GroupPtr root = boost::make_shared<Group>();
};
}

TEST_F(Triggering, computesADiamondOnceAndInOrder)
{
  for (const char* name : {"a", "b", "c", "d", "x"})
    add(name, root);
  // The pairs are deliberately not in the order of computation. Passing the trigger straight on
  // along the connections would compute d twice, after b and after c; instead c has to wait for a
  // and b, and d for b and c.
  for (const auto& [from, to] : {std::pair("c", "d"), {"a", "b"}, {"a", "c"}, {"b", "c"}, {"b", "d"}, {"x", "a"}})
    root->connectSlots(from + std::string(".out"), to + std::string(".in"));
  EXPECT_EQ((std::vector<std::string>{"a", "b", "c", "d"}), fire("x"));
  root->disconnectSlots("b.out", "c.in");
  root->disconnectSlots("a.out", "c.in");
  // Without its two inputs c is no longer behind x, while d is still reached through b.
  EXPECT_EQ((std::vector<std::string>{"a", "b", "d"}), fire("x"));
}

TEST_F(Triggering, letsThoseBehindARemovedStepComputeOnce) // else deleting a thousand connected ones takes a minute
{
  for (const char* name : {"a", "b", "c", "d"})
    add(name, root);
  for (const auto& [from, to] : {std::pair("a", "b"), {"a", "c"}, {"b", "c"}, {"c", "d"}})
    root->connectSlots(from + std::string(".out"), to + std::string(".in"));
  log.clear();
  root->remove(root->getElement(GroupPath("a")));
  // The removal takes an input from both b and c, and c also lies behind b; still each computes
  // once, after what it depends on.
  EXPECT_EQ((std::vector<std::string>{"b", "c", "d"}), log);
}

TEST_F(Triggering, passesIntoAndOutOfGroups)
{
  const auto group = boost::make_shared<Group>();
  root->add(group, "group");
  for (const char* name : {"x", "last"})
    add(name, root);
  const StepPtr inner = add("inner", group);
  Group::connectAcrossGroups(root->getElementAs<Step>("x")->getOutputSlot("out"), inner->getInputSlot("in"));
  Group::connectAcrossGroups(inner->getOutputSlot("out"), root->getElementAs<Step>("last")->getInputSlot("in"));
  EXPECT_EQ((std::vector<std::string>{"inner", "last"}), fire("x"));
}

TEST_F(Triggering, followsEachConnectorOfAGroup)
{
  const auto group = boost::make_shared<Group>();
  root->add(group, "group");
  const OwnedDataPtr x = add("x", root)->getOutputSlot("out");
  const ExternalDataPtr first = add("first", group)->getInputSlot("in"),
                        second = add("second", group)->getInputSlot("in");
  // The two steps do not depend on each other, so either order is right and sorting makes the
  // results comparable.
  const auto fireSorted = [&] {
    std::vector<std::string> names = fire("x");
    std::sort(names.begin(), names.end());
    return names;
  };
  Group::connectAcrossGroups(x, first);
  EXPECT_EQ((std::vector<std::string>{"first"}), fireSorted());
  Group::connectAcrossGroups(x, second);
  EXPECT_EQ((std::vector<std::string>{"first", "second"}), fireSorted());
  Group::disconnectAcrossGroups(x, first);
  EXPECT_EQ((std::vector<std::string>{"second"}), fireSorted());
}

TEST_F(Triggering, goesOnThroughARenamedConnector)
{
  const auto group = boost::make_shared<Group>();
  root->add(group, "group");
  const StepPtr inner = add("inner", group);
  add("x", root);
  Group::connectAcrossGroups(root->getElementAs<Step>("x")->getOutputSlot("out"), inner->getInputSlot("in"));
  Group::connectAcrossGroups(inner->getOutputSlot("out"), add("last", root)->getInputSlot("in"));
  // Fires in the middle of the renaming, when an order built from a half-changed group could be
  // kept. The check after the renaming would then miss "last" or find it twice. Declared after the
  // group, the connection ends before it.
  const boost::signals2::scoped_connection connection =
    group->connectToSlotRenamedSignal([&](const auto&...) { fire("x"); }); // as triggers do that run meanwhile
  for (const bool isInput : {true, false})
  {
    // The first round needs the input connector at the front of the map, the second the output
    // connector, once the other is called "way in". The assertion guards this.
    const auto& [name, isFirstInput] = *group->getConnectorMap().begin();
    ASSERT_EQ(isInput, isFirstInput);
    root->connectSlots("x.out", add(name, root)->getName() + ".in"); // The order has to be built anew.
    group->renameConnector(name, isInput ? "way in" : "way out", isInput);
    fire("x");
    EXPECT_EQ(1, std::count(log.begin(), log.end(), "last")) << isInput;
  }
}

TEST_F(Triggering, isUpToDateAfterEveryEdit)
{
  const auto group = boost::make_shared<Group>(), deeper = boost::make_shared<Group>();
  root->add(group, "group");
  group->add(deeper, "deeper");
  std::vector<StepPtr> steps;
  // Steps 0, 3, 6 and 9 go to the root, 1, 4, 7 and 10 to the group, the others to the deeper one,
  // so that connections cross up to two borders.
  for (int i = 0; i < 12; ++i)
    steps.push_back(add("step " + std::to_string(i), std::array{root, group, deeper}[i % 3]));
  // The fixed seed gives the same edits in every run, so a failure can be repeated.
  std::mt19937 random(7);
  std::set<std::pair<size_t, size_t>> connected;
  for (int edit = 0; edit < 500; ++edit)
  {
    const size_t to = 1 + random() % 11, from = random() % to; // only onward, so that there is no loop
    const OwnedDataPtr output = steps[from]->getOutputSlot("out");
    // Toggles the pair: one that is new gets connected, one that was there already is cut.
    if (connected.insert({from, to}).second)
      Group::connectAcrossGroups(output, steps[to]->getInputSlot("in"));
    else if (connected.erase({from, to}) > 0)
      Group::disconnectAcrossGroups(output, steps[to]->getInputSlot("in"));
    const TriggerPtr trigger = steps[random() % 12]->getFinishedTrigger();
    // A copy, as the chains are rebuilt below and the old order is to be compared with the new
    // one.
    const Trigger::TriggeringOrder order = trigger->getTriggeringOrder();
    // Only edits 0, 5, 10 and so on rebuild everything and compare, 100 of the 500. In between,
    // the orders have to keep up by themselves.
    if (edit % 5 > 0) // Most orders shall be as old as they can be.
      continue;
    std::set<Trigger*> visited;
    // Rebuilds from scratch, which makes the result the measure for the order obtained before.
    root->updateTriggerChains(visited);
    ASSERT_EQ(trigger->getTriggeringOrder(), order) << "after edit " << edit;
  }
}

TEST_F(Triggering, reportsALoopThatSomethingLeadsIntoAndStillRuns)
{
  for (const char* name : {"a", "b", "x"})
    add(name, root);
  root->connectSlots("a.out", "b.in");
  root->connectSlots("b.out", "a.in");
  // The trigger goes once around the loop and ends at the step where it began.
  EXPECT_EQ((std::vector<std::string>{"b", "a"}), fire("a"));
  root->connectSlots("x.out", "a.in");
  EXPECT_EQ(Triggerable::STATE_FAULT, root->getElementAs<Step>("a")->getState());
  EXPECT_NE(std::string::npos, root->getElementAs<Step>("a")->getStateAnnotation().find("cycles"));

  // Others have nothing to do with it.
  for (const char* name : {"y", "z"})
    add(name, root);
  // These hang on x as well, but lie outside the loop.
  root->connectSlots("x.out", "y.in");
  root->connectSlots("y.out", "z.in");
  EXPECT_NE(Triggerable::STATE_FAULT, root->getElementAs<Step>("y")->getState());
}

TEST_F(Triggering, endsAlsoInALoopThatIsCutMeanwhile)
{
  const StepPtr a = add("a", root), b = add("b", root);
  root->connectSlots("a.out", "b.in");
  root->connectSlots("b.out", "a.in");
  b->callOnStart();
  b->callOnStop(); // clears the state, so that the next computation changes it
  // The state may change more than once, so the callback cuts the connection only while it exists.
  const boost::signals2::scoped_connection connection = b->connectToStateChanged([&] {
    if (root->isConnected("b.out", "a.in"))
      root->disconnectSlots("b.out", "a.in");
  });
  // How often the steps compute depends on the moment of the cut; what counts is that the trigger
  // comes to an end.
  EXPECT_GT(10u, fire("a").size());
  EXPECT_EQ((std::vector<std::string>{"b"}), fire("a"));
}
