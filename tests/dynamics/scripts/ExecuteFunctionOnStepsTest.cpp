/*
 * Runs the script that calls one chosen function on the steps of a group, and checks which steps
 * lost their memory. The fixture puts one step of each of two classes into a group and into a
 * group nested in it, and marks the memories of these four steps with nines. A run overwrites the
 * marks of the class it is meant for, so the nines that are left tell which steps it reached and
 * which it spared.
 */
#include "dynamics/scripts/ExecuteFunctionOnSteps.h"

#include "auxiliaries/MatData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"

#include <QCoreApplication>
#include <gtest/gtest.h>
#include <opencv2/core.hpp>

namespace lirka::dyn::scripts
{
namespace
{
const std::string PRESHAPE = "lirka.dynamics.Preshape", HEBBIAN = "lirka.dynamics.HebbianConnection";

class ExecuteFunctionOnStepsTest : public ::testing::Test
{
protected:
  ExecuteFunctionOnStepsTest()
  {
    group->postConstructor();
    group->create("lirka.processing.Group", "nested");
    const auto nested = group->getElementAs<proc::Group>(proc::GroupPath("nested"));
    // The outer group comes first, so the front of each list in memories belongs to its step and
    // the back to that of the nested group.
    for (const proc::GroupPtr& owner : {group, nested})
      for (const std::string& classId : {PRESHAPE, HEBBIAN})
      {
        owner->create(classId, classId.substr(classId.rfind('.') + 1));
        const auto step = owner->getElementAs<proc::Step>(proc::GroupPath(classId.substr(classId.rfind('.') + 1)));
        const auto data = classId == PRESHAPE ? step->getOutput("activation") : step->getBuffer("weights");
        memories[classId].push_back(boost::dynamic_pointer_cast<const aux::MatData>(data));
        remember(memories[classId].back());
      }
    group->createScript("lirka.dyn.scripts.ExecuteFunctionOnSteps");
    script = boost::dynamic_pointer_cast<ExecuteFunctionOnSteps>(*group->getScripts().begin());
  }

  static void remember(const aux::ConstMatDataPtr& memory)
  {
    boost::const_pointer_cast<aux::MatData>(memory)->getData().setTo(9);
  }

  int countOfKept(const std::string& classId)
  {
    int count = 0;
    for (const auto& memory : memories[classId])
      count += memory->getData().at<float>(0) == 9;
    return count;
  }

  void run()
  {
    bool hasStopped = false; // Until that is announced the script keeps itself alive.
    const auto connection = QObject::connect(script.get(), &proc::CppScript::scriptStopped, [&] { hasStopped = true; });
    script->callRun();
    // The announcement may arrive with a later event, so events are processed until then; without
    // it this loop would not end.
    while (!hasStopped)
      QCoreApplication::processEvents();
    QObject::disconnect(connection);
  }

  const proc::GroupPtr group = boost::make_shared<proc::Group>();
  std::map<std::string, std::vector<aux::ConstMatDataPtr>> memories;
  boost::shared_ptr<ExecuteFunctionOnSteps> script;
};
}

TEST_F(ExecuteFunctionOnStepsTest, letsAllStepsOfOneKindForget)
{
  run();
  EXPECT_EQ(0, countOfKept(PRESHAPE));
  EXPECT_EQ(2, countOfKept(HEBBIAN));

  // Marking just the outer Preshape makes the expected count 1, which shows that the second run
  // leaves this class alone.
  remember(memories[PRESHAPE].front());
  script->getParameterAs<aux::EnumParameter>("FunctionName")->setValue("HebbianConnection->resetWeights()");
  run();
  EXPECT_EQ(1, countOfKept(PRESHAPE));
  EXPECT_EQ(0, countOfKept(HEBBIAN));
}
}
