/*
 * Keeps two parameters in step. Each end listens to its parameter's signals; values travel through
 * push(), which may correct the sending end when the other does not take its value, while the
 * constant property and cleared change marks are handed over directly. Connecting either end
 * starts from the source, so the source's value has precedence.
 */
#include "auxiliaries/ParameterLink.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/ChangeAnnouncement.h"
#include "auxiliaries/ParameterLocks.h"

namespace lirka::aux
{
template class FactoryManager<ParameterLinkPtr>;
template class Singleton<FactoryManager<ParameterLinkPtr>>;

ParameterLink::~ParameterLink() { unlink(); }

void ParameterLink::unlink()
{
  for (End* end : {&mSource, &mTarget})
  {
    // Comes before the reset, because it still needs the parameter to lower its link count.
    disconnectEnd(*end);
    end->parameter.reset();
  }
}

void ParameterLink::setLinkedParameters(const ParameterPtr& source, const ParameterPtr& target)
{
  LIRKA_ASSERT(source);
  LIRKA_ASSERT(target);
  // Tested before anything is undone, so a refused pair leaves the present link in force.
  if (!canLink(source, target))
    LIRKA_THROW(ParameterLinkingException, "Cannot link parameters " + source->getName() + " and " + target->getName());
  unsetTarget();
  mTarget.parameter.reset(); // which the new source has nothing to do with
  // push() does nothing until setTarget() has filled the other end.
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
  // The last lambda below refers to the two member ends, not to their present parameters, so it
  // follows later replacements.
  const End& other = &end == &mSource ? mTarget : mSource;
  const auto follow = [=] { ChangeAnnouncement::follow([=] { (this->*valueChanged)(); }); };
  end.connections = {connect(parameter.get(), &Parameter::valueChanged, this, follow),
                     connect(parameter.get(), &Parameter::propertyChanged, this, propertiesChanged),
                     connect(parameter.get(), &Parameter::changedFlagChanged, this, [&] { takeBackMark(end, other); })};
  callSourceChanged();
}

void ParameterLink::disconnectEnd(End& end)
{
  // No connections means no open setLinked(true), so repeated calls do not lower the count twice.
  if (end.connections.empty())
    return;
  end.parameter->setLinked(false);
  for (const QMetaObject::Connection& connection : std::exchange(end.connections, {}))
    disconnect(connection);
}

void ParameterLink::takeBackMark(const End& from, const End& to)
{
  // Only clearing crosses the link. It comes back once at most, as setChangedFlag() is silent when
  // nothing changes.
  if (to.parameter && !from.parameter->isChanged())
    to.parameter->setChangedFlag(false);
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

void ParameterLink::push(const End& from, bool (ParameterLink::*change)(), bool (ParameterLink::*changeBack)())
{
  // What the link itself sets announces itself here too.
  if (!mSource.parameter || !mTarget.parameter || mIsPushing)
    return;
  // Another parameter's lock may belong to somebody who waits for what this thread holds.
  if (heldParameterLocks::areHeld())
  {
    // Runs from the event loop of the link's thread and repeats all the tests there. The queued
    // call keeps a mere reference, so from must be an end that lives as long as the link.
    const auto pushLater = [=, &from] { push(from, change, changeBack); };
    QMetaObject::invokeMethod(this, pushLater, Qt::QueuedConnection);
    return;
  }
  mIsPushing = true;
  // Also runs when a change throws; otherwise the link would ignore every later value.
  const CallOnScopeExit finished([this] { mIsPushing = false; });
  const size_t storesBefore = from.parameter->countStores();
  // Say from holds 12 and the other end settles at 10: the change is not taken, and changeBack is
  // tried to bring from to 10.
  const bool isTaken = (this->*change)();
  if (from.parameter->countStores() != storesBefore)
    (this->*change)(); // The newer value counts, whoever has set it meanwhile.
  else if (!isTaken && !(this->*changeBack)()) // Another link has led that end to a third value.
    (this->*change)();
}

void ParameterLink::configurationLoaded()
{
  Configurable::configurationLoaded();
  callSourceChanged(); // The target's value came from the former settings.
}
}
