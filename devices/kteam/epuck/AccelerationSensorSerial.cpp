#include "auxiliaries/lockedValue.h"
#include "devices/ComponentDeclaration.h"
#include "devices/Sensor.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam::epuck
{
/// The acceleration sensor of an e-puck robot: x, y and z, as the robot counts them.
class AccelerationSensorSerial : public Sensor
{
public:
  AccelerationSensorSerial()
  {
    installMeasurementType(ACCELERATION, "acceleration");
    setMeasurementDimensionality(ACCELERATION, 3);
    registerMeasurementHook(ACCELERATION, [this] { return getData(); });
  }
  ~AccelerationSensorSerial() override { prepareComponentDestructAbsolutelyRequired(); }

  /// Asks the robot. The values form a row.
  cv::Mat getData() override
  {
    const std::string command = aux::lockedValue(mCommand);
    cv::Mat values;
    cv::Mat(readNumbers(ask(*this, command), command.size(), 3)).reshape(1, 1).convertTo(values, CV_32F);
    return values;
  }

private:
  static constexpr Type ACCELERATION = 0;

  const boost::intrusive_ptr<aux::StringParameter> mCommand =
    new aux::StringParameter(this, "command get acceleration", "A");
};

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<AccelerationSensorSerial>>();
}
}
