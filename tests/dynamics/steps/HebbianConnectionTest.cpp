/*
 * Checks a step that learns the weights between a source and a target, which may be single nodes
 * or fields of up to three dimensions, by Oja's rule or the BCM rule. The helper class sets shapes
 * and parameters, connects the three inputs and hands out copies of the buffers, while advance
 * makes one learning step. The tests of the rules work out the expected weights with plain loops
 * and compare. The others follow the weights through rewards, resets, stored configurations and
 * data, and changes of shape during a run. The last ones build groups of steps and send them
 * through XML.
 */
#include "dynamics/steps/HebbianConnection.h"

#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/math/functions.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "tests/processing/StepTester.h"

#include <atomic>
#include <opencv2/core.hpp>
#include <thread>

namespace lirka::dyn::steps
{
namespace
{
using proc::Triggerable;
using test::equalMatrices;
using Sizes = std::vector<unsigned int>;

cv::Mat node(float value) { return cv::Mat(1, 1, CV_32F, cv::Scalar(value)); }

class Hebbian : public test::StepTester
{
public:
  Hebbian() : StepTester("lirka.dynamics.HebbianConnection") {}
  /// A connection whose weights all start with a quarter.
  Hebbian(const Sizes& source, const Sizes& target) : Hebbian()
  {
    set("weight init value", "0.25").set("weight init noise", "0.25");
    shape("source", source);
    shape("target", target);
  }

  // An empty list means a single node, with dimension 0. The dimension is set first, so that the
  // list of sizes already has the right length when its values arrive.
  void shape(const std::string& end, const Sizes& sizes)
  {
    parameter<aux::UIntParameter>(end + " dimension")->setValue(sizes.size());
    parameter<aux::UIntVectorParameter>(end + " sizes")->setValue(sizes);
  }

  // Connects all three slots at once. Whoever calls it a second time has to disconnect them
  // before, as the test of the reward duration does.
  Hebbian& inputs(const cv::Mat& source, const cv::Mat& target, float reward)
  {
    input("source node", source).input("target field", target).input("reward signal", node(reward));
    return *this;
  }

  template<class P> boost::intrusive_ptr<P> parameter(const std::string& name)
  {
    return as<HebbianConnection>()->getParameterAs<P>(name);
  }

