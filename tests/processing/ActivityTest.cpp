/*
 * Checks which steps are started while connections, groups and the loop mode change. A start
 * spreads from a device along its connections to those behind it, so the tests compare the devices
 * that are open with those that should be reached. Each device itself fails the test when it is
 * started twice or stopped without a start. The fixture ends by stopping the triggers and
 * expecting that nothing is left open.
 */
#include "auxiliaries/LoopMode.h"
#include "processing/LoopedTrigger.h"
#include "tests/processing/groups.h"

#include <random>
#include <thread>

using namespace lirka;
using namespace lirka::proc;

namespace
{
/// Open from its start to its stop.
class Device : public Step
{
public:
  explicit Device(bool isLooped) : Step(isLooped)
  {
    // A collection, since several devices may lead to the same one.
    declareInputCollection("in");
    declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F));
  }
  boost::function<void()> whenClosing = [] {};

private:
  void compute(const Arguments&) override {}
  // Checks the old state and sets the new one at once; a second start in a row fails here.
  void onStart() override { EXPECT_FALSE(std::exchange(mIsOpen, true)) << getName(); }
  void onStop() override
  {
    EXPECT_TRUE(std::exchange(mIsOpen, false)) << getName();
    whenClosing();
  }
  bool mIsOpen = false;
};

class Starting : public ::testing::Test
{
protected:
  ~Starting() override
  {
    root->stopTriggers(true);
    EXPECT_EQ("", open()) << "whatever was started is stopped";
    // The mode reaches beyond this root, so it is put back for the tests that follow.
    root->setLoopMode(aux::LoopMode::FakeDT);
  }

  boost::shared_ptr<Device> add(const GroupPtr& group, const std::string& name, bool isLooped = false)
  {
    devices.push_back(boost::make_shared<Device>(isLooped));
    group->add(devices.back(), name);
    return devices.back();
  }
  // Connects neighbouring letters in a chain: "abd" makes a lead to b and b to d. Names must
  // therefore be single letters.
  void connect(const std::string& names)
  {
    for (size_t i = 1; i < names.size(); ++i)
      root->connectSlots(names.substr(i - 1, 1) + ".out", names.substr(i, 1) + ".in");
  }
  void disconnect(const std::string& names)
  {
    root->disconnectSlots(names.substr(0, 1) + ".out", names.substr(1) + ".in");
  }
  /// The names of those that are started.
  std::string open() const
  {
    // In the order in which the devices were added, which expected strings have to follow.
    std::string names;
    for (const auto& device : devices)
      names += device->isStarted() ? device->getName() : "";
    return names;
  }

  std::vector<boost::shared_ptr<Device>> devices;
  const GroupPtr root = test::createGroup();
};
}

TEST_F(Starting, lastsAsLongAsSomebodyLeads)
{
  for (const char* name : {"a", "b", "c", "d"})
    add(root, name);
  connect("abd");
  connect("acd");
  devices[0]->callOnStart();
  EXPECT_EQ("abcd", open());
  // d is still reached through c, and closes only when that line is cut too.
  disconnect("bd");
  EXPECT_EQ("abcd", open());
  disconnect("cd");
  EXPECT_EQ("abc", open());
  // b now has a start of its own besides the one from a. Stopping a twice closes a and c, but must
  // not use up the start of b.
  devices[1]->callOnStart();
  devices[0]->callOnStop();
  devices[0]->callOnStop();
  EXPECT_EQ("b", open()) << "a stop undoes no start but its own";
  devices[1]->callOnStop();
}

