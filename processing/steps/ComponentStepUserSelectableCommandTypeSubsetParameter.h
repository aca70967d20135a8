#pragma once

#include "auxiliaries/ParameterTemplate.h"
#include "devices/pointers.h"

namespace lirka::proc::details
{
/// The name of the command types that a component's step offers; empty for all of them. The component says which names
/// there are.
class ComponentStepUserSelectableCommandTypeSubsetParameter : public lirka::aux::StringParameter
{
  Q_OBJECT

public:
  using lirka::aux::StringParameter::StringParameter;

  /// Null when there is none any more.
  dev::ComponentPtr getComponent() const { return mComponent.lock(); }
  void setComponent(const dev::ComponentPtr& component);

Q_SIGNALS:
  void componentChanged();

private:
  dev::ComponentWeakPtr mComponent;
};
}
