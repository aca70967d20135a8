#include "dynamics/Dynamics.h"

#include <gtest/gtest.h>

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
  const unsigned int timeStep = step->getNumberOfTimeMeasurements() - 1;
  EXPECT_EQ(step->getTimeMeasurementName(timeStep), "time step");
  EXPECT_EQ(step->getLastTimeMeasurement(timeStep).value(), 0.5);
}

TEST(Dynamics, refusesToRunWithoutAStepTime)
{
  const auto step = boost::make_shared<Clockwork>();
  step->onTrigger(boost::make_shared<proc::Arguments>(), proc::TriggerPtr());
  EXPECT_EQ(step->getState(), proc::Triggerable::STATE_FAULT);
  EXPECT_NE(step->getStateAnnotation().find("Bad arguments passed to dynamics. Expected StepTime."), std::string::npos);
  EXPECT_TRUE(step->steps.empty());
}
}