  // The copy is needed because the step goes on changing its buffer: tests keep a result from
  // before a step and compare it with the one after.
  cv::Mat buffer(const std::string& name)
  {
    return boost::dynamic_pointer_cast<const aux::MatData>(as<proc::Step>()->getBuffer(name))->getData().clone();
  }
  cv::Mat weights() { return buffer("weights"); }
};

// Fills the matrix in row-major order with first, first + step and so on. Going through it with
// one index works because a newly created matrix is continuous.
cv::Mat threeDimensional(const Sizes& sizes, float first, float step)
{
  cv::Mat matrix(std::vector<int>(sizes.begin(), sizes.end()), CV_32F);
  for (size_t i = 0; i < matrix.total(); ++i)
    matrix.ptr<float>()[i] = first + step * i;
  return matrix;
}
}

TEST(HebbianConnection, learnsByOjasRule)
{
  // The values lie on both sides of the activation threshold: 0.2 counts as silent, 0.7 and 1 as
  // active, which turns column into active. The 2 shows that activations above 1 are not cut off.
  const cv::Mat plane = (cv::Mat_<float>(2, 2) << 0.1f, 0.2f, 0.3f, 2);
  const cv::Mat column = (cv::Mat_<float>(3, 1) << 0.2f, 1, 0.7f);
  const cv::Mat active = (cv::Mat_<float>(3, 1) << 0, 1, 1);
  const cv::Mat pair = (cv::Mat_<float>(2, 1) << 0.5f, 2);
  struct Row
  {
    const char* what;
    Sizes sourceSizes, targetSizes;
    cv::Mat source, target;
    float reward;
    cv::Mat goal; // towards which the weights move
    // Scales the change of the weights. From a node to a plane it is the reward, or 0 if the
    // source is silent. From a field to a node it is the activation of that node, here 0.5 with a
    // reward of 1. Between fields it is 1 although the reward is 0.
    float gate;
    std::function<cv::Mat(const cv::Mat&)> project;
  };
  const auto weightsThemselves = [](const cv::Mat& weights) { return weights; };
  const auto nothing = [](const cv::Mat& weights) { return cv::Mat(weights * 0); };
  // A field that projects to a node adds up the weights of its active places, without multiplying
  // them by their activations. One index suits both the column and the single row that occur here.
  const auto sumOfActive = [&](const cv::Mat& weights) { return node(weights.at<float>(1) + weights.at<float>(2)); };
  // Between fields the activations themselves count, not just whether they exceed the threshold,
  // so 0.2 contributes as well.
  const auto project = [&](const cv::Mat& weights) { return cv::Mat(weights.t() * column); };
  const Row rows[] = {
    {"node to plane", {}, {2, 2}, node(1), plane, 1, plane, 1, weightsThemselves},
    {"node to plane without a reward", {}, {2, 2}, node(1), plane, 0, plane, 0, weightsThemselves},
    {"silent node", {}, {2, 2}, node(0.4f), plane, 1, plane, 0, nothing},
    {"field to node", {3}, {}, column, node(0.5f), 1, active, 0.5f, sumOfActive},
    {"a row as a field", {3}, {}, column.t(), node(0.5f), 1, active, 0.5f, sumOfActive},
    {"plane of one row to node", {1, 3}, {}, column.t(), node(0.5f), 1, active.t(), 0.5f, sumOfActive},
    {"field to field, whatever the reward", {3}, {2}, column, pair, 0, active * pair.t(), 1, project}};
  for (const Row& row : rows)
    for (const auto& [timeScale, decay] : {std::pair(0.0, 0.0), std::pair(100.0, 0.0), std::pair(100.0, 200.0)})
    {
      // A new connection for each setting starts again with all weights at 0.25, which the
      // assertion below confirms before anything is learned.
      Hebbian connection(row.sourceSizes, row.targetSizes);
      connection.parameter<aux::DoubleParameter>("time scale")->setValue(timeScale);
      connection.parameter<aux::DoubleParameter>("time scale decay")->setValue(decay);
      cv::Mat expected(row.goal.size(), CV_32F, cv::Scalar(0.25));
      ASSERT_TRUE(equalMatrices(expected, connection.weights())) << row.what;
      connection.inputs(row.source, row.target, row.reward).advance(0.01);
      for (size_t i = 0; i < expected.total(); ++i)
      {
        const double goal = row.goal.ptr<float>()[i];
        // Without time scales a step counts fully. A time scale of 100 ms makes 0.1 of a step of
        // 10 ms, and a decay of 200 ms makes 0.05. With both, the goal mixes them: 0 decays with
        // 0.05, 1 grows with 0.1, and the goal of 2 in the plane gets 0.15.
        const double duration = decay > 0 ? (1 - goal) * 0.05 + goal * 0.1 : timeScale > 0 ? 0.1 : 1;
        // For the goal 0.1 with gate 1 and no time scale, this is 0.25 + 0.01 * (0.1 - 0.25) =
        // 0.2485; with a time scale of 100 it is 0.24985.
        expected.ptr<float>()[i] += 0.01 * row.gate * (goal - 0.25) * duration;
      }
      EXPECT_TRUE(equalMatrices(expected, connection.weights(), 1e-7)) << row.what << " " << timeScale << " " << decay;
      EXPECT_TRUE(equalMatrices(row.project(expected), connection.output("learned output"), 1e-6)) << row.what;
    }
}

TEST(HebbianConnection, learnsByTheBcmRule)
{
  Hebbian connection;
  connection.parameter<aux::EnumParameter>("learning rule")->setValue(HebbianConnection::LearningRule::BCM);
  // Source and target share their first two sizes, which makes 2 * 3 = 6 places. Weights exist
  // just within a place, from its 4 source values to its 2 target values, so they form a matrix of
  // 2 x 3 x 4 x 2.
  connection.shape("source", {2, 3, 4});
  connection.shape("target", {2, 3, 2});
  const cv::Mat source = threeDimensional({2, 3, 4}, 0, 0.05f), target = threeDimensional({2, 3, 2}, 0.2f, 0.1f);
  connection.inputs(source, target, 1);
  cv::Mat weights(std::vector<int>{2, 3, 4, 2}, CV_32F, cv::Scalar(0));
  cv::Mat theta(std::vector<int>{2, 3, 2}, CV_32F, cv::Scalar(0.5));
  cv::Mat output = theta.clone();
  for (int step = 0; step < 3; ++step)
  {
    connection.advance(0.01);
    // The output is summed up anew in each step, so what the last one left has to go.
    output.setTo(0);
    for (int place = 0; place < 6; ++place)
      for (int l = 0; l < 2; ++l)
      {
        const float y = target.ptr<float>()[place * 2 + l];
        float& threshold = theta.ptr<float>()[place * 2 + l];
        for (int k = 0; k < 4; ++k)
        {
          const float x = source.ptr<float>()[place * 4 + k];
          float& weight = weights.ptr<float>()[(place * 4 + k) * 2 + l];
          // At the last place, the source 1.15 exceeds 0.5 and the first target value is 1.2. With
          // the threshold at 0.5 the first step adds 1 / 0.5 * 0.01 * 10 * 1.2 * 0.7 = 0.168. A
          // target value below the threshold makes the weight sink instead.
          weight += (x > 0.5f) / threshold * 0.01f * 10 * y * (y - threshold);
          // This comes after the change of the weight, because the output is expected to use the
          // weights just learned.
          output.ptr<float>()[place * 2 + l] += x * weight;
        }
        // The threshold follows the square of the activation, in the example from 0.5 to 0.50094.
        // It must not move before all four weights of this target value have used the old one.
        threshold += (y * y - threshold) * 0.001f;
      }
  }
  // Matrices of zeros on both sides would also be equal, so this makes sure that something was
  // learned.
  EXPECT_GT(cv::norm(weights), 0);
  EXPECT_TRUE(equalMatrices(weights, connection.weights(), 1e-5));
  EXPECT_TRUE(equalMatrices(theta, connection.buffer("bcm theta"), 1e-6));
  EXPECT_TRUE(equalMatrices(output, connection.output("learned output"), 1e-5));

  aux::ConfigurationNode configuration;
  connection->writeConfiguration(configuration);
  connection->readConfiguration(configuration);
  EXPECT_TRUE(equalMatrices(theta, connection.buffer("bcm theta"), 1e-6)) << "is learned, too";

  connection.parameter<aux::BoolParameter>("BCM Parameters.use fixed theta")->setValue(true);
  connection.parameter<aux::DoubleParameter>("BCM Parameters.fixed theta value")->setValue(0.3);
  connection.advance(0.01);
  // Multiplying by 0 keeps the shape of theta, so the fixed value is expected at each of its
  // places.
  EXPECT_TRUE(equalMatrices(theta * 0 + 0.3, connection.buffer("bcm theta")));
}

TEST(HebbianConnection, keepsItsWeightsFiniteWhenTheThresholdVanishes)
{
  Hebbian connection;
  connection.parameter<aux::EnumParameter>("learning rule")->setValue(HebbianConnection::LearningRule::BCM);
  connection.shape("source", {1, 1, 2});
  connection.shape("target", {1, 1, 2});
  // With 10 ms, one step takes the threshold all the way to the square of the activation, which is
  // 0 here. The two steps after it would then compute 0 / 0, and a single NaN would stay in the
  // weights for good.
  connection.parameter<aux::DoubleParameter>("BCM Parameters.tau theta")->setValue(10);
  connection.inputs(threeDimensional({1, 1, 2}, 1, 0), threeDimensional({1, 1, 2}, 0, 0), 1);
  for (int step = 0; step < 3; ++step)
    connection.advance(0.01);
  EXPECT_EQ(0, cv::norm(connection.buffer("bcm theta")));
  EXPECT_EQ(0, cv::norm(connection.weights()));
}

TEST(HebbianConnection, learnsForTheDurationOfAReward)
{
  for (const double seconds : {0.01, 0.0005})
  {
    Hebbian connection({}, {});
    connection.parameter<aux::BoolParameter>("fixed reward duration")->setValue(true);
    // Counts the steps in which the only weight changes. The reward that was seen last and the
    // time since it began stay in the connection between calls, so the order of the expectations
    // below matters.
    const auto countStepsThatLearn = [&](float activation, float reward) {
      connection.inputs(node(activation), node(activation), reward);
      int count = 0;
      for (int step = 0; step < 500; ++step)
      {
        const float before = connection.weights().at<float>(0);
        connection.advance(seconds);
        count += connection.weights().at<float>(0) != before;
      }
      // The next call connects new matrices to the same slots, so these have to be free again.
      for (const char* slot : {"source node", "target field", "reward signal"})
        connection.disconnect(slot);
      return count;
    };
    // A reward opens a window of 0.2 s, of which one step does not learn: 20 - 1 = 19 steps of 10
    // ms, or 400 - 1 = 399 steps of 0.5 ms. The 500 steps above outlast the window in both cases.
    const int expected = static_cast<int>(std::lround(0.2 / seconds)) - 1;
    EXPECT_EQ(0, countStepsThatLearn(0.4f, 1)) << "Silent nodes should not open the window.";
    EXPECT_EQ(expected, countStepsThatLearn(2, 1));
    EXPECT_EQ(0, countStepsThatLearn(2, 1)) << "The reward has not ended.";
    // The reward has to go back to 0 once, or the next one would count as the same and open no
    // window.
    EXPECT_EQ(0, countStepsThatLearn(2, 0));
    EXPECT_EQ(expected, countStepsThatLearn(2, 1));
    connection.as<HebbianConnection>()->resetWeights(); // They would hardly change any more.
    connection.as<HebbianConnection>()->callReset();
    EXPECT_EQ(expected, countStepsThatLearn(2, 1)) << "The next trial rewards anew.";
  }
}

TEST(HebbianConnection, tellsWhichSettingsItCannotLearn)
{
  // Without any shape set the connection cannot learn. It still has a small random weight and an
  // output of 0, and it warns instead of failing.
  Hebbian connection;
  connection.advance(0.01);
  EXPECT_EQ(Triggerable::STATE_CAUTION, connection->getState());
  EXPECT_EQ("Current Set of Dimensions is not supported yet!", connection->getStateAnnotation());
  const float weight = connection.weights().at<float>(0);
  EXPECT_TRUE(weight >= 0 && weight <= 0.001f) << weight;
  EXPECT_TRUE(equalMatrices(node(0), connection.output("learned output")));

  const auto rule = connection.parameter<aux::EnumParameter>("learning rule");
  rule->setValue(HebbianConnection::LearningRule::BCM);
  // The first two sizes, 4 x 5 and 5 x 4, give the same number of places but do not match, so this
  // is not learned. The third size is free, as the 7 below shows.
  connection.shape("source", {4, 5, 6});
  connection.shape("target", {5, 4, 6});
  connection.advance(0.01);
  EXPECT_EQ(Triggerable::STATE_CAUTION, connection->getState());
  // A cv::Size names the columns first, so this is the target's 5 rows by 4 columns.
  EXPECT_EQ(cv::Size(4, 5), connection.output("learned output").size());
  connection.shape("target", {4, 5, 7});
  connection.advance(0.01);
  EXPECT_EQ(Triggerable::STATE_CLEAR, connection->getState()) << connection->getStateAnnotation();
  EXPECT_EQ(4, connection.weights().dims);

  // Oja's rule does not take three dimensions, so changing back to it lowers the target dimension
  // to 2.
  rule->setValue(HebbianConnection::LearningRule::OJA);
  EXPECT_EQ(2u, connection.parameter<aux::UIntParameter>("target dimension")->getValue());
}

TEST(HebbianConnection, startsWithWeightsThatTheUserDraws)
{
  Hebbian connection({}, {10, 20});
  connection.parameter<aux::BoolParameter>("manual weights")->setValue(true);
  // The defaults draw a bump of height 6 around (3, 3) as soon as manual weights are chosen; no
  // action is needed for that.
  EXPECT_TRUE(equalMatrices(aux::math::gaussMatrix(2, {10, 20}, 6, {3, 3}, {3, 3}, true), connection.weights(), 1e-6));
  connection.parameter<aux::DoubleVectorParameter>("weight centers")->resize(1, 3);
  connection->callAction("reset Weights");
  // The first weight holds the whole 6 and the others add up to 0, so centers that do not suit the
  // two dimensions leave a defined result.
  EXPECT_EQ(6, connection.weights().at<float>(0));
  EXPECT_EQ(6, cv::sum(connection.weights())[0]);
}

TEST(HebbianConnection, readsSizesOutsideTheirLimits)
{
  Hebbian connection({}, {3});
  connection.parameter<aux::BoolParameter>("manual weights")->setValue(true);
  aux::ConfigurationNode stored;
  connection->writeConfiguration(stored);
  // Changing the stored text gets a size of 0 past the parameter's own limits. Reading it has to
  // raise it to 1, and the weights have to follow, since a matrix needs at least one element.
  stored.get_child("target sizes").front().second.data() = "0";
  connection->readConfiguration(stored);
  EXPECT_EQ(Sizes{1}, connection.parameter<aux::UIntVectorParameter>("target sizes")->getValue());
  EXPECT_EQ(cv::Size(1, 1), connection.weights().size());
}

TEST(HebbianConnection, refusesInputsAndStoredWeightsOfOtherShapes)
{
  Hebbian connection({}, {3});
  // The target expects three floats. These are an empty matrix, one with too few elements, and one
  // of the right size with the wrong type.
  for (const cv::Mat& wrong : {cv::Mat(), node(1), cv::Mat(3, 1, CV_64F)})
  {
    connection.input("target field", wrong);
    EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR, connection->getInputValidity("target field")) << wrong.size();
    connection.disconnect("target field");
  }
  aux::ConfigurationNode stored;
  // The weights of a field of two are read into a connection for three. Reading accepts them, and
  // the fault comes with the next step.
  Hebbian({}, {2})->writeData(stored);
  connection->readData(stored);
  connection.inputs(node(1), cv::Mat(3, 1, CV_32F, cv::Scalar(1)), 1).advance(0.01);
  EXPECT_EQ(Triggerable::STATE_FAULT, connection->getState());
  EXPECT_NE(std::string::npos, connection->getStateAnnotation().find("\"reset Weights\""));
  // The stored weights stay as they were read until the user resets them; the fault names the
  // action for that.
  EXPECT_EQ(cv::Size(1, 2), connection.weights().size());
}

