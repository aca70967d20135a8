/*
 * Checks connectors, the named inputs and outputs through which data crosses the border of a
 * group. A connector appears to the outside as a slot of the group, such as "group.in", and to the
 * inside as an element with slots of its own, such as "in.output" or "out.input". The tests link
 * steps across such borders, then change values, move steps, rename and remove connectors, and
 * look at the value that arrives at the far end. Loops made of connectors or steps have to be
 * refused when the closing connection is made.
 */
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/exceptions.h"
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace
{
class GroupConnectors : public ::testing::Test
{
protected:
  const GroupPtr root = createGroup();
  const GroupPtr group = addGroup(root, "group");
};
}

TEST_F(GroupConnectors, carryDataOnUnderANewName)
{
  const StepPtr value = addValue(root, "value", 3);
  const StepPtr result = addSum(root, "result");
  const StepPtr inside = addSum(group, "inside");
  connect(value, inside);
  connect(inside, result);
  const auto connectors = group->getConnectorMap();
  // The connectors were made by connect() and got their names without the test's help; true marks
  // an input.
  ASSERT_EQ((std::map<std::string, bool>{{"external input", true}, {"external output", false}}), connectors);
  group->renameConnector("external input", "speed", true);
  group->renameConnector("external output", "way", false);

  const GroupPtr reread = read(write(root));
  for (const GroupPtr& architecture : {root, reread})
  {
    EXPECT_EQ(3, valueOf(stepOf(architecture, "result")));
    stepOf(architecture, "value")->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(4);
    EXPECT_EQ(4, valueOf(stepOf(architecture, "result")));
    EXPECT_TRUE(architecture->getElementAs<Group>("group")->hasSlot(DataRole::INPUT, "speed"));
  }
}

// Each border once tripled the work, so that a dozen groups in a row hung the program.
TEST_F(GroupConnectors, passANewSizeOnOnce)
{
  const StepPtr value = addValue(root, "value");
  OwnedDataPtr last = value->getOutputSlot("Gauss input");
  const auto numberOfChanges = std::make_shared<int>(0); // outlives the test, as the group does
  for (int i = 0; i < 6; ++i)
  {
    const GroupPtr next = addGroup(root, "group " + std::to_string(i));
    next->create("lirka.processing.StaticGain", "gain");
    const StepPtr gain = stepOf(next, "gain");
    Group::connectAcrossGroups(last, gain->getInputSlot("input"));
    gain->connectToInputConnectionChangedSignal([=](const std::string&) { ++*numberOfChanges; });
    last = gain->getOutputSlot("output");
  }
  *numberOfChanges = 0;
  value->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({3});
  EXPECT_EQ(6, *numberOfChanges);
  EXPECT_EQ(3u, boost::dynamic_pointer_cast<const aux::MatData>(last->getData())->getData().total());
}

// Each border once doubled the work, so that 50 nested groups hung the program.
TEST_F(GroupConnectors, passNewDataOnOnce)
{
  GroupPtr innermost = group;
  for (int i = 0; i < 50; ++i)
    innermost = addGroup(innermost, "inner");
  // The value passes 51 borders: "group" and the 50 groups nested in it.
  const StepPtr value = addValue(root, "value", 3), inside = addSum(innermost, "inside");
  connect(value, inside);
  const auto numberOfChanges = std::make_shared<int>(0); // outlives the test, as the group does
  inside->connectToInputConnectionChangedSignal([=](const std::string&) { ++*numberOfChanges; });
  const OwnedDataPtr output = value->getOutputSlot("Gauss input");
  // The first stop of the data is the connector of the outermost group, so cutting here separates
  // everything behind it.
  const ExternalDataPtr input = output->getDataConnections().front()->getTarget();
  root->disconnectSlots(ConstOwnedDataPtr(output), ConstExternalDataPtr(input));
  EXPECT_EQ(1, *numberOfChanges);
  root->connectSlots(output, input);
  EXPECT_EQ(2, *numberOfChanges);
  EXPECT_EQ(3, valueOf(inside));
  // The matrix at the end belongs to the value step itself, so the borders hand on the same object
  // instead of copies.
  EXPECT_EQ(value.get(), inside->getInput("terms")->getOwner());
}

