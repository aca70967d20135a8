/*
 * Drives a step that activates one position after another and moves on when a signal tells of
 * success. `run` lets time pass in steps of 10 ms, `satisfy` completes the present position and
 * waits for the next, and `active` and `nodes` show the outputs and the activations behind them.
 * The nodes keep their activation between calls, so each test depends on the order in which it
 * runs, satisfies and changes settings.
 */
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "tests/processing/groups.h"

using namespace lirka;
using test::equalMatrices;

namespace
{
cv::Mat number(double value) { return {1, 1, CV_32F, cv::Scalar(value)}; }

struct SerialOrder : test::StepTester
{
  SerialOrder() : StepTester("lirka.dynamics.SerialOrder") {}

  void run(int milliseconds)
  {
    for (int time = 0; time < milliseconds; time += 10)
      advance(0.01);
  }
  /// The active positions, such as "1" or "02".
  std::string active() const
  {
    std::string positions;
    // Stops at the first number without an output slot, so it also follows a changed number of
    // positions. Two active positions would give a string like "02" and fail a comparison with one
    // digit.
    for (int i = 0; (*this)->hasSlot(proc::DataRole::OUTPUT, name(i)); ++i)
      if (output(name(i)).at<float>(0) > 0.5)
        positions += std::to_string(i);
    return positions;
  }
  /// Tells that the present action has succeeded, until the position has given up.
  void satisfy()
  {
    input("CoS signal input", number(20));
    run(1000);
    // Nothing may be active while the signal lasts; the next position rises only in the two
    // seconds after it is gone.
    EXPECT_EQ("", active());
    disconnect("CoS signal input");
    run(2000);
  }
  static std::string name(int position) { return "ordinal node " + std::to_string(position) + " output"; }
  cv::Mat nodes(const std::string& kind) const
  {
    return boost::dynamic_pointer_cast<const aux::MatData>((*this)->getBuffer(kind + " node activation"))->getData();
  }
};
}

TEST(SerialOrder, goesThroughItsPositions)
{
  for (const bool isCyclic : {false, true})
  {
    SerialOrder order;
    order.set("cyclic", isCyclic ? "true" : "false");
    order->callReset();
    order.run(2000);
    for (const char* position : {"0", "1", "2"})
    {
      EXPECT_EQ(position, order.active()) << isCyclic;
      order.satisfy();
    }
    // After the third position a cycle returns to the first one, while a plain sequence ends with
    // no active position.
    EXPECT_EQ(isCyclic ? "0" : "", order.active());
  }
}

TEST(SerialOrder, beginsACycleWithoutAReset) // as in a file that has just been opened
{
  SerialOrder order;
  order->readConfiguration(test::parse(R"({"cyclic": "true", "memory resting level": "-3"})"));
  // No time has passed yet, so the output must be right as soon as the settings are read.
  EXPECT_EQ("0", order.active()) << "also for steps that compute before it";
  EXPECT_EQ(-3, order.nodes("memory").at<float>(0));
  order.run(2000);
  EXPECT_EQ("0", order.active());
  order.satisfy();
  // Leaving and entering the cyclic mode must not begin the sequence again, although entering it
  // at first activates position 0.
  order.set("cyclic", "false");
  order.set("cyclic", "true");
  order.run(2000);
  EXPECT_EQ("1", order.active()) << "It should go on where it is.";
}

TEST(SerialOrder, drivesItsNodesByEachOther)
{
  const struct
  {
    const char* isCyclic;
    std::vector<float> ordinal, memory;
  } rows[] = {{"false", {-4.5f, -5, -5}, {-2, -2, -2}}, {"true", {10.5f, -6.1f, -6.1f}, {-1.5f, -2.2f, -2.9f}}};
  // One step of 10 ms after a reset. Without a cycle only the first ordinal node has moved, to
  // -4.5. With a cycle it is active from the start: the others are pushed below -5, to -6.1, and
  // the memory nodes are graded from -1.5 to -2.9.
  for (const auto& row : rows)
  {
    SerialOrder order;
    order.set("cyclic", row.isCyclic);
    order->callReset();
    order.advance(0.01);
    // The sigmoid's ends are not quite 0 and 1.
    EXPECT_TRUE(equalMatrices(cv::Mat(row.ordinal), order.nodes("ordinal"), 0.02));
    EXPECT_TRUE(equalMatrices(cv::Mat(row.memory), order.nodes("memory"), 0.02));
  }
}

TEST(SerialOrder, goesOnWithMoreOrFewerPositions)
{
  SerialOrder order;
  order.run(2000);
  order.satisfy();
  // Taken while position 1 is active. Resizing must keep it exactly and only append nodes at -5.
  const float activation = order.nodes("ordinal").at<float>(1);
  order.set("number of ordinal positions", "5");
  EXPECT_EQ(activation, order.nodes("ordinal").at<float>(1));
  EXPECT_EQ(-5, order.nodes("ordinal").at<float>(4));
  for (const char* position : {"1", "2", "3", "4"})
  {
    EXPECT_EQ(position, order.active());
    order.satisfy();
  }
  // A count of 0 is treated as 1: the first output slot stays, the second goes, and the memory
  // shrinks to one node.
  order.set("number of ordinal positions", "0"); // as a file may hold it
  order.run(100);
  EXPECT_TRUE(order->hasSlot(proc::DataRole::OUTPUT, SerialOrder::name(0)));
  EXPECT_FALSE(order->hasSlot(proc::DataRole::OUTPUT, SerialOrder::name(1)));
  EXPECT_EQ(cv::Size(1, 1), order.nodes("memory").size());
}

TEST(SerialOrder, isToldOfSuccessByOneFloat)
{
  const std::pair<cv::Mat, bool> rows[] = {
    {number(1), true}, {cv::Mat::zeros(2, 1, CV_32F), false}, {cv::Mat::zeros(1, 1, CV_64F), false}};
  for (const auto& [signal, isValid] : rows)
  {
    SerialOrder order;
    order.input("CoS signal input", signal);
    EXPECT_EQ(isValid, order->getInputValidity("CoS signal input") == proc::DataSlot::VALIDITY_VALID) << signal;
  }
}
