#include "processing/steps/ComponentStepUserSelectableCommandTypeSubsetParameter.h"

namespace lirka::proc::details
{
void ComponentStepUserSelectableCommandTypeSubsetParameter::setComponent(const dev::ComponentPtr& component)
{
  mComponent = component;
  Q_EMIT componentChanged();
}
}

#include "moc_ComponentStepUserSelectableCommandTypeSubsetParameter.cpp"
