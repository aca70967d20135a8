// Parameter links, custom parameters and scripts of a group.
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/CppScript.h"
#include "processing/Group.h"
#include "processing/exceptions.h"

namespace lirka::proc
{
namespace
{
const char* const NOT_SET = "(not set)";

// NOT_SET comes back in three cases: the group is gone, so that lock() gives null, no element was
// given, or findPath finds nothing and returns an empty string. A link end on the group itself is
// stored as null by addParameterLink, so it reads "(not set)" here, too.
std::string elementPath(const GroupWeakPtr& holder, const ElementPtr& element)
{
  const GroupPtr group = holder.lock();
  const std::string path = group && element ? group->findPath(ConstElementPtr(element)) : "";
  return path.empty() ? NOT_SET : path;
}

// A null element means the group itself, so its parameters are looked up in the holder. Without a
// parameter or any owner there is nothing to search.
std::string parameterPath(const GroupWeakPtr& holder, const ElementPtr& element, const aux::ParameterPtr& parameter)
{
  const ElementPtr owner = element ? element : ElementPtr(holder.lock());
  if (!parameter || !owner)
    return NOT_SET;
  try
  {
    return owner->findParameterPath(parameter);
  }
  catch (const aux::NotFoundException&)
  {
    return NOT_SET; // The parameter was removed; the rest of the architecture can still be saved.
  }
}
}

std::string Group::ParameterLinkInfo::getSourceElementPath() const { return elementPath(group, sourceElement); }
std::string Group::ParameterLinkInfo::getTargetElementPath() const { return elementPath(group, targetElement); }
std::string Group::ParameterLinkInfo::getSourceParameterPath() const
{
  return parameterPath(group, sourceElement, link->getSource());
}
std::string Group::ParameterLinkInfo::getTargetParameterPath() const
{
  return parameterPath(group, targetElement, link->getTarget());
}

void Group::addParameterLink(ElementPtr source, ElementPtr target, boost::shared_ptr<aux::ParameterLink> link)
{
  const auto self = boost::dynamic_pointer_cast<Group>(shared_from_this());
  // An end that is this group is stored as null. parameterPath and passOnParameterLinks turn the
  // null back into the group, and new readers of the records must do the same.
  const auto orNone = [&](const ElementPtr& element) { return element == self ? ElementPtr() : element; };
  mParameterLinks.push_back({link, orNone(source), orNone(target), self}); // A group that held itself would never end.
  mParameterLinkAddedSignal(mParameterLinks.back());
}

// Links are compared by pointer, not by what they connect. An unknown link throws before the list
// changes or a signal is sent.
void Group::removeParameterLink(boost::shared_ptr<aux::ParameterLink> link)
{
  const auto record = std::find_if(mParameterLinks.begin(), mParameterLinks.end(),
                                   [&](const ParameterLinkInfo& candidate) { return candidate.link == link; });
  if (record == mParameterLinks.end())
    LIRKA_THROW(aux::NotFoundException, "Could not remove parameter link: link not found in group.");
  mParameterLinks.erase(record);
  mParameterLinkRemovedSignal(link);
}

// Gives each link to a group that holds both of its ends. The search climbs from this group
// through its parents, then prefers the receiver if that lies in the group found and holds both
// ends itself. If source and target are both in the receiver, the receiver gets the link; if only
// one is, the group found by climbing does.
void Group::passOnParameterLinks(const GroupPtr& receiver)
{
  const auto self = boost::dynamic_pointer_cast<Group>(shared_from_this());
  // The loop runs over a copy, because removeParameterLink erases from mParameterLinks and would
  // invalidate the iterator.
  for (const ParameterLinkInfo& info : std::list<ParameterLinkInfo>(mParameterLinks))
  {
    const ElementPtr source = info.sourceElement ? info.sourceElement : self;
    const ElementPtr target = info.targetElement ? info.targetElement : self;
    // A group counts as holding itself, since a link may start or end at a parameter of the group.
    const auto holdsBoth = [&](const GroupPtr& group) {
      return (source == group || group->contains(source)) && (target == group || group->contains(target));
    };
    GroupPtr holder = self;
    while (holder && !holdsBoth(holder))
      holder = holder->getGroup();
    if (holder && holder->contains(receiver) && holdsBoth(receiver))
      holder = receiver;
    // Without a common group, or if this group is still the right one, the link stays and no
    // signal is sent.
    if (!holder || holder == self)
      continue;
    // Removing comes first, so that observers do not see the link in two groups at once. The new
    // holder replaces an end that is itself by null.
    removeParameterLink(info.link);
    holder->addParameterLink(source, target, info.link);
  }
}

// A place behind the end is cut to the end: with three custom parameters, place 7 becomes 3 and
// the new one is appended.
aux::ParameterPtr Group::addCustomParameter(const std::string& kind, const std::string& name, size_t place)
{
  const aux::ParameterPtr parameter =
    aux::Singleton<aux::FactoryManager<aux::ParameterPtr>>::getInstance()->allocate(kind);
  parameter->setName(getUniqueParameterName(name));
  parameter->setOwner(this);
  const auto next = mCustomParameters.begin() + std::min(place, mCustomParameters.size());
  // With a, b, c and place 1, the vector becomes a, x, b, c; then b and c are given their owner
  // again, in this order, to follow x.
  for (auto later = mCustomParameters.insert(next, parameter) + 1; later != mCustomParameters.end(); ++later)
    (*later)->setOwner(this); // so that they stand behind it among all parameters, too
  mCustomParameterAddedSignal(parameter);
  return parameter;
}

void Group::removeCustomParameter(const std::string& name)
{
  const auto entry = std::find_if(mCustomParameters.begin(), mCustomParameters.end(),
                                  [&](const aux::ParameterPtr& parameter) { return parameter->getName() == name; });
  if (entry == mCustomParameters.end())
    LIRKA_THROW(aux::NotFoundException,
                "There is no custom parameter \"" + name + "\" in group \"" + getName() + "\".");
  // This copy keeps the parameter alive after erase, which invalidates the iterator, so that the
  // signal can still hand it out.
  const aux::ParameterPtr parameter = *entry;
  parameter->unsetOwner();
  mCustomParameters.erase(entry);
  mCustomParameterRemovedSignal(parameter);
}

std::vector<aux::ParameterPtr> Group::getCustomParameters() const { return mCustomParameters; }

// Scripts

void Group::addScript(CppScriptPtr script)
{
  {
    // The lock covers the insertion alone. A handler of the signal below may call getScripts,
    // which would block on a lock still held here.
    const QWriteLocker locker(&mScriptsLock);
    mScripts.insert(script);
  }
  script->setGroup(boost::dynamic_pointer_cast<Group>(shared_from_this()));
  mScriptAddedSignal(script->getName());
}

// The part of the class id behind the last dot gives the name, so "tools.FrameCounter" starts from
// "FrameCounter". The name is set before addScript, so the script does not collide with itself and
// the signal carries the final name.
void Group::createScript(const std::string& classId)
{
  const CppScriptPtr script = aux::Singleton<CppScriptFactory>::getInstance()->allocate(classId);
  script->postConstructor();
  std::string space, className;
  aux::splitLast(classId, ".", space, className);
  script->setName(findNewIdentifier(aux::camelCaseToSpaces(className),
                                    [this](const std::string& name) { return checkScriptNameExists(name); }));
  addScript(script);
}

// Works on a copy of the set, so the lock is not held while the scripts are asked for their names.
bool Group::checkScriptNameExists(const std::string& name) const
{
  const std::set<CppScriptPtr> scripts = getScripts();
  return std::any_of(scripts.begin(), scripts.end(),
                     [&](const CppScriptPtr& script) { return script->getName() == name; });
}

// The returned copy is made before the locker is destroyed, so callers can walk it while others
// add or remove scripts.
std::set<CppScriptPtr> Group::getScripts() const
{
  const QReadLocker locker(&mScriptsLock);
  return mScripts;
}

CppScriptPtr Group::getScript(const std::string& name) const
{
  for (const CppScriptPtr& script : getScripts())
    if (script->getName() == name)
      return script;
  LIRKA_THROW(aux::NotFoundException, "No script with the name \"" + name + "\" was found.");
}

// The set is ordered by pointer, which can differ from run to run; sorting by name gives callers a
// repeatable order.
std::vector<CppScriptPtr> Group::getOrderedScripts() const
{
  const std::set<CppScriptPtr> scripts = getScripts();
  std::vector<CppScriptPtr> ordered(scripts.begin(), scripts.end());
  std::stable_sort(ordered.begin(), ordered.end(), [](const CppScriptPtr& first, const CppScriptPtr& second) {
    return first->getName() < second->getName();
  });
  return ordered;
}

void Group::removeScript(const std::string& name) { removeScript(getScript(name)); }

void Group::removeScript(const CppScriptPtr& script)
{
  {
    // Test and removal happen under one lock, so if two threads remove the same script, one
    // succeeds and the other gets the exception.
    const QWriteLocker locker(&mScriptsLock);
    if (mScripts.erase(script) == 0)
      LIRKA_THROW(aux::NotFoundException, "Could not find script \"" + script->getName() + "\" in this group.");
  }
  script->requestStop(); // Users can do it no longer.
  mScriptRemovedSignal(script->getName());
}
}
