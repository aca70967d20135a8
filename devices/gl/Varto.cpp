/*
 * Shows a robot's base as a set of blocks and its arm as a model of its own. The chains come
 * either from the constructor or from the robot's slots in initializeGl(), which needs
 * setRobotPtr() first. draw() then places the base by the trunk's root and leaves the arm to its
 * model. The chains are held weakly here, so the base disappears together with its trunk. The
 * registration at the end puts the figure into the factory while the program starts.
 */
#include "devices/gl/Varto.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/drawingFunctions.h"
#include "devices/ComponentSlot.h"
#include "devices/KinematicChain.h"
#include "devices/Robot.h"
#include "devices/exceptions.h"
#include "devices/gl/KukaArm.h"
#include "devices/gl/PowerCube110.h"
#include "devices/gl/PowerCubeWrist90.h"
#include "devices/gl/Sdh.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
constexpr int CURRENT_COLOR = 0, CHROME = 3, WHITE = 7;

/// Null when the slot holds something else, or nothing.
KinematicChainPtr findChain(const RobotPtr& robot, const std::string& slot)
{
  return boost::dynamic_pointer_cast<dev::KinematicChain>(robot->getComponentSlot(slot)->getPresentComponent());
}

template<class Model> void replaceModel(boost::shared_ptr<Model>& model, const KinematicChainPtr& chain)
{
  // Without a chain the former model stays as it was.
  if (!chain)
    return;
  chain->updatedUserSideMeasurementSlot();
  model = boost::make_shared<Model>(chain);
}
}

Varto::Varto() : RobotVisualisation(boost::make_shared<aux::LocalCoordinateFrame>(), "Varto", 1, 1, 1) {}

Varto::Varto(const KinematicChainPtr& trunk, const KinematicChainPtr& arm, const KinematicChainPtr& head,
             const KinematicChainPtr& handBase, const KinematicChainPtr& fingerOne, const KinematicChainPtr& fingerTwo,
             const KinematicChainPtr& fingerThree)
  : Varto()
{
  mTrunk = trunk;
  mArm = arm;
  mTrunkVisualisation = boost::make_shared<PowerCube110>(trunk);
  mArmVisualisation = boost::make_shared<KukaArm>(arm);
  mHandVisualisation = boost::make_shared<Sdh>(fingerOne, fingerTwo, fingerThree, handBase);
  mHeadVisualisation = boost::make_shared<PowerCubeWrist90>(head);
}

Varto::~Varto() = default;

void Varto::initializeGl()
{
  const RobotPtr robot = mRobot.lock();
  // This happens when no robot was set, and also when the robot has been destroyed since.
  if (!robot)
    LIRKA_THROW(ResourceNotAvailableException, "The Varto VisualisationObject has no Robot assigned to it");
  getLocalCoordinateFrame()->setName(objectName().toStdString());
  const KinematicChainPtr trunk = findChain(robot, "trunk");
  // Assigned even when null: draw() then leaves out the base.
  mTrunk = trunk;
  const KinematicChainPtr arm = findChain(robot, "arm");
  mArm = arm;
  replaceModel(mTrunkVisualisation, trunk);
  replaceModel(mArmVisualisation, arm);
  if (mArmVisualisation)
    mArmVisualisation->initializeGl();
}

void Varto::draw()
{
  if (const KinematicChainPtr trunk = mTrunk.lock())
    drawBase(trunk);
  if (mArmVisualisation)
    mArmVisualisation->draw();
}

void Varto::drawBase(const KinematicChainPtr& trunk)
{
  struct Block
  {
    float moveY, moveZ; // from the block before
    float towardsX, awayFromX, towardsY, awayFromY, towardsZ, awayFromZ;
  };
  // The moves add up. Along z the blocks begin at 0, .012, .024, .012, .8125 and .835. The post
  // starts at .012 and is .823 high, so it ends at .835, where the last plate begins. Along y the
  // post and the beam stand at -.1875, and the last move of .1875 leads back to 0. Changing one
  // move therefore shifts the blocks after it as well.
  static constexpr Block FRAME[]{
    {0, 0, .1f, .1f, 1.4575f, .3425f, .012f, 0},
    {0, .012f, .1f, .1f, .075f, .165f, .012f, 0},
    {0, .012f, .07f, .07f, .075f, .165f, .225f, 0},
    {-.1875f, -.012f, .0225f, .0225f, .0225f, .0225f, .823f, 0},
    {0, .8005f, .0225f, .0225f, .2475f, .0225f, .0225f, .0225f},
    {.1875f, .0225f, .045f, .045f, .07f, .07f, .01f, 0},
  };
  moveTo(trunk->getRootTransformation());
  glTranslatef(0, 0, -.36f);
  // Half a turn about z reverses x and y for what follows: the post at y = -.1875 stands at +.1875
  // as seen from the trunk's root.
  glRotatef(180, 0, 0, 1);
  setMaterial(WHITE);
  aux::gl::drawBlock(.728f, .12f, 1.4985f, .3745f, 0, .06f, isDrawnAsWireFrame());
  setMaterial(CHROME);
  for (const Block& block : FRAME)
  {
    glTranslatef(0, block.moveY, block.moveZ);
    aux::gl::drawBlock(block.towardsX, block.awayFromX, block.towardsY, block.awayFromY, block.towardsZ,
                       block.awayFromZ, isDrawnAsWireFrame());
  }
  setMaterial(CURRENT_COLOR);
  // Belongs to moveTo() above; an early return between them would leave the matrix displaced for
  // the next figure.
  returnToScene();
}

namespace
{
[[maybe_unused]] const bool registered =
  aux::Singleton<RobotVisualisationFactory>::getInstance()->registerType<boost::shared_ptr<Varto>>();
}
}
