/*
 * Reads eight infrared values from the robot as one line of text and offers them as a measurement.
 * The hook from the constructor asks the robot and parses the answer, while getData() only hands
 * out what was measured last. An answer with the wrong number of parts or with text that is no
 * number ends in a SerialCommunicationException.
 */
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/ComponentDeclaration.h"
#include "devices/Sensor.h"
#include "devices/exceptions.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam
{
/// The eight infrared sensors of a K-Team robot, as the robot counts them.
class InfraredSensorSerial : public Sensor
{
public:
  static constexpr Type M_IR_VALUES_ID = 0;

  InfraredSensorSerial()
  {
    installMeasurementType(M_IR_VALUES_ID, "IR values");
    setMeasurementDimensionality(M_IR_VALUES_ID, NUMBER_OF_VALUES);
    registerMeasurementHook(M_IR_VALUES_ID, [this] { return updateIrValues(); });
  }
  ~InfraredSensorSerial() override { prepareComponentDestructAbsolutelyRequired(); }

  cv::Mat updateIrValues()
  {
    const std::string answer = ask(*this, aux::lockedValue(mCommand));
    std::vector<std::string> parts;
    aux::split(answer, ",", parts);
    // The first part is no value, so an answer such as "n,1,2,3,4,5,6,7,8" has nine parts, and the
    // values begin at index 1.
    if (parts.size() != NUMBER_OF_VALUES + 1)
      LIRKA_THROW(SerialCommunicationException, "The robot's answer " + answer + " does not hold eight values.");
    cv::Mat values(NUMBER_OF_VALUES, 1, CV_32F);
    for (unsigned int i = 0; i < NUMBER_OF_VALUES; ++i)
      values.at<float>(i) = convert(parts[i + 1]);
    return values;
  }

  // The buffer holds a column; callers get a row.
  cv::Mat getData() override { return getUserSideMeasurementBuffer(M_IR_VALUES_ID).t(); }

private:
  static float convert(const std::string& text)
  try
  {
    return aux::fromString<float>(text);
  }
  catch (const aux::ConversionFailedException& error)
  {
    // Translated so that callers meet the same exception for each kind of malformed answer.
    LIRKA_THROW(SerialCommunicationException, error.getMessage());
  }

  static constexpr unsigned int NUMBER_OF_VALUES = 8;

  const boost::intrusive_ptr<aux::StringParameter> mCommand =
    new aux::StringParameter(this, "command get infrared", "N");
};

namespace
{
// Runs while static objects are initialised. The icon is set before the sensor is declared.
[[maybe_unused]] const bool declared = [] {
  const auto declaration = boost::make_shared<ComponentDeclarationTemplate<InfraredSensorSerial>>("Sensors");
  declaration->setIconPath(":/lirka/dev/gui/icons/ir_sensor_icon.svg");
  declaration->declare();
  return true;
}();
}
}
