#include "processing/expectSlot.h"

#include "auxiliaries/stringFunctions.h"
#include "processing/Group.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc
{
void expectSlot(const ElementPtr& element, unsigned int role, const std::string& slot)
{
  if (const auto step = boost::dynamic_pointer_cast<steps::RobotStep>(element))
    step->expectSlot(role, slot);
}

void expectSlot(Group& group, const std::string& path, unsigned int role)
{
  std::string element, slot;
  aux::splitFirst(path, ".", element, slot);
  if (group.nameExists(GroupPath(element)))
    expectSlot(group.getElement(GroupPath(element)), role, slot);
}
}
