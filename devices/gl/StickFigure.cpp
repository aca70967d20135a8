#include "auxiliaries/LocalCoordinateFrame.h"
#include "devices/KinematicChain.h"
#include "devices/Robot.h"
#include "devices/gl/KinematicChain.h"

namespace lirka::dev::gl
{
/// Shows the chains of a robot that has no model of its own.
class StickFigure : public RobotVisualisation
{
public:
  StickFigure() : RobotVisualisation(boost::make_shared<aux::LocalCoordinateFrame>(), "stick figure", 1, .4, 0) {}

  void initializeGl() override {}

  void draw() override
  {
    const RobotPtr robot = mRobot.lock();
    if (!robot || !isVisible())
      return;
    // Users exchange components at any time.
    for (const ComponentPtr& component : robot->getPresentComponents())
      if (const auto chain = boost::dynamic_pointer_cast<dev::KinematicChain>(component))
        drawChain(chain);
  }

private:
  void drawChain(const KinematicChainPtr& chain) const
  {
    if (!chain->isCommunicating())
      chain->updatedUserSideMeasurementSlot(); // Otherwise its own loop says where it is.
    KinematicChain figure(chain);
    figure.setColor(getColorR(), getColorG(), getColorB());
    figure.setResolution(2 * getResolution());
    figure.setAxisLength(getAxisLength());
    figure.setDrawAsWireFrame(isDrawnAsWireFrame());
    figure.setDrawLocalCoordinateFrame(isDrawingLocalCoordinateFrame());
    figure.draw();
  }
};

namespace
{
[[maybe_unused]] const bool registered =
  aux::Singleton<RobotVisualisationFactory>::getInstance()->registerType<boost::shared_ptr<StickFigure>>();
}
}
