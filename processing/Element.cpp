/*
 * Gives elements their place in the tree of groups, their names, log messages and copying. The
 * weak pointer to the group is read and written under one mutex shared by all elements, and the
 * path is found by climbing from group to group. A new name is checked for its format first and
 * then against the group's connectors and elements.
 */
#include "processing/Element.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/LoopedTrigger.h"
#include "processing/elementNames.h"

#include <boost/property_tree/ptree.hpp>
#include <mutex>

namespace lirka::proc
{
namespace
{
std::mutex groupsMutex; // Triggers ask for the groups of elements while these move.
}

Element::Element()
{
  const auto name = getParameterAs<aux::StringParameter>("name");
  name->setDefault("element");
  // Goes through the virtual validateName(), so a derived class can set its own rules.
  name->setValidator([this](const std::string& newName) { validateName(newName); });
}

GroupPtr Element::getGroup()
{
  const std::lock_guard<std::mutex> guard(groupsMutex);
  return mGroup.lock();
}

ConstGroupPtr Element::getGroup() const { return const_cast<Element*>(this)->getGroup(); }

bool Element::isGroupEnding() const
{
  const std::lock_guard<std::mutex> guard(groupsMutex);
  // empty() is true only where no group is set, expired() also where the group has ended. Together
  // they single out the second case.
  return !mGroup.empty() && mGroup.expired();
}

void Element::setGroup(GroupPtr group)
{
  {
    const std::lock_guard<std::mutex> guard(groupsMutex);
    mGroup = group;
  }
  // Outside the lock, because listeners may call getGroup(), which takes the same mutex.
  mGroupChangedSignal();
}

void Element::validateNameStringFormat(const std::string& name) const
{
  const std::string fault = findFaultInName(name, dynamic_cast<const LoopedTrigger*>(this));
  if (!fault.empty())
    LIRKA_THROW(aux::ValidationFailedException, fault);
}

void Element::validateName(const std::string& name) const
{
  validateNameStringFormat(name);
  const ConstGroupPtr group = getGroup();
  if (!group)
    return;
  if (group->hasConnector(name))
    LIRKA_THROW(aux::ValidationFailedException,
                "This element cannot have the same name as inputs or outputs of its group.");
  // Finding the element itself is no conflict, so it may be given the name it already has.
  if (group->nameExists(GroupPath(name)) && group->getElement(GroupPath(name)).get() != this)
    LIRKA_THROW(aux::ValidationFailedException,
                "There is already an element with the name \"" + name + "\" in this element's group.");
}

void Element::logWarning(const std::string& message, const std::string& source) const
{
  aux::Singleton<aux::Log>::getInstance()->warning(message, source, getFullPath());
}

void Element::logError(const std::string& message, const std::string& source) const
{
  aux::Singleton<aux::Log>::getInstance()->error(message, source, getFullPath());
}

std::string Element::getFullPath() const
{
  std::string path = copyOfName();
  // For c in group b in group a below the root, the path grows from "c" to "b.c" to "a.b.c"; the
  // root's name is left out.
  for (ConstGroupPtr group = getGroup(); group && !group->isRoot(); group = group->getGroup())
    path = group->copyOfName() + "." + path;
  return path;
}

void Element::copyFrom(aux::ConstConfigurablePtr other)
{
  // Compares the dynamic types, so even a derived class is refused.
  if (typeid(*this) != typeid(*other))
    LIRKA_THROW(aux::TypeMismatchException, "cannot copy if types do not match");
  aux::ConfigurationNode tree;
  other->writeConfiguration(tree);
  // Replaces the other's name in the tree by the element's own before reading, which would
  // otherwise rename it.
  aux::ParameterTemplateDetails::writeText(tree, "name", getName());
  readConfiguration(tree);
}

void Element::copyTo(aux::ConfigurablePtr other) const
{
  // A null target ends here as well; whether the classes are exactly the same is checked in
  // copyFrom().
  const auto target = boost::dynamic_pointer_cast<Element>(other);
  if (!target)
    LIRKA_THROW(aux::TypeMismatchException, "cannot copy if types do not match");
  target->copyFrom(boost::static_pointer_cast<const aux::Configurable>(shared_from_this()));
}
}
