/*
 * Draws solids, arrows and axes with fixed-function OpenGL, relative to the current matrix.
 * Blocks, prisms and pyramids come from tables of unit-sized corners that drawSides() stretches;
 * cones, disks and spheres come from GLU quadrics, and arrows are built from two cones. Ellipses
 * and tori are curved patches for OpenGL's evaluators, which need GL_MAP2_VERTEX_3 and
 * GL_AUTO_NORMAL switched on, as Scene::initGl() does. Solids take the colour that is current, so
 * callers set it first.
 */
#include "auxiliaries/gl/drawingFunctions.h"

#include <GL/glu.h>
#include <array>
#include <cmath>
#include <memory>
#include <opencv2/core.hpp>

namespace lirka::aux::gl
{
namespace
{
// Draws lines instead of faces for as long as it lives. It ends with filling, not with whatever
// mode was set before; without wire frame it leaves the mode alone.
class PolygonMode
{
public:
  explicit PolygonMode(bool isWireFrame) : mIsWireFrame(isWireFrame) { setMode(GL_LINE); }
  ~PolygonMode() { setMode(GL_FILL); }

private:
  void setMode(GLenum mode) const
  {
    if (mIsWireFrame)
      glPolygonMode(GL_FRONT_AND_BACK, mode);
  }