TEST(HebbianConnection, keepsItsWeightsWhenAConfigurationLeavesTheirShape)
{
  for (const bool isManual : {false, true})
  {
    Hebbian connection({}, {3});
    connection->getParameterAs<aux::BoolParameter>("manual weights")->setValue(isManual);
    // One step of learning takes the weights away from their initial values, so that drawing or
    // initialising them again would be noticed.
    connection.inputs(node(1), cv::Mat(3, 1, CV_32F, cv::Scalar(1)), 1).advance(0.01);
    const cv::Mat learned = connection.weights();
    aux::ConfigurationNode configuration;
    connection->writeConfiguration(configuration);
    // Another setting has to differ, or reading the configuration might change nothing at all and
    // prove little.
    configuration.put("learning rate", "0.5");
    connection->readConfiguration(configuration);
    EXPECT_TRUE(equalMatrices(learned, connection.weights())) << isManual;
  }
}

TEST(HebbianConnection, runsOnWhileItsShapeChanges)
{
  Hebbian connection({}, {3});
  // The target field stays unconnected, since an input of fixed size would stop fitting as soon as
  // the size changes.
  connection.input("source node", node(1));
  // Both counters are atomic because the running thread uses them while this one changes the
  // sizes.
  std::atomic<int> faults{0};
  connection->connectToStateChanged([&] { faults += connection->getState() == Triggerable::STATE_FAULT; });
  std::atomic<bool> isOver{false};
  std::thread running([&] {
    while (!isOver)
      connection.advance(0.01);
  });
  for (unsigned int size = 1; size <= 300; ++size)
    connection.parameter<aux::UIntVectorParameter>("target sizes")->setValue(0, size, true);
  isOver = true;
  // The results may be read only after this. An assertion that returns from the test before it
  // would destroy a thread that can still be joined, which ends the whole program.
  running.join();
  EXPECT_EQ(0, faults);
  EXPECT_EQ(cv::Size(1, 300), connection.output("learned output").size());
}

