/*
 * Draws a solid in one colour; its axes may show even while it is invisible.
 */
#include "auxiliaries/gl/Shape.h"

#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
void Shape::draw()
{
  prepareDraw();
  if (!isVisible())
    return;
  gl::setColor(getColorR(), getColorG(), getColorB());
  drawSolid();
}
}
