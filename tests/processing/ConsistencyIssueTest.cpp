/*
 * Compares the descriptions of a group's consistency issues after successive edits to see which
 * looped elements are reported as lacking a trigger.
 */
#include "processing/ConsistencyIssue.h"

#include "processing/LoopedTrigger.h"
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

TEST(ConsistencyIssue, isFoundWhereNothingDrivesALoopedElement)
{
  const GroupPtr root = createGroup();
  const GroupPtr group = addGroup(root, "group");
  const auto issuesOf = [&] {
    std::vector<std::string> descriptions;
    for (const auto& issue : root->checkConsistency())
      descriptions.push_back(issue->getDescription());
    return descriptions;
  };
  addSum(root, "sum");
  root->create("lirka.dynamics.NeuralField", "outer field");
  group->create("lirka.dynamics.NeuralField", "inner field");
  EXPECT_EQ(std::vector<std::string>(), issuesOf());

  // The group stands for the looped field inside it: "inner field" gets no message of its own
  // while its group is looped.
  root->remove(root->getElement("default thread"));
  EXPECT_EQ((std::vector<std::string>{"The element \"group\" is not connected to a looped trigger.",
                                      "The element \"outer field\" is not connected to a looped trigger."}),
            issuesOf());

  // Just the first issue is compared, so others may follow it.
  group->setIsLooped(false);
  EXPECT_EQ("The looped element \"inner field\" is placed in a group which is not looped itself.", issuesOf().front());
}
