#include "processing/Group.h"

#include "auxiliaries/DirectParameterLink.h"
#include "processing/ExternalData.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using namespace lirka::proc;

namespace
{
class Groups : public ::testing::Test
{
protected:
  static GroupPtr createGroup()
  {
    const auto group = boost::make_shared<Group>();
    group->postConstructor();
    return group;
  }

  GroupPtr addGroup(const GroupPtr& parent, const std::string& name)
  {
    const GroupPtr group = createGroup();
    parent->add(group, name);
    return group;
  }

  static double valueOf(const GroupPtr& group, const std::string& sum)
  {
    const auto data =
      boost::dynamic_pointer_cast<const aux::MatData>(group->getElementAs<Step>(GroupPath(sum))->getOutput("sum"));
    return data->getData().at<float>(0);
  }

  /// A source of the value 1: an input whose Gauss curve covers a single place.
  void addOne(const GroupPtr& group, const std::string& name)
  {
    group->create("lirka.processing.sources.GaussInput", name);
    const StepPtr step = group->getElementAs<Step>(GroupPath(name));
    step->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(1);
    step->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({1});
    step->getParameterAs<aux::DoubleVectorParameter>("centers")->setValue({0});
  }

  const GroupPtr root = createGroup();
};
}

TEST_F(Groups, keepElementsUnderTheirPresentNames)
{
  root->create("lirka.processing.steps.Sum", "sum");
  const ElementPtr sum = root->getElement(GroupPath("sum"));
  EXPECT_THROW(root->create("lirka.processing.steps.Sum", "sum"), proc::DuplicateNameException);
  sum->setName("total");
  EXPECT_FALSE(root->contains("sum"));
  EXPECT_EQ(sum, root->getElement(GroupPath("total")));
  EXPECT_EQ("total 2", root->duplicate("total", ""));
  EXPECT_THROW(sum->setName("total 2"), std::exception);
  EXPECT_EQ("total", sum->getName());
  root->remove(sum);
  EXPECT_FALSE(sum->getGroup());
  EXPECT_THROW(root->getElement(GroupPath("total")), aux::InvalidNameException);
}

TEST_F(Groups, passDataThroughNestedGroups)
{
  const GroupPtr outer = addGroup(root, "outer");
  const GroupPtr inner = addGroup(outer, "inner");
  addOne(root, "one");
  inner->create("lirka.processing.steps.Sum", "inside");
  root->create("lirka.processing.steps.Sum", "result");
  const auto slot = [](const GroupPtr& group, const char* step) { return group->getElementAs<Step>(GroupPath(step)); };
  Group::connectAcrossGroups(slot(root, "one")->getOutputSlot("Gauss input"),
                             slot(inner, "inside")->getInputSlot("terms"));
  Group::connectAcrossGroups(slot(inner, "inside")->getOutputSlot("sum"), slot(root, "result")->getInputSlot("terms"));
  EXPECT_EQ(1, valueOf(root, "result"));
  slot(root, "one")->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(5);
  EXPECT_EQ(5, valueOf(root, "result"));

  EXPECT_TRUE(Group::disconnectAcrossGroups(slot(inner, "inside")->getOutputSlot("sum"),
                                            slot(root, "result")->getInputSlot("terms")));
  EXPECT_FALSE(slot(root, "result")->getInput("terms"));
  outer->remove(inner);
  EXPECT_FALSE(boost::dynamic_pointer_cast<const aux::MatData>(slot(inner, "inside")->getInput("terms")));
}

TEST_F(Groups, moveElementsWithTheirConnections)
{
  const GroupPtr group = addGroup(root, "group");
  addOne(root, "one");
  for (const char* name : {"first", "second", "third"})
    root->create("lirka.processing.steps.Sum", name);
  root->connectSlots("one.Gauss input", "first.terms");
  root->connectSlots("first.sum", "second.terms");
  root->connectSlots("second.sum", "third.terms");
  const StepPtr second = root->getElementAs<Step>(GroupPath("second"));
  group->add(std::list<ElementPtr>{root->getElement(GroupPath("first")), second});
  EXPECT_EQ("group.second", second->getFullPath());
  EXPECT_EQ(1, valueOf(root, "third"));
  root->getElementAs<Step>(GroupPath("one"))->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(7);
  EXPECT_EQ(7, valueOf(root, "third"));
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
  for (const Case& row : {Case{"Gauss", "Gauss"}, {"Sum", "Sum 2"}, {"Sum 3", "Sum 2"}, {"camera", "camera 2"}})
    EXPECT_EQ(row.given, root->getUniqueIdentifier(row.wanted)) << row.wanted;
}

TEST_F(Groups, refuseWhatCannotBeConnected)
{
  root->create("lirka.processing.steps.Sum", "sum");
  root->create("lirka.processing.steps.Sum", "other");
  EXPECT_ANY_THROW(root->connectSlots("sum.nothing", "other.terms"));
  EXPECT_ANY_THROW(root->connectSlots("nobody.sum", "other.terms"));
  root->connectSlots("sum.sum", "other.terms");
  EXPECT_THROW(root->connectSlots("sum.sum", "other.terms"), proc::DuplicateConnectionException);
  EXPECT_EQ(1u, root->getDataConnections().size());
  EXPECT_EQ(1u, root->getElementAs<Step>(GroupPath("other"))->getInputSlot("terms")->getDataCount());
}

TEST_F(Groups, linkParametersOfTheirElements)
{
  addOne(root, "a");
  addOne(root, "b");
  const auto amplitude = [&](const char* step) {
    return root->getElement(GroupPath(step))->getParameterAs<aux::DoubleParameter>("amplitude");
  };
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setSource(amplitude("a"));
  link->setTarget(amplitude("b"));
  root->addParameterLink(root->getElement(GroupPath("a")), root->getElement(GroupPath("b")), link);
  amplitude("a")->setValue(4);
  EXPECT_EQ(4, amplitude("b")->getValue());
  root->remove(root->getElement(GroupPath("a")));
  aux::ConfigurationNode node;
  EXPECT_NO_THROW(root->writeConfiguration(node)) << "the architecture must still be saved";
}

TEST_F(Groups, countTheElementsInTrouble)
{
  const GroupPtr group = addGroup(root, "group");
  group->create("lirka.processing.steps.Sum", "sum");
  const StepPtr sum = group->getElementAs<Step>(GroupPath("sum"));
  const auto data = boost::make_shared<aux::MatData>(cv::Mat::zeros(2, 2, CV_32F));
  const auto misfit = boost::make_shared<aux::MatData>(cv::Mat::zeros(3, 3, CV_32F));
  sum->setInput("terms", data);
  sum->setInput("terms", misfit);
  sum->onTrigger(ArgumentsPtr(), TriggerPtr());
  EXPECT_EQ(1u, root->getTriggerablesInErrorStateCount());
  group->remove(sum);
  EXPECT_EQ(0u, root->getTriggerablesInErrorStateCount());
}
