/*
 * Extends what happens to a parameter to the objects it holds: they get its owner as their parent,
 * add their locks to its own and follow its changed flag. Each of these walks over
 * getHeldObjects().
 */
#include "auxiliaries/ObjectHoldingParameter.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterLockSet.h"

#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::aux
{
void ObjectHoldingParameter::setOwnerAsParent(const ConfigurablePtr& object)
{
  // shared_from_this() needs an owner that a shared pointer already holds, which is not so while
  // its constructor runs.
  if (object && getOwner() && getOwner()->hasShared())
    object->setParent(getOwner()->shared_from_this());
}

void ObjectHoldingParameter::setOwnerAsParent()
{
  for (const ConfigurablePtr& object : getHeldObjects())
    setOwnerAsParent(object);
}

void ObjectHoldingParameter::postConstructor()
{
  setOwnerAsParent();
  Parameter::postConstructor();
}

void ObjectHoldingParameter::listTypes(std::vector<std::string>& typeIds) const
{
  const std::vector<std::string> registered = listRegisteredTypes();
  typeIds.insert(typeIds.end(), registered.begin(), registered.end());
}

void ObjectHoldingParameter::appendLocks(ParameterLockSet& locks) const
{
  Parameter::appendLocks(locks);
  for (const ConfigurablePtr& object : getHeldObjects())
    collectParameterLocks(*object, locks);
}

void ObjectHoldingParameter::removeLocks(ParameterLockSet& locks) const
{
  // Collected by appendLocks() itself, so that adding and removing cover the same kinds of locks.
  const auto own = boost::make_shared<ParameterLockSet>();
  appendLocks(*own);
  locks.removeAllOf(*own);
}

void ObjectHoldingParameter::setChangedFlag(bool changed)
{
  // Resetting the parameter thus resets everything below it as well.
  for (const ConfigurablePtr& object : getHeldObjects())
    object->resetChangedStates(changed);
  Parameter::setChangedFlag(changed);
}
}
