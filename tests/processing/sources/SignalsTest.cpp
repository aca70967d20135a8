// Sources and steps that follow the global clock, and the numbers that users switch.
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "processing/sources/Boost.h"
#include "tests/processing/groups.h"

using namespace lirka;
using test::StepTester;

namespace
{
class SignalsTest : public testing::Test
{
protected:
  SignalsTest() { mClock->setLoopMode(aux::LoopMode::FakeDT); }
  ~SignalsTest() override { mClock->reset(); }

  void wait(double seconds) { mClock->addTime(unit::Time::from_value(seconds)); }

private:
  const boost::shared_ptr<aux::GlobalClock> mClock = aux::Singleton<aux::GlobalClock>::getInstance();
};

float numberAt(const StepTester& step, const std::string& output) { return step.output(output).at<float>(0); }
cv::Mat number(float value) { return cv::Mat(1, 1, CV_32F, cv::Scalar(value)); }
}

TEST_F(SignalsTest, swingFromTheirStartOn)
{
  StepTester sine("lirka.processing.sources.SinusSignal"), cosine("lirka.processing.sources.SinusSignal"),
    square("lirka.processing.sources.StepSignal");
  cosine.set("make cos", "true");
  wait(0.3);
  for (StepTester* signal : {&sine, &cosine, &square})
  {
    signal->set("period", "4").set("amplitude", "2").set("phase shift", "-1").set("vertical offset", "10");
    (*signal)->callOnStart();
  }
  const double waves[][3] = {{-1, 0, 0}, {0, 1, 1}, {1, 0, 1}, {0, -1, 0}, {-1, 0, 0}, {0, 1, 1}};
  for (const auto& [sineWave, cosineWave, squareWave] : waves)
  {
    EXPECT_NEAR(10 + 2 * sineWave, numberAt(sine.trigger(), "signal"), 1e-5);
    EXPECT_NEAR(10 + 2 * cosineWave, numberAt(cosine.trigger(), "signal"), 1e-5);
    EXPECT_EQ(10 + 2 * squareWave, numberAt(square.trigger(), "signal"));
    wait(1);
  }
  sine->callReset();
  EXPECT_NEAR(8, numberAt(sine, "signal"), 1e-5) << "already for steps that compute before it";
  StepTester opened("lirka.processing.sources.SinusSignal");
  opened->readConfiguration(test::parse(R"({"amplitude": "2", "make cos": "true"})"));
  EXPECT_EQ(2, numberAt(opened, "signal"));
  EXPECT_EQ(5, numberAt(opened.set("period", "0").set("vertical offset", "5").trigger(), "signal")) << "is at rest";
}

TEST_F(SignalsTest, aSquareWaveHasHalvesOfTheSameLength)
{
  StepTester square("lirka.processing.sources.StepSignal");
  square.set("period", "0.4");
  wait(0.02);
  square->callOnStart();
  for (int i = 0; i < 200; ++i, wait(0.02))
    EXPECT_EQ(i % 20 < 10, numberAt(square.trigger(), "signal")) << "at step " << i;
}

TEST_F(SignalsTest, theTimerObeysItsSignals)
{
  StepTester timer("lirka.processing.steps.Timer");
  const std::string run = "run signal (optional)", reset = "reset signal (optional)";
  wait(1);
  EXPECT_EQ(0, numberAt(timer.trigger(), "time"));
  struct Moment
  {
    float run, reset, expected;
  };
  const Moment moments[] = {{1, 0, 0}, {1, 0, 1}, {1, 0, 2}, {0, 0, 2}, {0, 0, 2}, {NAN, 0, 0},
                            {1, 0, 1}, {1, 1, 0}, {1, 0, 0}, {1, 0, 1}, {0, 1, 0}};
  for (const auto& [runs, isReset, expected] : moments)
  {
    timer.input(run, number(runs)).input(reset, number(isReset));
    EXPECT_FLOAT_EQ(expected, numberAt(timer.trigger(), "time"));
    wait(1);
  }
  timer.disconnect(reset).input(run, number(1)).disconnect(run);
  wait(1);
  EXPECT_FLOAT_EQ(1, numberAt(timer.trigger(), "time")) << "without its signal it goes on";
  aux::globalClock()->reset();
  wait(2);
  EXPECT_FLOAT_EQ(2, numberAt(timer.trigger(), "time")) << "as the clock itself does";
  timer->callReset();
  EXPECT_EQ(0, numberAt(timer.trigger(), "time"));
}

TEST(Boost, letsTheStepsBehindItComputeWhenItIsSwitched)
{
  const proc::GroupPtr group = test::createGroup();
  group->create("lirka.processing.sources.Boost", "boost");
  group->connectSlots("boost.boost", test::addSum(group, "sum")->getName() + ".terms");
  const auto boost = group->getElementAs<proc::sources::Boost>(proc::GroupPath("boost"));
  const auto sum = [&] { return test::valueOf(test::stepOf(group, "sum")); };
  boost->setStrength(2.5);
  EXPECT_EQ(0, sum());
  boost->setActive(true);
  EXPECT_EQ(2.5, sum());
  boost->callReset();
  EXPECT_EQ(2.5, sum());
  boost->getParameterAs<aux::BoolParameter>("deactivate on reset")->setValue(true);
  boost->callReset();
  EXPECT_EQ(0, sum());
  EXPECT_FALSE(boost->isActive());
}