  const bool mIsWireFrame;
};

// Owns a GLU quadric. A temporary one passed as an argument lives until the GLU call has returned,
// and is deleted then.
class Quadric
{
public:
  operator GLUquadric*() const { return mQuadric.get(); }

private:
  struct Delete
  {
    void operator()(GLUquadric* quadric) const { gluDeleteQuadric(quadric); }
  };
  const std::unique_ptr<GLUquadric, Delete> mQuadric{gluNewQuadric()};
};

/// A flat side of a solid.
template<size_t CORNERS> struct Side
{
  cv::Vec3f normal;
  std::array<cv::Vec3f, CORNERS> corners;
};

/// The corners are stretched by the scale, the normals are not.
template<size_t CORNERS, size_t SIDES>
void drawSides(GLenum kind, const Side<CORNERS> (&sides)[SIDES], const cv::Vec3f& scale)
{
  glBegin(kind);
  for (const Side<CORNERS>& side : sides)
  {
    glNormal3fv(side.normal.val);
    for (const cv::Vec3f& corner : side.corners)
      glVertex3fv(corner.mul(scale).val);
  }
  glEnd();
}

/// A quarter of an ellipse around the origin, as the points that control a curve of the third degree.
std::array<cv::Vec2f, 4> quarterOfEllipse(const cv::Vec2f& start, const cv::Vec2f& end)
{
  // About .5523, the usual factor for a cubic curve that comes close to a quarter circle. From (2,
  // 0) to (0, 1) the inner points are (2, .552) and (1.105, 1).
  static const float KAPPA = static_cast<float>((std::sqrt(2.) - 1) * 4 / 3);
  return {start, start + KAPPA * end, end + KAPPA * start, end};
}

/// A quarter of the tube's profile, swept over a quarter of the ring.
void drawPatch(const std::array<cv::Vec2f, 4>& profile, const cv::Vec2f& start, const cv::Vec2f& end,
               const cv::Vec2f& halfAxes, int profileSteps, int ringSteps)
{
  float points[4][4][3]; // along the ring, along the profile
  for (size_t i = 0; i < 4; ++i)
  {
    // Each point of the profile gets its own arc, with half axes that are longer or shorter by its
    // distance from the middle of the tube: axes (2, 1) and an offset of .1 give (2.1, 1.1).
    const cv::Vec2f offsetAxes = halfAxes + cv::Vec2f::all(profile[i][0]);
    const std::array<cv::Vec2f, 4> arc = quarterOfEllipse(start.mul(offsetAxes), end.mul(offsetAxes));
    for (size_t j = 0; j < 4; ++j)
    {
      points[j][i][0] = arc[j][0];
      points[j][i][1] = arc[j][1];
      points[j][i][2] = profile[i][1];
    }
  }
  // The first parameter steps 3 floats, along the profile; the second steps 12, along the ring.
  // The step counts below follow the same order.
  glMap2f(GL_MAP2_VERTEX_3, 0, 1, 3, 4, 0, 1, 12, 4, points[0][0]);
  glMapGrid2f(profileSteps, 0, 1, ringSteps, 0, 1);
  glEvalMesh2(GL_FILL, 0, profileSteps, 0, ringSteps);
}

template<class T> cv::Vec3d pointIn(const cv::Mat& column)
{
  // Throws for another element type or fewer than three rows. A fourth, homogeneous row is allowed
  // and ignored.
  CV_Assert(column.type() == cv::DataType<T>::type && column.rows >= 3);
  cv::Mat point;
  column(cv::Rect(0, 0, 1, 3)).convertTo(point, CV_64F);
  return point;
}

void turnFromZ(const cv::Vec3d& direction)
{
  // The angle between z and the direction, from 0 to pi. The length of the direction does not
  // matter.
  const double angle = std::atan2(std::hypot(direction[0], direction[1]), direction[2]);
  if (angle == 0)
    return;
  // The axis is the cross product of z and the direction: for (1, 0, 0) a turn by 90 degrees
  // around y. Straight down that product vanishes, so x serves as the axis for the half turn.
  const bool isOpposite = direction[0] == 0 && direction[1] == 0;
  glRotated(angle * 180 / CV_PI, isOpposite ? 1 : -direction[1], direction[0], 0);
}

void drawConeBetween(const cv::Vec3d& start, const cv::Vec3d& end, float startRadius, float endRadius, int patches,
                     bool asWireFrame)
{
  const cv::Vec3d direction = end - start;
  const double length = cv::norm(direction);
  // Without a length there is no direction to turn to.
  if (length == 0)
    return;
  glPushMatrix();
  glTranslated(start[0], start[1], start[2]);
  turnFromZ(direction);
  drawCone(0, static_cast<float>(length), startRadius, endRadius, patches, asWireFrame);
  glPopMatrix();
}

void drawArrowBetween(const cv::Vec3d& start, const cv::Vec3d& end, float shaftRadius, float headRadius,
                      float headLength, int patches, bool asWireFrame)
{
  const double length = cv::norm(end - start);
  if (length == 0)
    return;
  // The head's length is taken off at the end: with a length of 1 and a head of .2, the neck lies
  // at .8 of the way.
  const cv::Vec3d neck = start + (1 - headLength / length) * (end - start);
  drawConeBetween(start, neck, shaftRadius, shaftRadius, patches, asWireFrame);
  drawConeBetween(neck, end, headRadius, 0, patches, asWireFrame);
}
}

void setColor(float red, float green, float blue) { glColor4f(red, green, blue, 0); }

void drawBlock(float length, float width, float height, bool asWireFrame)
{
  static const Side<4> SIDES[]{
    {{-1, 0, 0}, {{{-1, -1, -1}, {-1, 1, -1}, {-1, 1, 1}, {-1, -1, 1}}}},
    {{0, 1, 0}, {{{-1, 1, -1}, {1, 1, -1}, {1, 1, 1}, {-1, 1, 1}}}},
    {{0, 0, -1}, {{{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1}}}},
    {{1, 0, 0}, {{{1, -1, -1}, {1, 1, -1}, {1, 1, 1}, {1, -1, 1}}}},
    {{0, -1, 0}, {{{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1}}}},
    {{0, 0, 1}, {{{-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}}}},
  };
  const PolygonMode mode(asWireFrame);
  // The table spans -1 to 1, hence the halves: a length of .4 reaches from -.2 to .2 along x.
  drawSides(GL_QUADS, SIDES, {length / 2, width / 2, height / 2});
}

void drawBlock(float towardsX, float awayFromX, float towardsY, float awayFromY, float towardsZ, float awayFromZ,
               bool asWireFrame)
{
  glPushMatrix();
  // The arguments are distances from the origin to either side: 3 towards and 1 away from x give a
  // block from -1 to 3, with its centre at 1 and a length of 4.
  glTranslatef((towardsX - awayFromX) / 2, (towardsY - awayFromY) / 2, (towardsZ - awayFromZ) / 2);
  drawBlock(towardsX + awayFromX, towardsY + awayFromY, towardsZ + awayFromZ, asWireFrame);
  glPopMatrix();
}

void drawCone(float floor, float ceiling, float floorRadius, float ceilingRadius, int slices, bool asWireFrame)
{
  const PolygonMode mode(asWireFrame);
  // gluCylinder() begins at z = 0, so the matrix moves to the floor and back again afterwards;
  // Cylinder relies on that return. GLU rejects a negative height, so the ceiling must not lie
  // below the floor. The ends stay open.
  glTranslatef(0, 0, floor);
  gluCylinder(Quadric(), floorRadius, ceilingRadius, ceiling - floor, slices, 1);
  glTranslatef(0, 0, -floor);
}

template<class T>
void drawCone(const cv::Mat& start, const cv::Mat& end, T startRadius, T endRadius, int patches, bool asWireFrame)
{
  drawConeBetween(pointIn<T>(start), pointIn<T>(end), startRadius, endRadius, patches, asWireFrame);
}

template<class T>
void drawArrow(const cv::Mat& start, const cv::Mat& end, T shaftRadius, T headRadius, T headLength, int patches,
               bool asWireFrame)
{
  drawArrowBetween(pointIn<T>(start), pointIn<T>(end), shaftRadius, headRadius, headLength, patches, asWireFrame);
}

// The templates are defined in this file, so other files can link only against the element types
// instantiated here.
template void drawCone(const cv::Mat&, const cv::Mat&, float, float, int, bool);
template void drawArrow(const cv::Mat&, const cv::Mat&, float, float, float, int, bool);

void drawAxes(float length)
{
  // The wire frame flag below is false and would leave an earlier line mode in force.
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
  for (int axis = 0; axis < 3; ++axis)
  {
    // Starts as zeros, so with one component set it is both the axis's direction and its colour: x
    // red, y green, z blue. Blue stays current afterwards, which is why Shape::draw() sets its
    // colour only after prepareDraw().
    cv::Vec3f color;
    color[axis] = 1;
    setColor(color[0], color[1], color[2]);
    // A length of .03 gives a head .006 long, with a radius of .0012.
    drawArrowBetween({}, length * color, .015f * length, .04f * length, .2f * length, 10, false);
  }
}

void drawCross(float size, float lineWidth)
{
  glLineWidth(lineWidth);
  glBegin(GL_LINES);
  // Two ends for each axis make three lines, each 2 * size long and crossing at the origin.
  for (int axis = 0; axis < 3; ++axis)
    for (const float end : {-size, size})
    {
      cv::Vec3f point;
      point[axis] = end;
      glVertex3fv(point.val);
    }
  glEnd();
}

void drawDisk(float innerRadius, float outerRadius, int slices, int loops, bool invert, bool asWireFrame)
{
  const PolygonMode mode(asWireFrame);
  const float angle = invert ? 180 : 0;
  // Turns the face towards -z if inverted. The same turn again after drawing completes 360 degrees
  // and so restores the matrix.
  glRotatef(angle, 1, 0, 0);
  gluDisk(Quadric(), innerRadius, outerRadius, slices, loops);
  glRotatef(angle, 1, 0, 0);
}

void drawSphere(float radius, int slices, int stacks, bool asWireFrame)
{
  const PolygonMode mode(asWireFrame);
  gluSphere(Quadric(), radius, slices, stacks);
}

void drawPrism(float width, float height, bool asWireFrame)
{
  // The height of a triangle with sides of 1, about .866. One side lies on the y axis and the
  // third corner on x, so x and y must share one scale for the sides to stay equal.
  static const float DEPTH = static_cast<float>(std::sqrt(3.) / 2);
  static const Side<3> ENDS[]{
    {{0, 0, -1}, {{{0, -.5, 0}, {DEPTH, 0, 0}, {0, .5, 0}}}},
    {{0, 0, 1}, {{{0, -.5, 1}, {DEPTH, 0, 1}, {0, .5, 1}}}},
  };
  static const Side<4> SIDES[]{
    {{.33f, -.66f, 0}, {{{0, -.5, 1}, {DEPTH, 0, 1}, {DEPTH, 0, 0}, {0, -.5, 0}}}},
    {{.33f, .66f, 0}, {{{DEPTH, 0, 0}, {0, .5, 0}, {0, .5, 1}, {DEPTH, 0, 1}}}},
    {{-1, 0, 0}, {{{0, -.5, 0}, {0, .5, 0}, {0, .5, 1}, {0, -.5, 1}}}},
  };
  const PolygonMode mode(asWireFrame);
  drawSides(GL_TRIANGLES, ENDS, {width, width, height});
  drawSides(GL_QUADS, SIDES, {width, width, height});
}

void drawPyramid(float length, float width, float height, bool asWireFrame)
{
  static const Side<3> SIDES[]{
    {{0, 1, 0}, {{{0, 0, 1}, {-1, 1, -1}, {1, 1, -1}}}},
    {{1, 0, 0}, {{{0, 0, 1}, {1, 1, -1}, {1, -1, -1}}}},
    {{0, -1, 0}, {{{0, 0, 1}, {1, -1, -1}, {-1, -1, -1}}}},
    {{-1, 0, 0}, {{{0, 0, 1}, {-1, -1, -1}, {-1, 1, -1}}}},
  };
  static const Side<4> BASE[]{{{0, 0, -1}, {{{-1, 1, -1}, {1, 1, -1}, {1, -1, -1}, {-1, -1, -1}}}}};
  const PolygonMode mode(asWireFrame);
  // The tip at 1 and the base at -1 are halved too: a height of .1 reaches from -.05 to .05.
  const cv::Vec3f scale(length / 2, width / 2, height / 2);
  drawSides(GL_TRIANGLES, SIDES, scale);
  drawSides(GL_QUADS, BASE, scale);
}

void drawEllipse(float halfWidth, float halfLength, float thickness, int profileSteps, int ringSteps, bool asWireFrame)
{
  const PolygonMode mode(asWireFrame);
  const cv::Vec2f halfAxes(halfLength, halfWidth);
  cv::Vec2f start(1, 0);
  for (int quarter = 0; quarter < 4; ++quarter)
  {
    // A quarter turn to the left: (1, 0), (0, 1), (-1, 0), (0, -1).
    const cv::Vec2f end(-start[1], start[0]);
    // The two signs of z and radius give the upper and lower, outer and inner quarters of the
    // tube, so the whole ring takes 16 patches.
    for (const float z : {thickness, -thickness})
      for (const float radius : {thickness, -thickness})
      {
        const std::array<cv::Vec2f, 4> profile = quarterOfEllipse({0, z}, {radius, 0});
        // The order of the points decides to which side the generated normals point.
        const bool isBackwards = z != radius;
        // Swapping the ends reverses the direction along the ring, which makes up for the mirrored
        // profile where the signs differ.
        drawPatch(profile, isBackwards ? end : start, isBackwards ? start : end, halfAxes, profileSteps, ringSteps);
      }
    start = end;
  }
}

void drawTorus(float radius, float thickness, int profileSteps, int ringSteps, bool asWireFrame)
{
  // With equal half axes the ellipse becomes a circle.
  drawEllipse(radius, radius, thickness, profileSteps, ringSteps, asWireFrame);
}
}
