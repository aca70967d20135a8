#include "auxiliaries/LoopMode.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/LoopedTrigger.h"
#include "tests/processing/StepTester.h"

#include <QCoreApplication>
#include <QThread>
#include <random>

using namespace lirka;
using namespace lirka::proc;

namespace
{
// A field locks its activation at another time as an output than as a buffer. It is never both at once, but the thread
// sanitizer, which remembers all orders of locks, cannot know that.
#ifdef __SANITIZE_THREAD__
constexpr std::chrono::milliseconds DURATION(5000);
constexpr bool CHANGES_ROLES = false;
#else
constexpr std::chrono::milliseconds DURATION(500);
constexpr bool CHANGES_ROLES = true;
#endif

/// Does to a running architecture what a user in the editor can do, in any order.
class Rewiring : public ::testing::TestWithParam<unsigned int>
{
protected:
  void SetUp() override
  {
    root->postConstructor();
    root->setLoopMode(GetParam());
    root->setDefaultCPUStep(unit::Time::from_value(0.001));
    for (int i = 0; i < 4; ++i)
      addField();
    for (int i = 0; i < 4; ++i)
      addInput();
    for (int i = 0; i < 10; ++i)
      connectSome();
    root->startTriggers(true);
  }
  void TearDown() override
  {
    root->stopTriggers(true);
    root->setLoopMode(aux::LoopMode::FakeDT);
  }

  size_t random(size_t number) { return std::uniform_int_distribution<size_t>(0, number - 1)(generator); }

  StepPtr someStep(const std::string& kind)
  {
    std::vector<StepPtr> steps;
    for (const StepPtr& step : root->findAll<Step>())
      if (step->getName().find(kind) == 0)
        steps.push_back(step);
    return steps.empty() ? nullptr : steps[random(steps.size())];
  }

  void add(const std::string& classId, const std::string& kind)
  {
    const std::string name = kind + std::to_string(++count);
    root->create(classId, name);
    root->getElement(GroupPath(name))->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({20, 20});
  }
  void addField() { add("lirka.dynamics.NeuralField", "field"); }
  void addInput() { add("lirka.processing.sources.GaussInput", "input"); }

  void connectSome()
  {
    const StepPtr source = someStep(random(2) ? "field" : "input");
    const StepPtr target = someStep("field");
    if (!source || !target || source == target)
      return;
    const std::string output = source->getName().find("field") == 0 ? ".sigmoided activation" : ".Gauss input";
    const std::string from = source->getName() + output, to = target->getName() + ".input";
    root->isConnected(from, to) ? root->disconnectSlots(from, to) : root->connectSlots(from, to);
  }
  void removeSome()
  {
    if (const StepPtr step = someStep(random(2) ? "field" : "input"))
    {
      root->remove(step);
      step->getName().find("field") == 0 ? addField() : addInput();
    }
  }
  void renameSome()
  {
    const std::string kind = random(2) ? "field" : "input";
    if (const StepPtr step = someStep(kind))
      step->setName(kind + std::to_string(++count));
  }
  void resizeSome()
  {
    if (const StepPtr step = someStep(random(2) ? "field" : "input"))
      step->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(random(2), 19 + random(3), true);
  }
  void showActivationOfSome()
  {
    if (const StepPtr step = someStep("field"))
      step->getParameterAs<aux::BoolParameter>("activation as output")->setValue(random(2) == 1, true);
  }

  void changeSomething()
  {
    using Change = void (Rewiring::*)();
    const Change changes[] = {&Rewiring::connectSome, &Rewiring::removeSome, &Rewiring::renameSome,
                              &Rewiring::resizeSome,  &Rewiring::addInput,   &Rewiring::showActivationOfSome};
    (this->*changes[random(std::size(changes) - (CHANGES_ROLES ? 0 : 1))])();
  }

  const GroupPtr root = boost::make_shared<Group>();
  std::mt19937 generator{42};
  int count = 0;
};
}

TEST_P(Rewiring, leavesArchitecturesRunning)
{
  const auto end = std::chrono::steady_clock::now() + DURATION;
  while (std::chrono::steady_clock::now() < end)
  {
    changeSomething();
    if (root->findAll<Step>().size() > 20)
      if (const StepPtr step = someStep("input"))
        root->remove(step);
    QCoreApplication::processEvents();
  }
  addField();
  const StepPtr field = root->getElementAs<Step>(GroupPath("field" + std::to_string(count)));
  const unsigned int timeStep = static_cast<unsigned int>(field->getNumberOfTimeMeasurements()) - 1;
  for (int i = 0; i < 10000 && !field->hasTimeMeasurement(timeStep); ++i)
    QThread::msleep(1);
  EXPECT_TRUE(field->hasTimeMeasurement(timeStep)) << "the architecture no longer computes";
}

INSTANTIATE_TEST_SUITE_P(InLoopMode, Rewiring, ::testing::Values(aux::LoopMode::RealDT, aux::LoopMode::FakeDT));
