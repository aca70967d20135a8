/*
 * Draws six models on one and the same chain, solid and as wire frames, and measures where each
 * appears. After each drawing it looks at the OpenGL state, because a model that leaves something
 * behind would disturb whatever is drawn next.
 */
#include "devices/KinematicChain.h"
#include "devices/gl/KukaArm.h"
#include "devices/gl/MeluArm.h"
#include "devices/gl/MeluHead.h"
#include "devices/gl/PowerCube110.h"
#include "devices/gl/PowerCubeWrist90.h"
#include "devices/gl/Sdh.h"
#include "tests/DrawnScene.h"
#include "tests/devices/RobotFiles.h"

using namespace lirka;
using namespace lirka::dev::gl;

using ChainModelsTest = DrawnScene;

TEST_F(ChainModelsTest, areDrawnWhereTheirChainIsAndLeaveTheSceneAsItWas)
{
  const auto chain = boost::make_shared<robots::Arm>(); // with fewer joints than most models have
  chain->getRootCoordinateFrame()->setTranslation(std::vector<float>{1, 1, 0});
  chain->updatedUserSideMeasurementSlot();
  const aux::gl::ObjectVisualizationPtr models[]{
    boost::make_shared<KukaArm>(chain),          boost::make_shared<MeluArm>(chain),
    boost::make_shared<MeluHead>(chain),         boost::make_shared<PowerCube110>(chain),
    boost::make_shared<PowerCubeWrist90>(chain), boost::make_shared<Sdh>(chain, chain, chain, chain)};
  for (const aux::gl::ObjectVisualizationPtr& model : models)
    for (const bool asWireFrame : {false, true})
    {
      SCOPED_TRACE(typeid(*model).name());
      model->setDrawAsWireFrame(asWireFrame);
      // Only one model may be in the scene, or the box would span several.
      mScene.clear();
      mScene.addObjectVisualization(model);
      const Box box = measure();
      // The root was moved to (1, 1, 0), so the middle of the box has to lie near it, slightly
      // raised.
      EXPECT_LT(cv::norm((box.from + box.to) / 2 - cv::Vec3d(1, 1, .2)), .4);
      GLint depth = 0;
      glGetIntegerv(GL_MODELVIEW_STACK_DEPTH, &depth);
      // A depth of 1 means that each pushed matrix was popped again.
      EXPECT_EQ(1, depth);
      EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
    }
}
