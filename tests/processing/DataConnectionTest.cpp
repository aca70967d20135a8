/*
 * Checks what a connection between an output slot and an input slot does to the data, the state
 * and the locks of both ends. The fixture holds a source with one filled output and a target with
 * a plain input and a collection, and registers new connections with both slots. The tests then
 * exchange or free the output, cut connections, let the target fail, and finally edit the slots
 * while other threads compute.
 */
#include "processing/DataConnection.h"

#include "processing/Triggerable.h"
#include "processing/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/TestConnectable.h"

#include <gtest/gtest.h>
#include <thread>

using namespace lirka;
using namespace lirka::proc;

namespace
{
class TriggerableNode : public TestConnectable, public Triggerable
{
public:
  explicit TriggerableNode(const std::string& name) : TestConnectable(name), Triggerable(false) {}
  void onTrigger(ArgumentsPtr, TriggerPtr) override {}

  // Runs right before the base class revalidates the slot, so a test can change the slots in the
  // middle of a revalidation.
  std::function<void()> beforeRevalidation = [] {};

private:
  void revalidateInputSlot(const std::string& name) override
  {
    beforeRevalidation();
    TestConnectable::revalidateInputSlot(name);
  }
};

class DataConnectionTest : public testing::Test
{
protected:
  DataConnectionTest()
  {
    source->declareOutput("out", data);
    target->declareInput("in");
    target->declareInputCollection("terms");
  }

  /// Connects as groups do.
  DataConnectionPtr connect(const std::string& input)
  {
    const DataConnectionPtr connection(new DataConnection(source->getOutputSlot("out"), target->getInputSlot(input)));
    source->getOutputSlot("out")->addOutgoingConnection(connection);
    target->getInputSlot(input)->addIncomingConnection(connection);
    return connection;
  }

  aux::MatDataPtr data = matrix();
  boost::shared_ptr<TestConnectable> source{new TestConnectable("a")};
  boost::shared_ptr<TriggerableNode> target{new TriggerableNode("b")};
};
}

TEST_F(DataConnectionTest, passesDataOnUntilItEnds)
{
  const DataConnectionPtr first = connect("in"), second = connect("terms");
  EXPECT_EQ(target->getInput("in"), data);
  const aux::MatDataPtr next = matrix();
  source->setOutput("out", next);
  EXPECT_EQ(target->getInput("in"), next);
  EXPECT_EQ(target->getInput("terms"), next);
  // The collection held the old matrix, so a count of 1 shows that the new one replaced it.
  EXPECT_EQ(target->getInputSlot("terms")->getDataCount(), 1u);

  first->disconnect();
  EXPECT_EQ(target->getInput("in"), nullptr);
  target->setInput("in", next);
  // A second call must not take out data that someone else has set since the first.
  first->disconnect();
  EXPECT_EQ(target->getInput("in"), next);
  source->freeOutput("out");
  EXPECT_EQ(target->getInput("terms"), nullptr);
}

TEST_F(DataConnectionTest, takesOnlyItsOwnDataBack)
{
  const aux::MatDataPtr other = matrix();
  target->setInput("terms", other);
  const DataConnectionPtr connection = connect("terms");
  // The collection holds both matrices here. Freeing the output takes out the connected one, so
  // disconnect() finds nothing of its own left and must neither touch the other matrix nor report
  // a fault.
  source->freeOutput("out");
  connection->disconnect();
  EXPECT_EQ(target->getInput("terms"), other);
  EXPECT_EQ(target->getState(), Triggerable::STATE_CLEAR);
}

TEST_F(DataConnectionTest, identifiesSlotsByTheObject)
{
  const DataConnectionPtr connection = connect("in");
  // The twin agrees in element and slot name, so a comparison by name would take it for the
  // source.
  TestConnectable twin("a");
  EXPECT_TRUE(connection->connects(source, target));
  EXPECT_FALSE(connection->connects(target, source));
  EXPECT_TRUE(connection->equals(source->getOutputSlot("out"), target->getInputSlot("in")));
  EXPECT_FALSE(connection->equals(twin.declareOutput("out", matrix()), target->getInputSlot("in")));
  EXPECT_EQ(messageOf<aux::FailedAssertionException>([&] { connection->connects(nullptr, target); }),
            "Assertion failed: source");
  EXPECT_EQ(
    messageOf<aux::FailedAssertionException>([&] { connection->equals(source->getOutputSlot("out"), nullptr); }),
    "Assertion failed: target");
}

