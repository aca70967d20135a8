/*
 * Draws a closed cylinder centred on its frame from a wall and two disks, all with the same number
 * of slices so that their rims meet.
 */
#include "auxiliaries/gl/Cylinder.h"

#include "auxiliaries/gl/drawingFunctions.h"

#include <GL/gl.h>

namespace lirka::aux::gl
{
Cylinder::Cylinder(const LocalCoordinateFramePtr& frame, double radius, double height, double red, double green,
                   double blue)
  : Shape(frame, "Cylinder", red, green, blue),
    HasRadius(radius),
    HasHeight(height)
{}

void Cylinder::drawSolid() const
{
  const int slices = 2 * getResolution();
  drawCone(-height() / 2, height() / 2, radius(), radius(), slices, isDrawnAsWireFrame());
  // drawCone() has returned to the centre; from here the matrix moves to the bottom, then to the
  // top, and stays there.
  glTranslated(0, 0, -height() / 2);
  drawDisk(0, radius(), slices, getResolution(), true, isDrawnAsWireFrame());
  glTranslated(0, 0, height());
  drawDisk(0, radius(), slices, getResolution(), false, isDrawnAsWireFrame());
}
}
