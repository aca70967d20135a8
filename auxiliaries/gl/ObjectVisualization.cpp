#include "auxiliaries/gl/ObjectVisualization.h"

#include "auxiliaries/LocalCoordinateFrame.h"

namespace lirka::aux::gl
{
ObjectVisualization::ObjectVisualization(const LocalCoordinateFramePtr& frame, const std::string& type, double red,
                                         double green, double blue)
  : mLocalCoordinateFrame(frame),
    mType(type),
    mRed(new DoubleParameter(this, "red RGB color", red, 0, 1)),
    mGreen(new DoubleParameter(this, "green RGB color", green, 0, 1)),
    mBlue(new DoubleParameter(this, "blue RGB color", blue, 0, 1)),
    mResolution(new IntParameter(this, "resolution", 10)),
    mAxisLength(new DoubleParameter(this, "axis length", 0.03)),
    mDrawAsWireFrame(new BoolParameter(this, "draw as wire frame", false)),
    mDrawLocalCoordinateFrame(new BoolParameter(this, "draw local coordinate frame", false)),
    mVisible(new BoolParameter(this, "visible", true))
{
  mDrawLocalCoordinateFrame->markAdvanced(true);
  mResolution->markAdvanced(true);
  mAxisLength->markAdvanced(true);
  mDrawAsWireFrame->markAdvanced(true);
}

void ObjectVisualization::setColor(double red, double green, double blue)
{
  mRed->setValue(red);
  mGreen->setValue(green);
  mBlue->setValue(blue);
}
}

#include "moc_ObjectVisualization.cpp"