TEST_F(GroupConnectors, refuseToFeedNothingButEachOther)
{
  const GroupPtr other = addGroup(root, "other");
  for (const GroupPtr& each : {group, other})
  {
    each->addConnector("in", true);
    each->addConnector("out", false);
  }
  root->connectSlots("group.out", "other.in");
  root->connectSlots("other.out", "group.in");
  group->connectSlots("in.output", "out.input");
  // Would close the ring group.out, other.in, other.out, group.in and back to group.out, in which
  // no step provides any data.
  EXPECT_THROW(other->connectSlots("in.output", "out.input"), DeadlockException);
  EXPECT_TRUE(other->getDataConnections().empty());
}

TEST_F(GroupConnectors, leadToConsumersThatAreThereAlready)
{
  const StepPtr result = addSum(root, "result"), last = addSum(root, "last");
  connect(result, last);
  group->addConnector("out", false);
  root->connectSlots("group.out", "result.terms");
  addValue(group, "value", 3);
  // The value comes last, so its arrival has to reach through two sums that are connected already.
  group->connectSlots("value.Gauss input", "out.input");
  EXPECT_EQ(3, valueOf(last));
}

TEST_F(GroupConnectors, letGroupsFeedEachOtherWithoutALoop)
{
  const GroupPtr other = addGroup(root, "other");
  const StepPtr first = addValue(group, "first", 3), fourth = addSum(group, "fourth");
  const StepPtr second = addSum(other, "second"), third = addSum(other, "third"), last = addSum(group, "last");
  // The steps form a chain that crosses between the groups four times: first, second, fourth,
  // third, last. Both groups feed each other, yet no step depends on itself.
  connect(first, second);
  connect(second, fourth);
  connect(fourth, third);
  connect(third, last);
  EXPECT_EQ(3, valueOf(last));
  const GroupPtr reread = read(write(root)); // which would report a loop
  EXPECT_EQ(3, valueOf(stepOf(reread, "group.last")));
}

TEST_F(GroupConnectors, refuseOnlyWhatLeadsBackToItsSource)
{
  const GroupPtr other = addGroup(root, "other");
  for (const GroupPtr& each : {group, other})
  {
    each->addConnector("in", true);
    each->addConnector("out", false);
  }
  other->connectSlots("in.output", "out.input");
  const StepPtr first = addSum(group, "first"), second = addSum(group, "second");
  connect(addValue(group, "value", 3), first);
  group->connectSlots("first.sum", "out.input");
  // A group may not feed itself directly. The detour through the other group is accepted next, as
  // long as nothing inside leads from "in" back to "out".
  EXPECT_THROW(root->connectSlots("group.out", "group.in"), DeadlockException);
  root->connectSlots("group.out", "other.in");
  root->connectSlots("other.out", "group.in");
  // "first" feeds "out", which comes back at "in", so this would close a loop; "second" feeds
  // nothing and may take the same data.
  EXPECT_THROW(group->connectSlots("in.output", "first.terms"), DeadlockException);
  EXPECT_THROW(group->connectSlots("in.output", "out.input"), DeadlockException);
  group->connectSlots("in.output", "second.terms");
  EXPECT_EQ(3, valueOf(second));
  root->add(std::list<ElementPtr>{first, second});
  EXPECT_EQ(3, valueOf(second));
}

TEST_F(GroupConnectors, refuseNamesThatWouldLoseThem)
{
  group->addConnector("in", true);
  group->addConnector("out", false);
  addSum(group, "sum");
  const std::string before = write(root);
  // A dot would split the path, an empty name names nothing, and the other two are taken by a step
  // and by a connector of the other direction.
  for (const char* name : {"a.b", "", "sum", "out"})
  {
    std::string error;
    EXPECT_FALSE(group->canRenameConnector("in", name, true, error)) << name;
    EXPECT_NE("", error) << name;
    EXPECT_THROW(group->renameConnector("in", name, true), aux::ExceptionBase) << name;
    EXPECT_THROW(group->addConnector(name, true), aux::ExceptionBase) << name;
  }
  // The direction is part of the identity: there is an input "in", but no output of that name.
  EXPECT_THROW(group->renameConnector("in", "new", false), aux::NotFoundException);
  EXPECT_THROW(group->removeConnector("in", false), aux::FailedAssertionException);
  EXPECT_EQ(before, write(root));
  EXPECT_EQ("input", group->getNewConnectorName(true));
  group->addConnector("input", true);
  EXPECT_EQ("input 2", group->getNewConnectorName(true));
  group->create("lirka.processing.steps.Sum", "input 2");
  EXPECT_EQ("input 3", group->getNewConnectorName(true)) << "A step has the name already.";
}

