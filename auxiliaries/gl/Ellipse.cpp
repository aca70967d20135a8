/*
 * Draws a tube around an ellipse whose length lies along x and whose width lies along y;
 * drawEllipse() takes the width first.
 */
#include "auxiliaries/gl/Ellipse.h"

#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
Ellipse::Ellipse(const LocalCoordinateFramePtr& frame, double length, double width, double thickness, double red,
                 double green, double blue)
  : Shape(frame, "Ellipse", red, green, blue),
    HasLength(length),
    HasWidth(width),
    HasThickness(thickness)
{}

void Ellipse::drawSolid() const
{
  drawEllipse(width(), length(), thickness(), getResolution(), getResolution(), isDrawnAsWireFrame());
}
}
