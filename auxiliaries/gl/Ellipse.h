#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// A tube around an ellipse. Length and width are its half axes, the thickness is the radius of the tube.
class Ellipse : public Shape, public HasLength, public HasWidth, public HasThickness
{
public:
  Ellipse(const LocalCoordinateFramePtr& frame, double length, double width, double thickness, double red, double green,
          double blue);

private:
  void drawSolid() const override;
};
}
