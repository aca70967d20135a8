/*
 * Moves selections of elements between groups and checks what becomes of their connections,
 * values, term order and triggers. Each test builds a small network of value and sum steps or
 * looped steps, adds a selection to another group, and reads sums or trigger listeners afterwards.
 * Adding an element to a group while it still belongs to another one is what moves it. Several
 * tests move the same elements in and out again, since both directions have to keep the network
 * intact.
 */
#include "processing/LoopedTrigger.h"
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace
{
using Selection = std::list<ElementPtr>;

class MovedSelections : public ::testing::Test
{
protected:
  const GroupPtr root = createGroup();
  const GroupPtr group = addGroup(root, "group");
};
}

TEST_F(MovedSelections, getNothingFromStrangers)
{
  const StepPtr first = addValue(root, "first"), second = addValue(root, "second", 7), third = addValue(root, "third");
  const StepPtr a = addSum(group, "a"), b = addSum(group, "b"), c = addSum(group, "c");
  connect(first, a);
  connect(second, b);
  // From here on the first sum has no source, although its value step still exists. The third sum
  // loses its source below in another way, by removal of the step.
  Group::disconnectAcrossGroups(first->getOutputSlot("Gauss input"), a->getInputSlot("terms"));
  connect(third, c);
  root->remove(third);
  // The list is built before the first move, so the inner group exists from the start. The same
  // two sums then go one level down, back up, and out to the root. The one with a source must keep
  // its 7, and the other must not pick it up on the way.
  for (const GroupPtr& target : {addGroup(group, "inner"), group, root})
  {
    target->add(Selection{b, c});
    EXPECT_EQ(7, valueOf(b)) << target->getName();
    EXPECT_NE(7, valueOf(c)) << target->getName();
  }
}

TEST_F(MovedSelections, keepConnectorsWhoseSourceIsStillToCome)
{
  const StepPtr sum = addSum(group, "sum");
  connect(addValue(root, "value", 1), sum);
  // This connector leads to the sum but has no source yet when the sum moves. It must survive, so
  // that the value connected later still arrives: 1 + 2 = 3.
  group->addConnector("cue", true);
  group->connectSlots("cue.output", "sum.terms");
  addGroup(group, "inner")->add(Selection{sum});
  addValue(root, "later", 2);
  root->connectSlots("later.Gauss input", "group.cue");
  EXPECT_EQ(3, valueOf(sum));
}

TEST_F(MovedSelections, mayGetWhatTheirGroupOnlyPassesOn)
{
  const StepPtr value = addValue(root, "value", 2), sum = addSum(root, "sum");
  connect(value, sum);
  group->addConnector("in", true);
  group->addConnector("out", false);
  // The value already enters the group, but only to be passed out again. After the move the sum
  // must receive it exactly once: a second path would give 4 instead of 2.
  group->connectSlots("in.output", "out.input");
  root->connectSlots("value.Gauss input", "group.in");
  group->add(Selection{sum});
  EXPECT_EQ(2, valueOf(sum));
}

TEST_F(MovedSelections, stayConnectedAmongThemselvesAllTheTime)
{
  const StepPtr value = addValue(root, "value", 4), sum = addSum(root, "sum");
  connect(value, sum);
  int changes = 0;
  // Connected only after the set-up, so that the counter sees nothing but changes caused by the
  // move.
  const boost::signals2::scoped_connection connection =
    sum->connectToInputConnectionChangedSignal([&](const std::string&) { ++changes; });
  group->add(Selection{value, sum});
  EXPECT_EQ(0, changes);
  EXPECT_TRUE(root->getDataConnections().empty());
  EXPECT_TRUE(group->isConnected("value.Gauss input", "sum.terms"));
  // A new value must reach the sum without further help, which shows that the triggering has moved
  // along with the data connection.
  value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(6);
  EXPECT_EQ(6, valueOf(sum)) << "and go on triggering each other";
}

TEST_F(MovedSelections, areFollowedByThoseBehindAlsoWhenAllComputeMeanwhile)
{
  const StepPtr value = addValue(root, "value"), sum = addSum(root, "sum"), result = addSum(root, "result");
  connect(value, sum);
  connect(sum, result);
  // As the threads of a running architecture do.
  const boost::signals2::scoped_connection computing =
    group->connectToDataConnectionChangedSignal([&](const auto&...) { value->recompute(); });
  group->add(Selection{sum});
  value->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(6);
  EXPECT_EQ(6, valueOf(result));
}

