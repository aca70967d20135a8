/*
 * Drives a Khepera gripper over the serial line and reads its position and its two sensors. Each
 * method sends one configurable command through protocol.h, which also checks the answer and
 * extracts the number.
 */
#include "auxiliaries/lockedValue.h"
#include "devices/ComponentDeclaration.h"
#include "devices/kteam/khepera/Gripper.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam::khepera
{
class GripperSerial : public Gripper
{
public:
  ~GripperSerial() override { prepareComponentDestructAbsolutelyRequired(); }

  // The robot counts the other way round than the component's command: opening sends "T,1,D,0",
  // closing "T,1,D,1".
  void setGripperPosition(bool open) override { ask(*this, aux::lockedValue(mSetPosition), open ? "0" : "1"); }
  unsigned int getGripperPosition() override
  {
    return askForNumber(*this, aux::lockedValue(mGetPosition), aux::lockedValue(mAnswer));
  }
  // No expected text is given, so the answer has to begin with "t,1,f": "t,1,f,87" yields 87.
  unsigned int getGripperResistivity() override { return askForNumber(*this, aux::lockedValue(mGetResistivity)); }
  unsigned int getGripperOpticalSensor() override { return askForNumber(*this, aux::lockedValue(mGetOpticalSensor)); }

private:
  using Text = const boost::intrusive_ptr<aux::StringParameter>;

  Text mSetPosition = new aux::StringParameter(this, "command set gripper position", "T,1,D");
  Text mGetPosition = new aux::StringParameter(this, "command get gripper position", "T,1,H,0");
  // Shorter than the command, whose last field is not expected in the answer.
  Text mAnswer = new aux::StringParameter(this, "answer get gripper position", "t,1,h");
  Text mGetResistivity = new aux::StringParameter(this, "command get gripper resistivity", "T,1,F");
  Text mGetOpticalSensor = new aux::StringParameter(this, "command get gripper optical sensor", "T,1,G");
};

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<GripperSerial>>();
}
}
