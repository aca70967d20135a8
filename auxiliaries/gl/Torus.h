#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// A ring. The thickness is the radius of its tube.
class Torus : public Shape, public HasRadius, public HasThickness
{
public:
  Torus(const LocalCoordinateFramePtr& frame, double radius, double thickness, double red, double green, double blue);

private:
  void drawSolid() const override;
};
}
