/*
 * Draws shapes into a scene and measures the box that the picture fills, so that sizes, places and
 * frames are checked by what is seen. A small class that runs a given function as its drawing lets
 * the tests examine arrows and the OpenGL state left between objects. The same class opens the
 * mesh readers of its base to the tests. The scene is cleared between measurements, since the box
 * covers all that it shows.
 */
#include "auxiliaries/gl/ObjectVisualization.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Block.h"
#include "auxiliaries/gl/Chessboard.h"
#include "auxiliaries/gl/Cone.h"
#include "auxiliaries/gl/Cylinder.h"
#include "auxiliaries/gl/Ellipse.h"
#include "auxiliaries/gl/ObjectVisualizationFactory.h"
#include "auxiliaries/gl/Prism.h"
#include "auxiliaries/gl/Pyramid.h"
#include "auxiliaries/gl/Sphere.h"
#include "auxiliaries/gl/Torus.h"
#include "auxiliaries/gl/drawingFunctions.h"
#include "tests/DrawnScene.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
using ObjectVisualizationTest = DrawnScene;

boost::shared_ptr<LocalCoordinateFrame> frame() { return boost::make_shared<LocalCoordinateFrame>(); }
}

TEST_F(ObjectVisualizationTest, shapesHaveTheirSizesAndPlaces)
{
  struct Row
  {
    gl::ObjectVisualizationPtr shape;
    cv::Vec3d from, to;
  };
  // The shapes differ in where their origin lies. Most are centred on it, but the cone and the
  // prism stand on it with their base, and the chessboard has it in a corner while its thickness
  // is centred. The ellipse and the torus reach beyond their radii by that of their tube: 1 + .1 =
  // 1.1 and .6 + .1 = .7. The prism is .6 * sqrt(3) / 2 = .5196 deep, the height of an equilateral
  // triangle.
  const Row rows[]{
    {boost::make_shared<gl::Block>(frame(), 1, .6, .2, 1, 0, 0), {-.5, -.3, -.1}, {.5, .3, .1}},
    {boost::make_shared<gl::Chessboard>(frame(), 1, .6, .2, 3, 2, 1, 0, 0), {0, 0, -.1}, {1, .6, .1}},
    {boost::make_shared<gl::Cone>(frame(), .3, 1, 1, 0, 0), {-.3, -.3, 0}, {.3, .3, 1}},
    {boost::make_shared<gl::Cylinder>(frame(), .3, 1, 1, 0, 0), {-.3, -.3, -.5}, {.3, .3, .5}},
    {boost::make_shared<gl::Ellipse>(frame(), 1, .6, .1, 1, 0, 0), {-1.1, -.7, -.1}, {1.1, .7, .1}},
    {boost::make_shared<gl::Prism>(frame(), .6, 1, 1, 0, 0), {0, -.3, 0}, {.5196, .3, 1}},
    {boost::make_shared<gl::Pyramid>(frame(), 1, .6, .2, 1, 0, 0), {-.5, -.3, -.1}, {.5, .3, .1}},
    {boost::make_shared<gl::Sphere>(frame(), .4, 1, 0, 0), {-.4, -.4, -.4}, {.4, .4, .4}},
    {boost::make_shared<gl::Torus>(frame(), .6, .1, 1, 0, 0), {-.7, -.7, -.1}, {.7, .7, .1}},
  };
  for (const Row& row : rows)
  {
    SCOPED_TRACE(row.shape->getObjectVisualizationType());
    row.shape->setResolution(20); // so that round shapes reach their full width
    mScene.addObjectVisualization(row.shape);
    expectBox(row.from, row.to, measure());
    // Drawing only the edges must not change the extent.
    row.shape->setDrawAsWireFrame(true);
    expectBox(row.from, row.to, measure());
    mScene.clear();
  }
}

TEST_F(ObjectVisualizationTest, objectsFollowTheirOwnFrames)
{
  const auto moved = frame();
  moved->setTranslation(std::vector<float>{1, 0, -1});
  // A quarter turn about the third axis swaps the extents in x and y but leaves the origin of the
  // frame where it was moved to.
  moved->rotate(2, CV_PI / 2 * lirka::unit::DEFAULT_PLANE_ANGLE_UNIT);
  const auto hidden = boost::make_shared<gl::Sphere>(moved, 1, 1, 0, 0);
  hidden->setVisibility(false);
  mScene.addObjectVisualization(hidden);
  // An upper bound below zero means that the picture is empty. If the sphere were visible, it
  // would reach from 0 to 2 in x.
  EXPECT_LT(measure().to[0], 0) << "Something was drawn.";
  mScene.addObjectVisualization(boost::make_shared<gl::Block>(moved, 1, .6, .2, 1, 0, 0));
  // After the turn the block measures .6 in x and 1 in y around (1, 0, -1), so x runs from 1 - .3
  // to 1 + .3.
  expectBox({.7, -.5, -1.1}, {1.3, .5, -.9}, measure());
}

namespace
{
/// Draws whatever a test wants.
class Drawing : public gl::ObjectVisualization
{
public:
  explicit Drawing(const std::function<void()>& draw) : ObjectVisualization(frame(), "drawing", 1, 0, 0), mDraw(draw) {}

  void draw() override
  {
    prepareDraw();
    mDraw();
  }