TEST_F(DataConnectionTest, survivesItsSlots)
{
  // The constructor alone hands the data over: the slots are not told of this connection, yet "in"
  // still holds the matrix after the source is gone.
  const DataConnectionPtr connection(new DataConnection(source->getOutputSlot("out"), target->getInputSlot("in")));
  source.reset();
  EXPECT_EQ(messageOf<ConnectionMemberDeletedException>([&] { connection->getSource(); }),
            "Shared pointer is already deleted.");
  EXPECT_FALSE(connection->connects(target, target));
  EXPECT_NO_THROW(connection->disconnect());
  EXPECT_EQ(target->getInput("in"), data);
}

TEST_F(DataConnectionTest, makesAnErrorOfTheTargetItsFault)
{
  const LogRecorder log;
  // Fails at each change of an input, hence on connecting, on new output data and on
  // disconnecting. The errors end up in the target's state and do not reach the caller.
  target->onInputChange = [](const std::string&) { throw std::runtime_error("does not fit"); };
  const DataConnectionPtr connection = connect("in");
  const std::string message = "An exception occurred while connecting \"a.out\" to \"b.in\": does not fit";
  EXPECT_EQ(target->getState(), Triggerable::STATE_FAULT);
  EXPECT_EQ(target->getStateAnnotation(), message);
  EXPECT_EQ(target->getInputSlot("in")->getValidityInfo(), message);
  EXPECT_EQ(log.errors(), std::vector<std::string>{message});

  EXPECT_NO_THROW(source->setOutput("out", matrix()));
  EXPECT_NO_THROW(connection->disconnect());
  EXPECT_EQ(target->getStateAnnotation(), "An exception occured during removing a connection: does not fit");
}

TEST_F(DataConnectionTest, blamesNobodyForAnInputThatIsRemovedMeanwhile)
{
  connect("in");
  // The slot vanishes between the signal and its revalidation, which must not count as a fault of
  // the target.
  target->beforeRevalidation = [&] { target->removeSlot(DataRole::INPUT, "in"); };
  source->emitOutputPropertiesChangedSignal("out");
  EXPECT_EQ(target->getState(), Triggerable::STATE_CLEAR);
}

// What running steps do in each cycle, while the editing thread exchanges, connects and cuts their data.
TEST_F(DataConnectionTest, keepsRunningConnectablesSound)
{
  std::atomic<bool> isRunning{true};
  std::atomic<int> numberOfSums{0};
  const auto compute = [&] {
    while (isRunning)
    {
      if (!target->allInputsValid())
        continue;
      const aux::ReadScope slots(&target->getSlotLock());
      const aux::Lockable::Locker locker(*target, 0);
      // Asked again under the locks, since the connection may have been cut after the check above.
      if (!target->mandatoryConnectionsAreSet())
        continue;
      const auto input = boost::dynamic_pointer_cast<const aux::MatData>(target->getInput("in"));
      ASSERT_TRUE(input);
      numberOfSums += input->getData().total() > 0;
    }
  };
  const auto produce = [&] {
    for (int size = 1; isRunning; size = size % 5 + 1)
    {
      const aux::ReadScope slots(&source->getSlotLock());
      const aux::Lockable::Locker locker(*source, 0);
      auto output = boost::dynamic_pointer_cast<aux::MatData>(source->getOutputSlot("out")->getData());
      output->setData(cv::Mat::ones(size, size, CV_32F));
    }
  };
  std::thread threads[] = {std::thread(compute), std::thread(compute), std::thread(produce)};
  // Goes on past 300 rounds until a sum was computed; otherwise the test could end before the
  // threads had met any data.
  for (int i = 0; i < 300 || numberOfSums == 0; ++i)
  {
    // Rounds 0, 3, 6 and so on feed the collection, the others the plain input.
    const DataConnectionPtr connection = connect(i % 3 == 0 ? "terms" : "in");
    source->setOutput("out", matrix(2, 2));
    // Renamed there and back, so that a later round finds "terms" again.
    target->renameInput("terms", "more");
    target->renameInput("more", "terms");
    connection->disconnect();
    source->getOutputSlot("out")->removeOutgoingConnection(connection);
    const ExternalDataPtr input = connection->getTarget();
    input->removeIncomingConnection(connection);
  }
  isRunning = false;
  for (std::thread& thread : threads)
    thread.join();
  EXPECT_EQ(target->getLockCount(), 0u);
}
