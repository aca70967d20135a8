/*
 * Turns one rotation velocity into the velocities of a vehicle's wheels. compute() records the
 * length of the time step and then leaves the work to the base class. For that class calculate()
 * asks the vehicle for its wheel rotations, after a conversion if the input is in degrees, and
 * getPlaceholder() supplies zeros of a fitting shape.
 */
#include "auxiliaries/EnumParameter.h"
#include "devices/Vehicle.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/exceptions.h"
#include "processing/steps/ComponentFunction.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::steps
{
namespace
{
const char* const ROTATION_VELOCITY = "rotation velocity";
}

/// Finds how the wheels of a vehicle have to turn for it to turn as the input says.
class VehicleRotation : public ComponentFunction<dev::Vehicle>
{
public:
  class FunctionType : public aux::EnumType<FunctionType>
  {
  public:
    enum Id
    {
      RAD,
      DEGREE
    };
    static std::string prefix() { return "FunctionType::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(RAD, "RAD"));
      table.def(aux::Enum(DEGREE, "DEGREE"));
    }
  };

  // The measurement is registered once, and compute() files each duration under the number kept
  // here.
  VehicleRotation() : ComponentFunction({"wheel velocity"}), mTimeStep(registerTimeMeasurement("time step"))
  {
    declareInput(ROTATION_VELOCITY)->setCheck(typecheck::floats().addAcceptedDimensionality(0));
  }

private:
  void compute(const Arguments& arguments) override
  {
    // A pointer cast gives null for arguments of another kind, so these end in the exception
    // below, which names what was expected.
    const auto* stepTime = dynamic_cast<const StepTime*>(&arguments);
    if (!stepTime)
      LIRKA_THROW(InvalidArgumentsException, "Bad arguments passed to dynamics. Expected StepTime.");
    setTimeMeasurement(mTimeStep, stepTime->getStepTime());
    ComponentFunction::compute(arguments);
  }

  Matrices calculate(const dev::Vehicle& vehicle) override
  {
    const double velocity = *getNumberInput(ROTATION_VELOCITY);
    // 90 degrees become 90 * pi / 180 = 1.571 rad; radians pass unchanged.
    return {
      vehicle.getWheelRotations(mInputUnit->getValue() == FunctionType::DEGREE ? velocity * M_PI / 180 : velocity)};
  }

  cv::Mat getPlaceholder(const dev::Vehicle& vehicle) const override
  {
    // The number of rows depends on the vehicle, so it has to be asked for and cannot be a
    // constant.
    return cv::Mat::zeros(vehicle.getNumberOfWheels(), 1, CV_32F);
  }

  const boost::intrusive_ptr<aux::EnumParameter> mInputUnit =
    new aux::EnumParameter(this, "input unit", FunctionType::typePtr(), FunctionType::RAD);
  const unsigned int mTimeStep;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<VehicleRotation>(
  {"lirka.processing.steps.VehicleRotation",
   "Robotics",
   ":/steps/vehicle_rotation.svg",
   "Control an appropritate vehicle by rotation commands. Needs to connect to a Component (Robot).",
   {"lirka.processing.steps.VehicleRotationStep"}});
}
}
