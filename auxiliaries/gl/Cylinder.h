#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// Centred on its frame, around the z axis.
class Cylinder : public Shape, public HasRadius, public HasHeight
{
public:
  Cylinder(const LocalCoordinateFramePtr& frame, double radius, double height, double red, double green, double blue);

private:
  void drawSolid() const override;
};
}