TEST_F(MovedSelections, keepTheOrderOfTheirTerms)
{
  // Deliberately not alphabetical, so that sorting by name anywhere would be noticed.
  const std::vector<std::string> names = {"d", "b", "a", "c"};
  const StepPtr sum = addSum(root, "sum");
  for (const std::string& name : names)
    connect(addValue(root, name), sum);
  // Looks up each element in whichever group holds it at the moment, moves them together, and
  // compares the terms both in the live network and in a copy that was written and read again.
  const auto move = [&](const GroupPtr& target, const std::vector<std::string>& selection) {
    Selection elements;
    for (const std::string& name : selection)
      elements.push_back((root->contains(name) ? root : group)->getElement(name));
    target->add(elements);
    const GroupPtr reread = read(write(root));
    for (const StepPtr& each : {sum, stepOf(reread, sum->getFullPath())})
      EXPECT_EQ(names, termsOf(*each));
  };
  // Terms leave before the sum, together with it, and after it. At the end all are back in the
  // root, while "c" has stayed there throughout.
  move(group, {"b", "d"});
  move(group, {"sum", "a"});
  move(root, {"d", "sum"});
  move(root, {"a", "b"});
}

TEST_F(MovedSelections, leaveTheDefaultThreadToThoseThatStay)
{
  for (const char* name : {"stays", "moves"})
    root->create("lirka.dynamics.NeuralField", name);
  const auto thread = root->getElementAs<LoopedTrigger>("default thread");
  const ElementPtr moved = root->getElement("moves");
  for (const GroupPtr& target : {group, root})
  {
    // The thread is part of the selection but must remain in the root, where it goes on driving
    // both fields, wherever the moved one is.
    target->add(Selection{moved, thread});
    EXPECT_EQ(root, thread->getGroup());
    EXPECT_EQ(target, moved->getGroup());
    EXPECT_EQ(2u, thread->getTriggerCount());
  }
}

TEST_F(MovedSelections, goOnToBeDrivenByTheirOwnThread)
{
  const auto addLooped = [this](const std::string& name) {
    root->create("lirka.processing.steps.NoopLooped", name);
    return stepOf(root, name);
  };
  const StepPtr staying = addLooped("staying"), first = addLooped("first"), second = addLooped("second");
  root->create("lirka.processing.LoopedTrigger", "fast");
  const auto fast = root->getElementAs<LoopedTrigger>(GroupPath("fast"));
  // The order of connecting differs from the order of creation. The step that stays is in the
  // middle, so its loss later leaves entries 0 and 2.
  for (const StepPtr& step : {second, staying, first})
    root->connectTrigger(fast, boost::dynamic_pointer_cast<Triggerable>(step));
  const Trigger::Listeners all = fast->getListeners();
  group->add(Selection{first, second});
  EXPECT_EQ(all, fast->getListeners()) << "from the group around them";
  root->add(Selection{first, second});
  EXPECT_EQ(all, fast->getListeners()) << "outside again";
  // Now the thread goes along, and the step left outside drops out of its listeners. Moving the
  // thread alone afterwards must change nothing more.
  group->add(Selection{fast, first, second});
  EXPECT_EQ((Trigger::Listeners{all[0], all[2]}), fast->getListeners()) << "which has come with them";
  root->add(Selection{fast});
  EXPECT_EQ((Trigger::Listeners{all[0], all[2]}), fast->getListeners()) << "which has left them";
  group->add(Selection{fast});
  EXPECT_EQ((Trigger::Listeners{all[0], all[2]}), fast->getListeners()) << "which has followed them";
  // The step that lost its thread has been taken over by the default one.
  EXPECT_EQ(root->getElement(GroupPath("default thread")), staying->getLoopedTrigger());
}

TEST_F(MovedSelections, mayComeFromAnotherArchitecture)
{
  const GroupPtr other = createGroup();
  const StepPtr value = addValue(other, "value", 3), sum = addSum(other, "sum"), left = addSum(other, "left");
  connect(value, sum);
  connect(value, left);
  root->add(Selection{value, sum});
  EXPECT_EQ(3, valueOf(sum));
  // This sum stays behind and its only source has gone, so it must no longer show 3.
  EXPECT_EQ(-1, valueOf(left));
}
