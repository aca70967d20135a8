/*
 * Tests the base class Dynamics with a minimal subclass, and the neural field, preshape and serial
 * order steps through StepTester. The first tests check how a trigger's StepTime reaches
 * eulerStep(); the later ones check that steps survive inputs, states and time scales that would
 * spoil their numbers.
 */
#include "dynamics/Dynamics.h"

#include "processing/DataRole.h"
#include "tests/processing/StepTester.h"

namespace lirka::dyn
{
namespace
{
class Clockwork : public Dynamics
{
public:
  std::vector<double> steps;

private:
  void eulerStep(const unit::Time& time) override { steps.push_back(time.value()); }
};
}

TEST(Dynamics, makesOneEulerStepOfEachStepTime)
{
  const auto step = boost::make_shared<Clockwork>();
  EXPECT_TRUE(step->isLooped());
  double now = 0;
  for (const double time : {0.02, 0.0, 0.5})
    step->onTrigger(boost::make_shared<proc::StepTime>(unit::Time::from_value(time), unit::Time::from_value(++now)),
                    proc::TriggerPtr());
  EXPECT_EQ(step->steps, (std::vector<double>{0.02, 0, 0.5}));
  // The time step is the last of the measurements, whatever number of others a step has.
  const unsigned int timeStep = step->getNumberOfTimeMeasurements() - 1;
  EXPECT_EQ(step->getTimeMeasurementName(timeStep), "time step");
  EXPECT_EQ(step->getLastTimeMeasurement(timeStep).value(), 0.5);
}

TEST(Dynamics, refusesToRunWithoutAStepTime)
{
  const auto step = boost::make_shared<Clockwork>();
  // These arguments carry no StepTime, so the step must go into the fault state before it reaches
  // eulerStep().
  step->onTrigger(boost::make_shared<proc::Arguments>(), proc::TriggerPtr());
  EXPECT_EQ(step->getState(), proc::Triggerable::STATE_FAULT);
  EXPECT_NE(step->getStateAnnotation().find("Bad arguments passed to dynamics. Expected StepTime."), std::string::npos);
  EXPECT_TRUE(step->steps.empty());
}

TEST(Dynamics, keepsItsStateWhenAChangeIsNoFiniteNumber)
{
  const struct
  {
    const char* type;
    unsigned int role;
    const char* state;
    std::map<std::string, cv::Size> inputs;
  } rows[] = {
    {"lirka.dynamics.NeuralField", proc::DataRole::BUFFER, "activation", {{"input", {50, 50}}}},
    {"lirka.dynamics.Preshape", proc::DataRole::OUTPUT, "activation", {{"input", {50, 50}}, {"peak detector", {1, 1}}}},
    {"lirka.dynamics.SerialOrder", proc::DataRole::BUFFER, "ordinal node activation", {{"CoS signal input", {1, 1}}}}};
  for (const auto& [type, role, name, inputs] : rows)
    for (const auto& [spoilt, size] : inputs)
    {
      test::StepTester step(type);
      // Names from a structured binding cannot be captured by a plain [&] in C++17, hence the
      // explicit captures.
      const auto feed = [&, &inputs = inputs](const std::string& input, float value) -> test::StepTester& {
        return step.disconnect(input).input(input, cv::Mat(inputs.at(input), CV_32F, cv::Scalar(value)));
      };
      const auto held = [&, role = role, name = name] {
        // This matrix shares its memory with the step, so writing to it changes the step's state.
        // Comparisons therefore use the clone from state().
        return cv::Mat(boost::dynamic_pointer_cast<const aux::MatData>(step->getData(role, name))->getData());
      };
      const auto state = [&] { return held().clone(); };
      for (const auto& input : inputs)
        feed(input.first, 1);
      // The comma makes the step advance before its state is copied.
      const cv::Mat before = (step.advance(0.01), state());
      for (const float value : {std::nanf(""), INFINITY, -INFINITY})
      {
        feed(spoilt, value).advance(0.01);
        EXPECT_TRUE(test::equalMatrices(before, state())) << type << " with " << value << " at " << spoilt;
      }
      feed(spoilt, 1).advance(0.01);
      // The state must also move again, since a step that had stopped for good would pass the
      // checks above.
      EXPECT_TRUE(cv::checkRange(state()) && cv::norm(before, state()) > 0) << type;
      held().setTo(std::nanf("")); // as a file may give it
      // No good state is left to keep here, so the step has to return to finite numbers by itself
      // within two steps.
      step.advance(0.01).advance(0.01);
      EXPECT_TRUE(cv::checkRange(state())) << type;
    }
}

TEST(Dynamics, goesOnOnceUsersHaveCorrectedATimeScale)
{
  const std::vector<std::pair<const char*, const char*>> timeScales = {
    {"lirka.dynamics.NeuralField", "time scale"},
    {"lirka.dynamics.Preshape", "time scale build up"},
    {"lirka.dynamics.Preshape", "time scale decay"},
    {"lirka.dynamics.SerialOrder", "tau"}};
  for (const auto& [type, timeScale] : timeScales)
  {
    test::StepTester step(type);
    // Steps without this slot run without an input.
    if (step->hasSlot(proc::DataRole::INPUT, "input"))
      step.input("input", cv::Mat(50, 50, CV_32F, cv::Scalar(1)));
    step.set(timeScale, "0").advance(0.01);
    EXPECT_EQ(proc::Triggerable::STATE_FAULT, step->getState()) << type;
    // The same step has to leave its fault state once the value is corrected.
    step.set(timeScale, "100").advance(0.01);
    EXPECT_NE(proc::Triggerable::STATE_FAULT, step->getState()) << type << ": " << step->getStateAnnotation();
  }
}
}
