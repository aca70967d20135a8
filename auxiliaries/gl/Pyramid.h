#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// Centred on its frame, with its tip upwards.
class Pyramid : public Shape, public HasLength, public HasWidth, public HasHeight
{
public:
  Pyramid(const LocalCoordinateFramePtr& frame, double length, double width, double height, double red, double green,
          double blue);

private:
  void drawSolid() const override;
};
}
