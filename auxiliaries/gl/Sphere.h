/*
 * Declares a sphere as a shape of one colour whose only size is its radius.
 */
#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// Centred on its frame.
class Sphere : public Shape, public HasRadius
{
public:
  Sphere(const LocalCoordinateFramePtr& frame, double radius, double red, double green, double blue);

private:
  void drawSolid() const override;
};
}
