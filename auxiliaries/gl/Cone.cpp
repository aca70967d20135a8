/*
 * Draws an open cone with its floor circle at z = 0 and radius 0 at its height, in twice as many
 * slices as the resolution.
 */
#include "auxiliaries/gl/Cone.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/ObjectVisualizationFactory.h"
#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
Cone::Cone()
  : Shape(boost::make_shared<LocalCoordinateFrame>(), "generic Cone", .5, .5, .5),
    HasRadius(.01),
    HasHeight(.01)
{}

Cone::Cone(const LocalCoordinateFramePtr& frame, double radius, double height, double red, double green, double blue)
  : Shape(frame, "Cone", red, green, blue),
    HasRadius(radius),
    HasHeight(height)
{}

void Cone::drawSolid() const { drawCone(0, height(), radius(), 0, 2 * getResolution(), isDrawnAsWireFrame()); }

namespace
{
// Runs during static initialisation, so the factory can create cones by name without a call from
// elsewhere.
[[maybe_unused]] const bool registered =
  Singleton<ObjectVisualizationFactory>::getInstance()->registerType<boost::shared_ptr<Cone>>();
}
}
