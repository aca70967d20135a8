/*
 * Draws a sphere with twice as many slices around z as stacks along it, 20 and 10 by default.
 */
#include "auxiliaries/gl/Sphere.h"

#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
Sphere::Sphere(const LocalCoordinateFramePtr& frame, double radius, double red, double green, double blue)
  : Shape(frame, "Sphere", red, green, blue),
    HasRadius(radius)
{}

void Sphere::drawSolid() const { drawSphere(radius(), 2 * getResolution(), getResolution(), isDrawnAsWireFrame()); }
}
