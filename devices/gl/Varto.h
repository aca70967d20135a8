#pragma once

#include "devices/gl/RobotVisualisation.h"

namespace lirka::dev::gl
{
class KukaArm;
class PowerCube110;
class PowerCubeWrist90;
class Sdh;

/// Shows the base and the arm of a robot that has a trunk and an arm.
class Varto : public RobotVisualisation
{
public:
  Varto();
  /// For programs that have the chains without a robot.
  Varto(const KinematicChainPtr& trunk, const KinematicChainPtr& arm, const KinematicChainPtr& head,
        const KinematicChainPtr& handBase, const KinematicChainPtr& fingerOne, const KinematicChainPtr& fingerTwo,
        const KinematicChainPtr& fingerThree);
  ~Varto() override;

  /// Takes the chains from the robot, which must have been set.
  void initializeGl() override;
  void draw() override;

private:
  void drawBase(const KinematicChainPtr& trunk);

  KinematicChainWeakPtr mTrunk;
  KinematicChainWeakPtr mArm;
  boost::shared_ptr<PowerCube110> mTrunkVisualisation;
  boost::shared_ptr<KukaArm> mArmVisualisation;
  boost::shared_ptr<Sdh> mHandVisualisation;
  boost::shared_ptr<PowerCubeWrist90> mHeadVisualisation;
};
}
