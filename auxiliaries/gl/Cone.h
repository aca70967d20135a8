#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// Stands in its frame, with its tip upwards. It has no floor.
class Cone : public Shape, public HasRadius, public HasHeight
{
public:
  /// Small and grey.
  Cone();
  Cone(const LocalCoordinateFramePtr& frame, double radius, double height, double red, double green, double blue);

private:
  void drawSolid() const override;
};
}
