#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// Stands in its frame, on a triangle with equal sides.
class Prism : public Shape, public HasWidth, public HasHeight
{
public:
  Prism(const LocalCoordinateFramePtr& frame, double width, double height, double red, double green, double blue);

private:
  void drawSolid() const override;
};
}
