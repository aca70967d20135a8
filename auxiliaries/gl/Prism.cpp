/*
 * Draws an upright prism from z = 0 to its height; the width is the side of its triangle.
 */
#include "auxiliaries/gl/Prism.h"

#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
Prism::Prism(const LocalCoordinateFramePtr& frame, double width, double height, double red, double green, double blue)
  : Shape(frame, "Prism", red, green, blue),
    HasWidth(width),
    HasHeight(height)
{}

void Prism::drawSolid() const { drawPrism(width(), height(), isDrawnAsWireFrame()); }
}
