#include "processing/GroupFileFormatV1.h"

#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/jsonFile.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"
#include "tests/processing/StepTester.h"

#include <QTemporaryDir>
#include <boost/property_tree/json_parser.hpp>

using namespace lirka;
using namespace lirka::proc;

namespace
{
GroupPtr createGroup()
{
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  return group;
}

std::string write(const GroupPtr& group)
{
  aux::ConfigurationNode node;
  group->writeConfiguration(node);
  std::ostringstream text;
  boost::property_tree::write_json(text, node);
  return text.str();
}

aux::ConfigurationNode parse(const std::string& text)
{
  std::istringstream stream(text);
  aux::ConfigurationNode node;
  boost::property_tree::read_json(stream, node);
  return node;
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
  for (const char* name : {"a", "b"})
    Group::connectAcrossGroups(root->getElementAs<Step>(GroupPath(name))->getOutputSlot("Gauss input"),
                               group->getElementAs<Step>(GroupPath("sum"))->getInputSlot("terms"));
  root->create("lirka.processing.LoopedTrigger", "slow thread");
  root->getElementAs<LoopedTrigger>(GroupPath("slow thread"))->setStepSize(unit::Time::from_value(0.5));
  root->addCustomParameter("lirka.aux.DoubleParameter", "strength");
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  link->postConstructor();
  link->setSource(root->getParameter("strength"));
  link->setTarget(root->getElement(GroupPath("a"))->getParameter("amplitude"));
  root->addParameterLink(root, root->getElement(GroupPath("a")), link);
  return root;
}
}

TEST(GroupFileFormatV1, givesBackTheSameArchitecture)
{
  const GroupPtr original = createArchitecture();
  const std::string text = write(original);
  const GroupPtr read = createGroup();
  read->readConfiguration(parse(text));
  EXPECT_EQ(text, write(read));

  // It works too, not only looks the same.
  read->getParameterAs<aux::DoubleParameter>("strength")->setValue(3);
  const auto sum = read->getElementAs<Step>(GroupPath("group.sum"))->getOutput("sum");
  double maximum = 0;
  cv::minMaxIdx(boost::dynamic_pointer_cast<const aux::MatData>(sum)->getData(), nullptr, &maximum);
  EXPECT_NEAR(4, maximum, 1e-6);
}

TEST(GroupFileFormatV1, readsAllButTheBadEntries)
{
  const GroupPtr group = createGroup();
  try
  {
    group->readConfiguration(parse(R"({
      "meta": {"format": "1"},
      "steps": {
        "lirka.processing.steps.Missing": {"name": "gone"},
        "lirka.processing.sources.GaussInput": {"name": "good", "amplitude": "2"},
        "lirka.processing.steps.Sum": {"name": "sum"}
      },
      "connections": [
        {"source": "nobody.output", "target": "sum.terms"},
        {"source": "good.Gauss input", "target": "sum.terms"}
      ],
      "triggers": {"lirka.processing.LoopedTrigger": {"name": "thread", "listeners": ["missing step"]}}
    })"));
    FAIL() << "the bad entries should have been reported";
  }
  catch (const ArchitectureLoadingException& failures)
  {
    const std::string text = aux::join(failures.getMessages(), "\n");
    for (const char* entry : {"gone", "lirka.processing.steps.Missing", "nobody", "missing step"})
      EXPECT_NE(std::string::npos, text.find(entry)) << entry << " is not in:\n" << text;
    EXPECT_EQ(3u, failures.getMessages().size()) << text;
  }
  EXPECT_TRUE(group->getElementAs<Step>(GroupPath("sum"))->getInput("terms"));
  EXPECT_TRUE(group->contains("thread"));
}

TEST(GroupFileFormatV1, keepsLinksToGroupsOfOtherFiles)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("library.json").toStdString();
  {
    const GroupPtr library = createArchitecture();
    aux::ConfigurationNode node;
    library->writeConfiguration(node);
    aux::writeJsonFile(file, node);
  }
  const GroupPtr root = createGroup();
  root->createLinkedGroup("group", file);
  ASSERT_TRUE(root->nameExists(GroupPath("group.sum")));
  root->create("lirka.processing.sources.GaussInput", "input");
  root->connectSlots("input.Gauss input", "group.external input");
  const std::string text = write(root);
  EXPECT_EQ(std::string::npos, text.find("lirka.processing.steps.Sum")) << "the other file holds the contents";
  const GroupPtr read = createGroup();
  read->readConfiguration(parse(text));
  EXPECT_TRUE(read->nameExists(GroupPath("group.sum")));
  EXPECT_EQ(text, write(read));

  std::remove(file.c_str());
  const GroupPtr without = createGroup();
  EXPECT_THROW(without->readConfiguration(parse(text)), ArchitectureLoadingException);
  EXPECT_EQ(text, write(without)) << "saving must lose neither the link nor the connections to it";
}
