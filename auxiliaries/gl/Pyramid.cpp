/*
 * Draws a closed pyramid with its base half the height below the frame's origin and its tip as far
 * above it.
 */
#include "auxiliaries/gl/Pyramid.h"

#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
Pyramid::Pyramid(const LocalCoordinateFramePtr& frame, double length, double width, double height, double red,
                 double green, double blue)
  : Shape(frame, "Pyramid", red, green, blue),
    HasLength(length),
    HasWidth(width),
    HasHeight(height)
{}

void Pyramid::drawSolid() const { drawPyramid(length(), width(), height(), isDrawnAsWireFrame()); }
}