namespace
{
proc::GroupPtr createGroup()
{
  const auto group = boost::make_shared<proc::Group>();
  group->postConstructor();
  return group;
}

// Creates a connection from a node to a line of the given size. The target dimension is set to 1
// before the size, because the size is written to element 0 of a list that must have one.
boost::shared_ptr<HebbianConnection> createConnectionToField(const proc::GroupPtr& group, unsigned int size)
{
  group->create("lirka.dynamics.HebbianConnection", "learner");
  const auto learner = group->getElementAs<HebbianConnection>(proc::GroupPath("learner"));
  learner->getParameterAs<aux::UIntParameter>("source dimension")->setValue(0);
  learner->getParameterAs<aux::UIntParameter>("target dimension")->setValue(1);
  learner->getParameterAs<aux::UIntVectorParameter>("target sizes")->setValue(0, size);
  return learner;
}

// Writes the group to a tree in memory and reads that into a new group, so nothing of the original
// can help the copy.
proc::GroupPtr throughXML(const proc::Group& group)
{
  aux::ConfigurationNode tree;
  group.writeConfigurationXML(tree);
  const proc::GroupPtr read = createGroup();
  read->readConfigurationXML(tree);
  return read;
}
}

TEST(HebbianConnection, resetsItsWeightsWhileAnotherStepReadsTheOutput)
{
  const proc::GroupPtr group = createGroup();
  const auto learner = createConnectionToField(group, 5);
  group->create("lirka.processing.steps.Sum", "sum");
  group->connectSlots("learner.learned output", "sum.terms");
  // The sum is connected by now, so both this reset and the new size have to reach it while it
  // reads the output. The test never advances a step: the sum must get its seven elements from the
  // change alone.
  learner->callAction("reset Weights");
  learner->getParameterAs<aux::UIntVectorParameter>("target sizes")->setValue(0, 7);
  const auto sum = group->getElementAs<proc::Step>(proc::GroupPath("sum"));
  EXPECT_EQ(cv::Size(1, 7), boost::dynamic_pointer_cast<const aux::MatData>(sum->getOutput("sum"))->getData().size());
}

