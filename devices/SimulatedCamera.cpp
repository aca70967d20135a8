#include "devices/Camera.h"
#include "devices/ComponentDeclaration.h"

namespace lirka::dev
{
/// Shows black pictures, for robots without camera hardware.
class SimulatedCamera : public Camera
{
public:
  ~SimulatedCamera() override { prepareComponentDestructAbsolutelyRequired(); }
};

namespace
{
const bool isRegistered =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<SimulatedCamera>>();
}
}
