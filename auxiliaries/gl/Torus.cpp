/*
 * Draws a ring around z whose radius reaches to the middle of the tube; the resolution divides
 * each quarter of ring and tube.
 */
#include "auxiliaries/gl/Torus.h"

#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
Torus::Torus(const LocalCoordinateFramePtr& frame, double radius, double thickness, double red, double green,
             double blue)
  : Shape(frame, "Torus", red, green, blue),
    HasRadius(radius),
    HasThickness(thickness)
{}

void Torus::drawSolid() const
{
  drawTorus(radius(), thickness(), getResolution(), getResolution(), isDrawnAsWireFrame());
}
}
