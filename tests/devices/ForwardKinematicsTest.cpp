/*
 * Checks where a chain of joints puts its links and its tip, and how fast these move. Puppet
 * reports the joint angles, velocities and accelerations that a test has set, and makeChain()
 * configures and starts it from joints that are built as configuration nodes. Simple arms are
 * compared with results worked out by hand, and random chains with finite differences. After a
 * change to the joints, steps have to pass before the calculations show it, which moveTo() sees to
 * for new angles.
 */
#include "devices/ForwardKinematics.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "devices/Joint.h"
#include "devices/exceptions.h"

#include <gtest/gtest.h>
#include <random>

using namespace lirka;

namespace
{
/// A chain whose device says what the test wants.
class Puppet : public dev::KinematicChain
{
public:
  Puppet()
  {
    registerMeasurementHook(JOINT_ANGLES, [this] { return get(mAngles); });
    registerMeasurementHook(JOINT_VELOCITIES, [this] { return get(mVelocities); });
    registerMeasurementHook(JOINT_ACCELERATIONS, [this] { return get(mAccelerations); });
    setStepSize(unit::Time::from_value(0.001));
  }
  ~Puppet() override { prepareComponentDestructAbsolutelyRequired(); }

  /// Where the chain is after some time with constant accelerations.
  void moveTo(const cv::Mat& angles, const cv::Mat& velocities, const cv::Mat& accelerations, double time)
  {
    {
      const std::lock_guard<std::mutex> guard(mMutex);
      // The usual formula for constant acceleration: 1 rad, 2 rad/s and 4 rad/s² give 1 + 0.2 +
      // 0.02 = 1.22 rad after 0.1 s. A negative time gives the place before.
      mAngles = angles + velocities * time + accelerations * (time * time / 2);
      mVelocities = velocities + accelerations * time;
      mAccelerations = accelerations.clone();
    }
    // The values pass through the component unchanged, so the comparison can be exact.
    while (cv::norm(getJointAngles(), get(mAngles), cv::NORM_INF) > 0)
      waitUntilCommunicated();
    waitUntilCommunicated(); // for the places that follow from them
    waitUntilCommunicated();
  }

private:
  cv::Mat get(const cv::Mat& values)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    // The component gets data of its own. A shared matrix could be overwritten by the next
    // moveTo() while the component still uses it.
    return values.clone();
  }

  std::mutex mMutex;
  cv::Mat mAngles, mVelocities, mAccelerations;
};

using Node = aux::ConfigurationNode;

Node listOf(const cv::Vec3d& values)
{
  Node list;
  // Elements without a key are how a property tree holds a list.
  for (const double value : values.val)
    list.push_back({"", Node(std::to_string(value))});
  return list;
}

Node jointAt(const cv::Vec3d& position, const cv::Vec3d& axis)
{
  Node joint;
  joint.push_back({"position", listOf(position)});
  joint.push_back({"axis", listOf(axis)});
  return joint;
}

boost::shared_ptr<Puppet> makeChain(const std::vector<Node>& joints, const cv::Vec3d& tip)
{
  const auto chain = boost::make_shared<Puppet>();
  Node node, frame;
  // put_child() returns a reference to the child in the tree, so the joints that are added to list
  // end up in node.
  Node& list = node.put_child("joints", {});
  // push_back() takes the key as it is, whereas put_child() would split it at its dots into nested
  // nodes.
  for (const Node& joint : joints)
    list.push_back({"lirka.dev.KinematicChain.Joint", joint});
  frame.push_back({"initial translation", listOf(tip)});
  node.push_back({"end-effector coordinate frame", frame});
  chain->readConfiguration(node);
  chain->start();
  return chain;
}

cv::Mat column(const std::vector<float>& values) { return cv::Mat(values, true); }

::testing::AssertionResult areClose(const cv::Mat& expected, const cv::Mat& actual, double tolerance)
{
  // The sizes are compared first, because cv::norm() throws when they differ.
  if (expected.size() == actual.size() && cv::norm(expected, actual, cv::NORM_INF) <= tolerance)
    return ::testing::AssertionSuccess();
  return ::testing::AssertionFailure() << expected << "\ninstead of\n" << actual;
}
}

TEST(ForwardKinematics, turnsAnArmAboutItsJoint)
{
  const auto chain = makeChain({jointAt({0, 0, 0}, {0, 0, 1})}, {1, 0, 0});
  chain->moveTo(column({float(CV_PI / 2)}), column({1}), column({0}), 0);
  // A quarter turn about z takes the tip from {1, 0, 0} to {0, 1, 0}. At 1 rad/s it moves along
  // -x, and its acceleration points back to the joint. The fourth element is 1 for places and 0
  // for velocities and accelerations.
  EXPECT_TRUE(areClose(column({0, 1, 0, 1}), chain->calculateEndEffectorPosition(), 1e-6));
  EXPECT_TRUE(areClose(column({-1, 0, 0, 0}), chain->calculateEndEffectorVelocity(), 1e-6));
  EXPECT_TRUE(areClose(column({0, -1, 0, 0}), chain->calculateEndEffectorAcceleration(), 1e-6));
  EXPECT_TRUE(areClose(column({-1, 0, 0}), chain->calculateEndEffectorJacobian(), 1e-6));
  // Joints are counted from 0, so a chain with one joint has no joint 1.
  EXPECT_THROW(chain->getJointTransformation(1), dev::JointIndexOutOfRangeException);
}