TEST(HebbianConnection, survivesTheWayThroughXML)
{
  const proc::GroupPtr written = createGroup();
  for (const auto& [name, dimensionality] : {std::pair("node", 0u), std::pair("field", 1u), std::pair("reward", 0u)})
  {
    written->create("lirka.dynamics.NeuralField", name);
    const auto field = written->getElementAs<proc::Step>(proc::GroupPath(name));
    field->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(dimensionality);
  }
  // The 50 has to equal the default size of the field, or the target input would be refused for
  // its shape.
  const auto learner = createConnectionToField(written, 50);
  learner->getParameterAs<aux::DoubleParameter>("learning rate")->setValue(0.5);
  written->connectSlots("node.sigmoided activation", "learner.source node");
  written->connectSlots("reward.sigmoided activation", "learner.reward signal");
  written->connectSlots("field.sigmoided activation", "learner.target field");
  // This closes a circle, as the field also feeds the learner. Whichever of the two is read first,
  // the inputs have to be valid in the end.
  written->connectSlots("learner.learned output", "field.input");
  std::string reason;
  ASSERT_TRUE(learner->isXMLExportable(reason)) << reason;

  const proc::GroupPtr read = throughXML(*written);
  const auto learners = read->findAll<HebbianConnection>();
  ASSERT_EQ(1u, learners.size());
  EXPECT_EQ(0.5, learners[0]->getParameterAs<aux::DoubleParameter>("learning rate")->getValue());
  const auto hint = learners[0]->getOutput("learned output")->getAnnotation<aux::annotation::SizesRangeHint>();
  ASSERT_EQ(1u, hint->getRange().size());
  // The range counts from 0, so a size of 50 ends at 49.
  EXPECT_EQ(49, hint->getRange()[0].upper);
  EXPECT_EQ(4u, read->getDataConnections().size());
  for (const char* input : {"source node", "reward signal", "target field"})
    EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, learners[0]->getInputValidity(input)) << input;
}

