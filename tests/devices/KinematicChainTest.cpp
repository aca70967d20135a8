#include "devices/SimulatedKinematicChain.h"

#include "devices/exceptions.h"
#include "tests/LogRecorder.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using Names = std::vector<std::string>;

namespace
{
cv::Mat column(const std::vector<float>& values) { return cv::Mat(values, true); }

struct Chain : dev::SimulatedKinematicChain
{
  Chain() { setStepSize(unit::Time::from_value(0.001)); }
  ~Chain() override { prepareComponentDestructAbsolutelyRequired(); }

  bool arrivesAt(float angle)
  {
    return waitFor([=] { return getJointAngle(0) == angle; });
  }
  bool waitFor(const std::function<bool()>& condition) const
  {
    for (int i = 0; i < 5000 && !condition(); ++i)
      waitUntilCommunicated();
    return condition();
  }
};
}

TEST(KinematicChain, isWhereItWasCommandedToBe)
{
  const LogRecorder log;
  const auto chain = boost::make_shared<Chain>();
  chain->start();
  chain->setJointAngles(column({0.5f}));
  EXPECT_TRUE(chain->arrivesAt(0.5f));
  chain->setJointAngles(column({NAN}));
  chain->waitUntilCommunicated();
  chain->waitUntilCommunicated();
  EXPECT_EQ(0.5f, chain->getJointAngle(0));
  chain->setJointAngles(column({7}));
  EXPECT_TRUE(chain->arrivesAt(float(2 * CV_PI)));
  chain->clearAll();
  chain->setJointVelocity(0, -1);
  EXPECT_TRUE(chain->waitFor([&] { return chain->getJointAngle(0) < 6; }));
  EXPECT_LE(log.warnings().size(), 5u); // Lasting faults are not reported in each step.
}

TEST(KinematicChain, refusesValuesOfOtherNumbers)
{
  const auto chain = boost::make_shared<Chain>();
  EXPECT_THROW(chain->setJointAngle(1, 0), dev::JointIndexOutOfRangeException);
  EXPECT_THROW(chain->setJointVelocities(std::vector<float>{1, 2}), dev::JointNumberMismatchException);
  EXPECT_THROW(chain->setJointAccelerations(cv::Mat::zeros(1, 2, CV_32F)), dev::JointNumberMismatchException);
}

TEST(KinematicChain, goesToItsInitialConfigurations)
{
  const auto chain = boost::make_shared<Chain>();
  EXPECT_EQ(Names{"zeros"}, chain->getInitialConfigurationNames());
  chain->addInitialConfiguration("reach 1.5", column({1.5f}));
  chain->start();
  chain->applyInitialConfiguration("reach 1.5");
  EXPECT_TRUE(chain->arrivesAt(1.5f));

  aux::ConfigurationNode stored;
  chain->writeInitialConfigurations(stored);
  const auto other = boost::make_shared<Chain>();
  other->readInitialConfigurations(stored);
  EXPECT_EQ(1.5f, other->getInitialConfiguration("reach 1.5").at<float>(0));

  chain->deleteInitialConfiguration("reach 1.5");
  EXPECT_EQ("zeros", chain->getCurrentInitialConfigurationName());
  chain->deleteInitialConfiguration("zeros");
  EXPECT_EQ(Names{"zeros"}, chain->getInitialConfigurationNames());
  EXPECT_THROW(chain->deleteInitialConfiguration("home"), dev::KinematicChain::InitialConfigurationNotFoundException);
}
