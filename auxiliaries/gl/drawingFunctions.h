#pragma once

namespace cv
{
class Mat;
}

/// Draws solids into the current OpenGL context, in the current model-view frame and colour. Lengths are metres. Those
/// that are drawn as wire frames leave the polygon mode at "fill".
namespace lirka::aux::gl
{
void setColor(float red, float green, float blue);

/// Centred on the origin: the length lies along x, the width along y.
void drawBlock(float length, float width, float height, bool asWireFrame);
/// Reaches from the origin by these distances.
void drawBlock(float towardsX, float awayFromX, float towardsY, float awayFromY, float towardsZ, float awayFromZ,
               bool asWireFrame);

/// The side of a truncated cone along z, without its ends.
void drawCone(float floor, float ceiling, float floorRadius, float ceilingRadius, int slices, bool asWireFrame);
/// The same between two points, which are columns of T. Draws nothing when they coincide.
template<class T>
void drawCone(const cv::Mat& start, const cv::Mat& end, T startRadius, T endRadius, int patches, bool asWireFrame);
/// Draws nothing when the two points coincide.
template<class T>
void drawArrow(const cv::Mat& start, const cv::Mat& end, T shaftRadius, T headRadius, T headLength, int patches,
               bool asWireFrame);
/// Arrows along x (red), y (green) and z (blue), which stays the current colour.
void drawAxes(float length);
/// Leaves its line width behind.
void drawCross(float size, float lineWidth);

/// Lies in the plane z = 0 and faces +z, or -z when inverted.
void drawDisk(float innerRadius, float outerRadius, int slices, int loops, bool invert, bool asWireFrame);
void drawSphere(float radius, int slices, int stacks, bool asWireFrame);
/// Stands on z = 0; its base has three equal sides.
void drawPrism(float width, float height, bool asWireFrame);
/// Centred on the origin, with its top towards +z.
void drawPyramid(float length, float width, float height, bool asWireFrame);

/// A closed tube around an ellipse in the plane z = 0. Needs what Scene::initGl() switches on.
void drawEllipse(float halfWidth, float halfLength, float thickness, int profileSteps, int ringSteps, bool asWireFrame);
void drawTorus(float radius, float thickness, int profileSteps, int ringSteps, bool asWireFrame);

extern template void drawCone(const cv::Mat&, const cv::Mat&, float, float, int, bool);
extern template void drawArrow(const cv::Mat&, const cv::Mat&, float, float, float, int, bool);
}