TEST_F(GroupConnectors, areReusedOrPrunedOnceNothingNeedsThem)
{
  const StepPtr value = addValue(root, "value");
  const StepPtr first = addSum(group, "first");
  const StepPtr second = addSum(group, "second");
  connect(value, first);
  EXPECT_EQ("", group->getFreeConnector(DataRole::INPUT));
  Group::disconnectAcrossGroups(value->getOutputSlot("Gauss input"), first->getInputSlot("terms"));
  // The connector outlives its connections and is offered again, which is why connecting the
  // second sum adds none.
  EXPECT_EQ("external input", group->getFreeConnector(DataRole::INPUT));
  connect(value, second);
  EXPECT_EQ(1u, group->getConnectorMap().size());

  group->addConnector("half used", false);
  group->addConnector("unused", true);
  group->connectSlots("second.sum", "half used.input");
  // Removes connectors without a connection on either side; "half used" is still connected inside.
  group->pruneUnusedConnectors();
  EXPECT_EQ((std::map<std::string, bool>{{"external input", true}, {"half used", false}}), group->getConnectorMap());
  EXPECT_FALSE(group->contains("unused"));
  EXPECT_FALSE(group->hasSlot(DataRole::INPUT, "unused"));
  group->removeConnector("external input", true);
  // Here valueOf() gives -1, as nothing reaches the sum any more. The connection from outside went
  // with the connector.
  EXPECT_EQ(-1, valueOf(second));
  EXPECT_TRUE(root->getDataConnections().empty());
}

TEST_F(GroupConnectors, keepServingOthersWhenOneConsumerLeaves)
{
  const StepPtr value = addValue(root, "value", 5);
  const StepPtr staying = addSum(group, "staying");
  const StepPtr leaving = addSum(group, "leaving");
  connect(value, staying);
  group->connectSlots("external input.output", "leaving.terms");
  // The step moves out past the connector it shared, and now has to get the value outside while
  // the connector goes on serving "staying".
  root->add(std::list<ElementPtr>{leaving});
  EXPECT_EQ(5, valueOf(leaving));
  EXPECT_EQ(5, valueOf(staying));

  const StepPtr first = addSum(root, "first"), second = addSum(root, "second");
  connect(staying, first);
  root->connectSlots("group.external output", "second.terms");
  // The reverse case: the step moves into the group that feeds it.
  group->add(std::list<ElementPtr>{second});
  EXPECT_EQ(5, valueOf(first));
  EXPECT_EQ(5, valueOf(second));
}

TEST_F(GroupConnectors, stayWithTheirGroupAndItsStepsWhenThoseMove)
{
  for (const GroupPtr& outer : {root, group}) // A root's connectors have no outside at all.
  {
    const GroupPtr inner = addGroup(outer, "inner");
    outer->addConnector("in", true);
    outer->addConnector("out", false);
    const StepPtr step = addSum(outer, "step");
    outer->connectSlots("in.output", "step.terms");
    outer->connectSlots("step.sum", "out.input");
    // The connector "in" is passed along but stays in its group, as it belongs to that border.
    // Just the step moves.
    inner->add(std::list<ElementPtr>{step, outer->getElement("in")});
    EXPECT_TRUE(outer->contains("in"));
    const std::map<std::string, bool>& connectors = inner->getConnectorMap();
    ASSERT_EQ(2u, connectors.size());
    // The map is sorted by name, so the input comes first if both have their usual names,
    // "external input" and "external output".
    EXPECT_TRUE(outer->isConnected("in.output", "inner." + connectors.begin()->first));
    EXPECT_TRUE(outer->isConnected("inner." + connectors.rbegin()->first, "out.input"));
  }
}
