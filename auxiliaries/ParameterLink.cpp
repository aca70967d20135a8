#include "auxiliaries/ParameterLink.h"

#include "auxiliaries/CallOnScopeExit.h"

namespace lirka::aux
{
template class FactoryManager<ParameterLinkPtr>;
template class Singleton<FactoryManager<ParameterLinkPtr>>;

ParameterLink::~ParameterLink()
{
  unsetSource();
  unsetTarget();
}

void ParameterLink::setLinkedParameters(const ParameterPtr& source, const ParameterPtr& target)
{
  LIRKA_ASSERT(source);
  LIRKA_ASSERT(target);
  if (!canLink(source, target))
    LIRKA_THROW(ParameterLinkingException, "Cannot link parameters " + source->getName() + " and " + target->getName());
  setSource(source);
  setTarget(target);
}

bool ParameterLink::canLink(const ConstParameterPtr& source, const ConstParameterPtr& target) const
{
  return checkIfLinkable(source, target);
}

void ParameterLink::setSource(const ParameterPtr& source)
{
  connectEnd(mSource, source, &ParameterLink::callSourceChanged, &ParameterLink::sourcePropertiesChanged);
}

void ParameterLink::setTarget(const ParameterPtr& target)
{
  connectEnd(mTarget, target, &ParameterLink::callTargetChanged, &ParameterLink::targetPropertiesChanged);
}

void ParameterLink::connectEnd(End& end, const ParameterPtr& parameter, void (ParameterLink::*valueChanged)(),
                               void (ParameterLink::*propertiesChanged)())
{
  disconnectEnd(end);
  end.parameter = parameter;
  parameter->setLinked(true);
  end.valueConnection = connect(parameter.get(), &Parameter::valueChanged, this, valueChanged);
  end.propertyConnection = connect(parameter.get(), &Parameter::propertyChanged, this, propertiesChanged);
  callSourceChanged();
}

void ParameterLink::disconnectEnd(End& end)
{
  if (!end.parameter)
    return;
  end.parameter->setLinked(false);
  disconnect(end.valueConnection);
  disconnect(end.propertyConnection);
}

void ParameterLink::sourcePropertiesChanged()
{
  applyProperties(mSource.parameter, mTarget.parameter);
  callSourceChanged();
}

void ParameterLink::targetPropertiesChanged()
{
  applyProperties(mTarget.parameter, mSource.parameter);
  callTargetChanged();
}

void ParameterLink::applyProperties(const ConstParameterPtr& from, const ParameterPtr& to)
{
  if (from && to)
    to->setConstant(from->isConstant());
}

void ParameterLink::push(void (ParameterLink::*change)())
{
  // A push and the one back are enough. Values that are announced without having changed, or that differ after each
  // conversion, would be pushed to and fro for ever.
  if (!mSource.parameter || !mTarget.parameter || mRunningPushes == 2)
    return;
  ++mRunningPushes;
  const CallOnScopeExit finished([this] { --mRunningPushes; });
  (this->*change)();
}

void ParameterLink::configurationLoaded()
{
  Configurable::configurationLoaded();
  callSourceChanged(); // The target's value came from the former settings.
}
}