TEST(HebbianConnection, takesTheShapeOfAProductFromXML)
{
  // None of these steps is a HebbianConnection. The product of a node and a Gauss input is what
  // fixed weights from a node to a field compute, and it comes back from XML as such a connection.
  const proc::GroupPtr written = createGroup();
  for (const auto& [name, classId] :
       {std::pair("node", "lirka.dynamics.NeuralField"), std::pair("gauss", "lirka.processing.sources.GaussInput"),
        std::pair("product", "lirka.processing.ComponentMultiply"), std::pair("field", "lirka.dynamics.NeuralField")})
    written->create(classId, name);
  written->getElement(proc::GroupPath("node"))->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(0);
  // Four different values, so that swapped dimensions, or centers mistaken for widths, would show.
  const std::vector<double> centers = {10, 20}, widths = {4, 2};
  const auto gauss = written->getElement(proc::GroupPath("gauss"));
  gauss->getParameterAs<aux::DoubleVectorParameter>("centers")->setValue(centers);
  gauss->getParameterAs<aux::DoubleVectorParameter>("sigma")->setValue(widths);
  written->connectSlots("node.sigmoided activation", "product.operands");
  written->connectSlots("gauss.Gauss input", "product.operands");
  written->connectSlots("product.product", "field.input");

  const proc::GroupPtr read = throughXML(*written);
  const auto learners = read->findAll<HebbianConnection>();
  ASSERT_EQ(1u, learners.size());
  EXPECT_EQ(centers, learners[0]->getParameterAs<aux::DoubleVectorParameter>("weight centers")->getValue());
  EXPECT_EQ(widths, learners[0]->getParameterAs<aux::DoubleVectorParameter>("weight sigmas")->getValue());
}
}
