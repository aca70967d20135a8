/*
 * Moves a Khepera arm and reads its position over the robot's serial line. The command texts are
 * parameters of the component, and the functions of protocol.h send them and check the answers.
 * When the program loads, the class registers itself with the component factory.
 */
#include "auxiliaries/lockedValue.h"
#include "devices/ComponentDeclaration.h"
#include "devices/kteam/khepera/Arm.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam::khepera
{
class ArmSerial : public Arm
{
public:
  ~ArmSerial() override { prepareComponentDestructAbsolutelyRequired(); }

  void setArmPosition(unsigned int position) override
  {
    // A clamped position of 300 goes out as "T,1,E,300".
    ask(*this, aux::lockedValue(mSetPosition), std::to_string(clamp(position)));
  }
  unsigned int getArmPosition() override
  {
    return askForNumber(*this, aux::lockedValue(mGetPosition), aux::lockedValue(mAnswer));
  }

private:
  using Text = const boost::intrusive_ptr<aux::StringParameter>;

  Text mSetPosition = new aux::StringParameter(this, "command set arm position", "T,1,E");
  Text mGetPosition = new aux::StringParameter(this, "command get arm position", "T,1,H,1");
  // Without this text, the command in lower case, "t,1,h,1", would be expected.
  Text mAnswer = new aux::StringParameter(this, "answer get arm position", "t,1,h");
};

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<ArmSerial>>();
}
}