  using ObjectVisualization::loadIndexData;
  using ObjectVisualization::loadVertexData;
  using ObjectVisualization::setMaterial;
  using ObjectVisualization::Vertex;

private:
  const std::function<void()> mDraw;
};
}

TEST_F(ObjectVisualizationTest, arrowsReachFromPointToPoint)
{
  struct Row
  {
    cv::Vec3f start, end;
    cv::Vec3d from, to;
  };
  // The arrow is .1 wide to each side of its line at its thickest, which sets the box across its
  // direction. Along it the box must end exactly at the two points.
  const Row rows[]{
    {{0, 0, 0}, {0, 0, 1}, {-.1, -.1, 0}, {.1, .1, 1}},
    {{0, 0, 1}, {0, 0, -1}, {-.1, -.1, -1}, {.1, .1, 1}}, // There is no axis to turn about.
    {{-1, 0, .5}, {1, 0, .5}, {-1, -.1, .4}, {1, .1, .6}},
    {{0, 1, 0}, {0, -1, 0}, {-.1, -1, -.1}, {.1, 1, .1}},
  };
  for (const Row& row : rows)
  {
    mScene.addObjectVisualization(boost::make_shared<Drawing>(
      [&] { gl::drawArrow(cv::Mat(row.start), cv::Mat(row.end), .05f, .1f, .2f, 40, false); }));
    expectBox(row.from, row.to, measure());
    mScene.clear();
  }
  // Equal points give no direction to draw along, so nothing may appear.
  mScene.addObjectVisualization(boost::make_shared<Drawing>([] {
    const cv::Mat point = cv::Mat::zeros(3, 1, CV_32F);
    gl::drawArrow(point, point, .05f, .1f, .2f, 40, false);
  }));
  EXPECT_LT(measure().to[0], 0) << "An arrow without a length was drawn.";
}

TEST_F(ObjectVisualizationTest, objectsDoNotSpoilThoseBehindThem)
{
  GLint mode[2] = {};
  GLboolean hasColor = false;
  // The pointer is declared before the object is made because the function below uses it. It is
  // captured by reference, as a copy taken at that moment would still be null.
  boost::shared_ptr<Drawing> metal;
  metal = boost::make_shared<Drawing>([&] {
    metal->setMaterial(3);
    glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  });
  mScene.addObjectVisualization(metal);
  mScene.addObjectVisualization(boost::make_shared<Drawing>([&] {
    // OpenGL returns two values here, one for the front and one for the back of polygons, so the
    // array needs two elements.
    glGetIntegerv(GL_POLYGON_MODE, mode);
    glGetBooleanv(GL_COLOR_MATERIAL, &hasColor);
  }));
  // The functions run only now, in the order in which their objects were added, so the second one
  // sees what the first has left behind.
  mScene.draw();
  EXPECT_EQ(GL_FILL, mode[0]);
  EXPECT_TRUE(hasColor);
}

TEST_F(ObjectVisualizationTest, readsMeshes)
{
  const QTemporaryDir directory;
  const QString path = directory.filePath("mesh");
  // Each call replaces the former content. The file is closed at the end of the function, so the
  // text is on disk before a reader opens it.
  const auto write = [&](const char* text) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
  };
  Drawing reader([] {});
  // Positions are divided by 1000 while normals are taken as they are. In the second line "x" is
  // not a number and counts as 0, the empty field does too, and 4 is thus the first number of the
  // normal. The third vertex has no line and must be zero.
  write("1000 0 -500 0 0 1\r\n2 x  4\n");
  Drawing::Vertex vertices[3];
  reader.loadVertexData(path, 3, vertices);
  EXPECT_EQ(cv::Vec3f(1, 0, -.5), cv::Vec3f(vertices[0].position));
  EXPECT_EQ(cv::Vec3f(0, 0, 1), cv::Vec3f(vertices[0].normal));
  EXPECT_EQ(cv::Vec3f(.002f, 0, 0), cv::Vec3f(vertices[1].position)) << "Two blanks have an empty field between them.";
  EXPECT_EQ(cv::Vec3f(4, 0, 0), cv::Vec3f(vertices[1].normal));
  EXPECT_EQ(cv::Vec3f(0, 0, 0), cv::Vec3f(vertices[2].position));

  // 65535 is the largest index that an unsigned short can hold, and the last line counts although
  // no line break follows it.
  write("0 1 2\n65535 4 5");
  unsigned short indices[6] = {};
  reader.loadIndexData(path, 2, indices);
  EXPECT_EQ((std::vector<int>{0, 1, 2, 65535, 4, 5}), std::vector<int>(indices, indices + 6));
  // A file that does not exist leaves the indices of the former call in place.
  reader.loadIndexData(path + "missing", 2, indices);
  EXPECT_EQ(65535, indices[3]);
}

TEST(ObjectVisualizationFactoryTest, makesSmallGreyShapes)
{
  const auto block = Singleton<gl::ObjectVisualizationFactory>::getInstance()->allocate("lirka.aux.gl.Block");
  EXPECT_EQ("generic Block", block->getObjectVisualizationType());
  EXPECT_EQ(.5, block->getColorG());
  // The factory hands out the common base, so the height can only be asked for after a cast.
  EXPECT_EQ(.01, boost::dynamic_pointer_cast<gl::Block>(block)->height());
}
