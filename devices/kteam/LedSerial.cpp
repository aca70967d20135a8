/*
 * Switches a robot's lamps by sending one text command for each call of setState(), and registers
 * the class with the component factory at program start.
 */
#include "auxiliaries/lockedValue.h"
#include "devices/ComponentDeclaration.h"
#include "devices/kteam/Led.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam
{
class LedSerial : public Led
{
public:
  ~LedSerial() override { prepareComponentDestructAbsolutelyRequired(); }

  void setState(unsigned int index, bool state) override
  {
    // Lamp 2 gets the arguments "2,1" for on and "2,0" for off.
    ask(*this, aux::lockedValue(mCommand), std::to_string(index) + (state ? ",1" : ",0"));
  }

private:
  const boost::intrusive_ptr<aux::StringParameter> mCommand = new aux::StringParameter(this, "command set state", "L");
};

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<LedSerial>>();
}
}