TEST_F(Starting, reachesWhatIsConnectedWhateverHappensMeanwhile)
{
  const std::string names = "abcdefgh";
  for (const char name : names)
    add(root, std::string(1, name));
  // A fixed seed gives the same lines in each run; only the timing of the two threads varies.
  std::mt19937 generator(1);
  const auto someName = [&] { return names[generator() % names.size()]; };
  std::set<std::string> lines; // Many lead into loops.
  std::set<char> called;
  const auto callOrNot = [&](char name) {
    const auto& device = devices[name - 'a'];
    const bool wasCalled = called.erase(name);
    wasCalled ? device->callOnStop() : device->callOnStart();
    if (!wasCalled)
      called.insert(name);
  };
  for (int round = 0; round < 300; ++round)
  {
    // While this thread runs it alone uses "called", and the loop below alone uses "lines".
    // Neither has a lock, so the join has to come before "called" is read.
    std::thread user(callOrNot, "ab"[round % 2]);
    for (int i = 0; i < 4; ++i)
    {
      const std::string line = {someName(), someName()};
      // A line that exists is cut, and a new one is made unless it would lead from a device to
      // itself.
      if (lines.erase(line))
        disconnect(line);
      else if (line[0] != line[1] && lines.insert(line).second)
        connect(line);
    }
    user.join();
    std::set<char> reached = called;
    // Goes over the lines until a pass adds nothing, so chains are followed in whatever order they
    // are stored, and loops come to an end. With nothing called, it ends at once.
    for (size_t before = 0; std::exchange(before, reached.size()) != reached.size();)
      for (const std::string& line : lines)
        if (reached.count(line[0]))
          reached.insert(line[1]);
    // The set is sorted and the devices were added alphabetically, so both strings have the same
    // order.
    ASSERT_EQ(std::string(reached.begin(), reached.end()), open()) << "in round " << round;
  }
  // Goes over a copy, because callOrNot() erases from the set itself.
  for (const char name : std::set<char>(called))
    callOrNot(name);
}

TEST_F(Starting, followsGroupsThatBecomeLoopedOrNoLongerAre)
{
  const GroupPtr group = test::addGroup(root, "group"), inner = test::addGroup(group, "inner");
  add(group, "a", true);
  const LoopedTriggerPtr trigger = group->getLoopedTrigger();
  trigger->prepareStart();
  // Added after the trigger was prepared, and in a group within its group, b has to be started all
  // the same.
  const StepPtr b = add(inner, "b", true);
  EXPECT_EQ("ab", open());
  group->create("lirka.processing.LoopedTrigger", "own");
  const auto own = group->getElementAs<LoopedTrigger>("own");
  group->connectTrigger(own, inner);
  // Takes the only looped step out of the inner group, which then must no longer listen to its own
  // trigger.
  inner->remove(b);
  EXPECT_EQ("a", open());
  EXPECT_EQ(0u, own->getTriggerCount()) << "no file could name it as a listener";
  inner->add(b);
  // Ends what prepareStart() began.
  trigger->processQuit();
}

TEST_F(Starting, lastsThroughAChangeOfTheLoopMode)
{
  add(root, "a", true);
  root->create("lirka.processing.LoopedTrigger", "other");
  const auto other = root->getElementAs<LoopedTrigger>("other");
  root->setLoopMode(aux::LoopMode::RealDT);
  devices[0]->getLoopedTrigger()->start();
  root->setLoopMode(aux::LoopMode::Fixed);
  EXPECT_EQ("a", open());
  EXPECT_FALSE(other->isRunning()) << "it did not run before";
  // In this mode the common stepper takes over and the device's own trigger rests.
  root->setLoopMode(aux::LoopMode::FakeDT);
  EXPECT_TRUE(root->isTriggerStepperRunning());
  EXPECT_FALSE(devices[0]->getLoopedTrigger()->isRunning());
  // The clock is that of all groups.
  const GroupPtr group = test::addGroup(root, "group");
  // Setting the mode on the inner group has to switch the root's triggers too.
  group->setLoopMode(aux::LoopMode::RealDT);
  EXPECT_FALSE(root->isTriggerStepperRunning());
  EXPECT_TRUE(devices[0]->getLoopedTrigger()->isRunning());
  group->setLoopMode(aux::LoopMode::FakeDT);
  EXPECT_TRUE(root->isTriggerStepperRunning());
}

TEST_F(Starting, andStoppingLetOthersHearOfTheGroup)
{
  const auto device = add(root, "a", true);
  bool areSignalsBlocked = false;
  // Looks from within onStop(), as signals may be blocked only for as long as the stopping lasts.
  device->whenClosing = [&] { areSignalsBlocked = root->signalsBlocked(); };
  root->setLoopMode(aux::LoopMode::RealDT);
  root->startTriggers(true);
  root->stopTriggers(true);
  EXPECT_FALSE(areSignalsBlocked);
}
