/*
 * Checks models that draw triangle meshes from text files. Flag loads a tiny mesh from a temporary
 * folder, once before its files exist and once after, to show the change from sticks to meshes.
 * The last test measures a complete robot from its own resources.
 */
#include "devices/gl/MeshModel.h"

#include "devices/KinematicChain.h"
#include "devices/gl/MeshChain.h"
#include "devices/gl/Varto.h"
#include "tests/DrawnScene.h"
#include "tests/devices/RobotFiles.h"

using namespace lirka;

namespace
{
/// Its only mesh is a triangle, which it draws at its root.
class Flag : public dev::gl::MeshChain
{
public:
  Flag(const dev::KinematicChainPtr& chain, const std::string& folder) : MeshChain(chain)
  {
    // Three vertices and two triangles, as many as the test writes lines.
    loadData(folder, {{"flag", 3, 2}});
  }

private:
  void drawBaseMeshes() override { drawPart(0, 1); }
  void drawSegmentMeshes(unsigned int) override {}
};

class MeshModelTest : public DrawnScene
{
protected:
  MeshModelTest()
  {
    mRobot->postConstructor();
    mRobot->readJson(std::string("resource://robots/varto/simulator_configuration.json"));
  }

  Box measureFlag()
  {
    // loadData() gets the folder relative to the resources. Both paths are made canonical first,
    // since steps upwards can go astray across symbolic links.
    const QDir resources(QDir(QString::fromStdString(aux::locateResource(""))).canonicalPath());
    const QString folder = QFileInfo(QString::fromStdString(mFiles.write("note", "").absolute())).canonicalPath();
    const auto flag =
      boost::make_shared<Flag>(boost::dynamic_pointer_cast<dev::KinematicChain>(mRobot->getComponent("head")),
                               resources.relativeFilePath(folder).toStdString());
    mScene.clear();
    mScene.addObjectVisualization(flag);
    flag->initializeGl();
    flag->initializeGl(); // as for a second viewer
    return measure();
  }

  const robots::Files mFiles;
  const dev::RobotPtr mRobot{new dev::Robot};
};
}

TEST_F(MeshModelTest, drawsSticksUntilThereAreMeshes)
{
  EXPECT_NEAR(.115, measureFlag().to[1], .01); // the plate below the chain
  // A position in millimetres, then a normal. The width of 500 becomes 0.5, from -0.1 to 0.4 in
  // the expected box.
  mFiles.write("flag_vertex.txt", "0 0 0 0 -1 0\n500 0 0 0 -1 0\n0 0 300 0 -1 0\n");
  // The second triangle names a vertex that does not exist, and the box must be that of the first
  // alone.
  mFiles.write("flag_index.txt", "0 1 2\n0 1 65535\n");
  expectBox({-.1, 0, 1.2}, {.4, 0, 1.5}, measureFlag());
}

TEST_F(MeshModelTest, showsTheBaseAndTheArmOfVarto)
{
  // This one was given no robot, so it has no data to set up.
  EXPECT_THROW(dev::gl::Varto().initializeGl(), dev::ResourceNotAvailableException);
  const dev::gl::RobotVisualisationPtr figure = mRobot->getVisualisationPtr();
  figure->initializeGl();
  mScene.addObjectVisualization(figure);
  expectBox({-.728, -1.4985, -.06}, {.265, .3745, 1.94}, measure());
}