TEST(ForwardKinematics, followsJointsThatUsersChange)
{
  const auto chain = makeChain({jointAt({0, 0, 0}, {0, 0, 1})}, {1, 0, 0});
  chain->moveTo(column({float(CV_PI / 2)}), column({0}), column({0}), 0);
  chain->getJoint(0)->axis->setValue(std::vector<double>{0, 1, 0});
  chain->waitUntilCommunicated();
  chain->waitUntilCommunicated();
  // The same quarter turn about y takes {1, 0, 0} to {0, 0, -1}.
  EXPECT_TRUE(areClose(column({0, 0, -1, 1}), chain->calculateEndEffectorPosition(), 1e-6));
}

TEST(ForwardKinematics, followsFramesThatUsersChange)
{
  const auto chain = makeChain({jointAt({0, 0, 0}, {0, 0, 1})}, {1, 0, 0});
  chain->moveTo(column({float(CV_PI / 2)}), column({0}), column({0}), 0);
  const auto place = [](const auto& frame, const char* name, std::vector<double> values) {
    boost::dynamic_pointer_cast<aux::DoubleVectorParameter>(frame->getParameter(name))->setValue(values);
  };
  place(chain->getRootCoordinateFrame(), "initial translation", {0, 0, 2});
  place(chain->getEndEffectorCoordinateFrame(), "initial translation", {3, 0, 0});
  // The tip {3, 0, 0} is turned to {0, 3, 0} and then raised by 2. Unlike a new joint axis, new
  // frames are expected to count at once, without a further step.
  EXPECT_TRUE(areClose(column({0, 3, 2, 1}), chain->calculateEndEffectorPosition(), 1e-6));
  // The matrix is given row by row and turns by 90 degrees about z, so {0, 3} becomes {-3, 0}
  // while the height of 2 remains.
  place(chain->getRootCoordinateFrame(), "initial rotation", {0, -1, 0, 1, 0, 0, 0, 0, 1});
  EXPECT_TRUE(areClose(column({-3, 0, 2, 1}), chain->calculateEndEffectorPosition(), 1e-6));
}

TEST(ForwardKinematics, agreesWithFiniteDifferences)
{
  // A much smaller step would drown the second difference in rounding errors. Errors of 1e-7 in
  // the float values are divided by 0.02 * 0.02 and grow to 2.5e-4, and with a step of 0.002 they
  // would reach 0.025.
  constexpr double STEP = 0.02;
  const unsigned int seed = std::random_device()();
  // A failure names its seed, with which the same chains can be made again.
  SCOPED_TRACE("seed " + std::to_string(seed));
  cv::RNG random(seed);
  const auto vector = [&] {
    // The last element is at least 0.1, so a vector that serves as an axis cannot have the length
    // zero.
    return cv::Vec3d(random.uniform(-1., 1.), random.uniform(-1., 1.), random.uniform(0.1, 1.));
  };
  const auto values = [&] {
    cv::Mat column(4, 1, CV_32F);
    random.fill(column, cv::RNG::UNIFORM, -1, 1);
    return column;
  };
  for (int round = 0; round < 5; ++round)
  {
    std::vector<Node> joints;
    for (int i = 0; i < 4; ++i)
      joints.push_back(jointAt(vector(), vector()));
    const auto chain = makeChain(joints, vector());
    chain->getRootCoordinateFrame()->rotate(1, unit::PlaneAngle::from_value(random.uniform(-3., 3.)));
    const cv::Mat angles = values(), velocities = values(), accelerations = values();
    const cv::Mat point = column({0.3f, -0.2f, 0.5f, 1}); // on the third link
    // Counted from 0, so this is the third of four joints, and the last one must have no influence
    // on the point.
    const unsigned int joint = 2;

    const auto placeAfter = [&](double time) {
      chain->moveTo(angles, velocities, accelerations, time);
      return cv::Mat(chain->getJointTransformation(joint) * point);
    };
    // Each Jacobian is calculated right after its move, while the chain is still there. The move
    // to 0 comes last, since the calculations below refer to the present state of the chain.
    const cv::Mat before = placeAfter(-STEP);
    const cv::Mat jacobianBefore = chain->calculateCartesianJacobian(point, joint, dev::ForwardKinematics::LINK);
    const cv::Mat after = placeAfter(STEP);
    const cv::Mat jacobianAfter = chain->calculateCartesianJacobian(point, joint, dev::ForwardKinematics::LINK);
    const cv::Mat now = placeAfter(0);

    EXPECT_TRUE(areClose((after - before) / (2 * STEP),
                         chain->calculateVelocity(point, joint, dev::ForwardKinematics::LINK), 0.02));
    // This passes the place in the world, while the other calls pass the same point as seen from
    // its link, so both ways of naming it are covered.
    EXPECT_TRUE(areClose((after - 2 * now + before) / (STEP * STEP),
                         chain->calculateAcceleration(now, joint, dev::ForwardKinematics::WORLD), 0.1));
    EXPECT_TRUE(
      areClose((jacobianAfter - jacobianBefore) / (2 * STEP),
               chain->calculateCartesianJacobianTemporalDerivative(point, joint, dev::ForwardKinematics::LINK), 0.05));
  }
}
