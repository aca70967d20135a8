// Finding elements, names, connections and plug-ins in a group and in the groups inside it.
#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/CppScript.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupDeclaration.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/Trigger.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc
{
// Answers questions about a tree of groups: which element a dotted path or a name leads to, who
// holds whom, which plug-ins are needed and what is connected. A path is taken apart at its front:
// each group resolves the first name among its own elements and hands the rest to the group found.
// Walks down the tree run over copies of the element maps, so that mElementsLock is not held while
// filters and nested groups are called. The last two methods react when the group itself is
// renamed or moved to another parent.
GroupPtr Group::rootOf(GroupPtr group)
{
  // A null group skips the loop and comes back as null.
  while (group && !group->isRoot())
    group = group->getGroup();
  return group;
}

namespace
{
// The lock is held only while the pointers are copied. Callers may then recurse or call back while
// the map changes, and the shared pointers keep the copied elements alive.
std::vector<ElementPtr> copy(const Group::ElementMap& map, QReadWriteLock& lock)
{
  const QReadLocker locker(&lock);
  std::vector<ElementPtr> elements;
  elements.reserve(map.size());
  for (const auto& entry : map)
    elements.push_back(entry.second);
  return elements;
}
}

std::vector<ElementPtr> Group::copyOfElements() const { return copy(mElements, mElementsLock); }
std::vector<ElementPtr> Group::copyOfGroupsAndTriggers() const { return copy(mGroupsAndTriggers, mElementsLock); }

// By path

ElementPtr Group::findDirectElement(const std::string& name) const
{
  // The lock covers the search and the copying of the pointer found, since the iterator must not
  // be used once another thread may change the map.
  const QReadLocker locker(&mElementsLock);
  const auto found = mElements.find(name);
  return found == mElements.end() ? nullptr : found->second;
}

// Never returns null: a path that leads nowhere throws. For "outer.inner.step" the head is "outer"
// and the rest "inner.step", which "outer" then splits in the same way. If either part is empty,
// the whole text is looked up as one name.
ConstElementPtr Group::getElement(const GroupPath& path) const
{
  std::string text = path.toString();
  std::string head, rest;
  aux::splitFirst(text, ".", head, rest);
  if (!head.empty() && !rest.empty())
  {
    // A missing head already throws in the inner call, so the check below is for an element that
    // exists but is not a group.
    const auto group = boost::dynamic_pointer_cast<const Group>(getElement(GroupPath(head)));
    if (!group)
      LIRKA_THROW(aux::InvalidNameException,
                  "The path \"" + text + "\" does not specify a proper path in the group \"" + getName() + "\".");
    return group->getElement(GroupPath(rest));
  }
  ElementPtr element = findDirectElement(text);
  // Paths with the former name of the default thread still find it, unless an element really bears
  // that name. The text is overwritten too, so the error below reports the present name.
  if (!element && text == FORMER_DEFAULT_THREAD)
    element = findDirectElement(text = DEFAULT_THREAD);
  if (!element)
    LIRKA_THROW(aux::InvalidNameException,
                "No element of the name \"" + text + "\" was found in the group \"" + getName() + "\".");
  return element;
}

ElementPtr Group::getElement(const GroupPath& path)
{
  // Without as_const this would select the non-const overload again and call itself forever.
  return boost::const_pointer_cast<Element>(std::as_const(*this).getElement(path));
}

bool Group::contains(const std::string& name) const { return bool(findDirectElement(name)); }

// Climbs from the element, so that it counts at any depth, but the group does not contain itself.
// The element must not be null.
bool Group::contains(ConstElementPtr element) const
{
  for (ConstGroupPtr group = element->getGroup(); group; group = group->getGroup())
    if (group.get() == this)
      return true;
  return false;
}

// Climbs from this group instead, and counts the group as inside itself.
bool Group::isInside(const Element& element) const
{
  if (this == &element)
    return true;
  const ConstGroupPtr parent = getGroup();
  return parent && parent->isInside(element);
}

// Compares the object and not just its name: another element that bears the same name here gives
// false, and so does one in a nested group.
bool Group::holds(const Element& element) const { return findDirectElement(element.copyOfName()).get() == &element; }

// Built from the back: "step" becomes "inner.step" and then "outer.inner.step", until this group
// is reached, whose own name is left out. An element that is not below this group gives an empty
// path, as does the group itself.
std::string Group::findPath(const Element* element) const
{
  std::string path = element->getName();
  for (ConstGroupPtr group = element->getGroup(); group; group = group->getGroup())
  {
    if (group.get() == this)
      return path;
    path = group->getName() + "." + path;
  }
  return "";
}

// Names

bool Group::nameExists(const GroupPath& name) const
{
  LIRKA_ASSERT(name.getElementCount() > 0);
  const ConstElementPtr element = findDirectElement(name.getFirst());
  if (name.getElementCount() == 1)
    return bool(element);
  const auto group = boost::dynamic_pointer_cast<const Group>(element);
  // Unlike getElement(), this gives false where a name inside the path belongs to something that
  // is not a group.
  return group && group->nameExists(GroupPath(name(1)));
}

// Climbs to the root first, so the answer is the same from whichever group of the tree it is
// asked.
bool Group::nameExistsInAnyGroup(const GroupPath& path) const
{
  const ConstGroupPtr parent = getGroup();
  return parent ? parent->nameExistsInAnyGroup(path) : nameExistsHereOrBelow(path);
}

// The path is tried relative to each group in turn: "inner.step" exists if this group or one below
// it has an "inner" that holds a "step".
bool Group::nameExistsHereOrBelow(const GroupPath& path) const
{
  return nameExists(path) || std::any_of(mSubgroups.begin(), mSubgroups.end(), [&](const Group* group) {
           return group->nameExistsHereOrBelow(path);
         });
}

// Goes up to the root. forget() and updateObjectName() call it once the element maps have changed.
void Group::forgetTakenNumbers()
{
  mTakenNumbers.clear();
  if (const GroupPtr parent = getGroup())
    parent->forgetTakenNumbers();
}

// Lists

std::vector<GroupPath> Group::listElementPaths(const boost::function<bool(ConstElementPtr)>& filter,
                                               const GroupPath& base) const
{
  // A group comes before its contents, and is entered even if the filter rejects it. With an empty
  // base, a "step" in "outer" gives "outer" and then "outer.step".
  std::vector<GroupPath> paths;
  for (const ElementPtr& element : copyOfElements())
  {
    GroupPath path = base;
    path.append(std::vector<std::string>{element->getName()});
    if (filter(element))
      paths.push_back(path);
    if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
      for (const GroupPath& inner : group->listElementPaths(filter, path))
        paths.push_back(inner);
  }
  return paths;
}

std::vector<GroupPath> Group::listAllElementPaths(const GroupPath& base) const
{
  return listElementPaths([](const ConstElementPtr&) { return true; }, base);
}

std::list<ConstElementPtr> Group::findElementsAcrossGroups(const boost::function<bool(ConstElementPtr)>& matches) const
{
  // A group that matches is listed without being searched, so matches inside it do not appear.
  // This differs from listElementPaths().
  std::list<ConstElementPtr> found;
  for (const ElementPtr& element : copyOfElements())
    if (matches(element))
      found.push_back(element);
    else if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
      found.splice(found.end(), group->findElementsAcrossGroups(matches));
  return found;
}

std::list<ConstElementPtr> Group::findElementsAcrossGroupsContainsString(const std::string& text) const
{
  // An empty text matches each name, so it gives the direct elements only and enters no group.
  return findElementsAcrossGroups(
    [&](const ConstElementPtr& element) { return element->getName().find(text) != std::string::npos; });
}

std::list<ConstElementPtr> Group::findElementsAcrossGroupsFullName(const std::string& name) const
{
  return findElementsAcrossGroups([&](const ConstElementPtr& element) { return element->getName() == name; });
}

std::vector<std::string> Group::listInvalidSteps() const
{
  std::vector<std::string> names;
  // Blocked steps count as well as those with a fault or start fault, but a mere caution does not.
  for (const StepPtr& step : findAll<Step>())
    if (isErrorState(step->getState()))
      names.push_back(step->getName());
  return names;
}

void Group::listSubgroups(std::set<ConstGroupPtr>& groups) const
{
  groups.clear();
  collectSubgroups(groups, false);
}

void Group::listSubgroups(std::set<GroupPtr>& groups)
{
  const std::vector<GroupPtr> found = findAll<Group>();
  groups = std::set<GroupPtr>(found.begin(), found.end());
}

// Adds to the set without clearing it, since the recursion gathers all levels in the same one.
void Group::collectSubgroups(std::set<ConstGroupPtr>& groups, bool recursive) const
{
  for (const GroupPtr& group : findAll<Group>())
  {
    groups.insert(group);
    if (recursive)
      group->collectSubgroups(groups, true);
  }
}

std::set<std::string> Group::listRequiredPlugins() const
{
  std::set<std::string> plugins;
  const auto insert = [&](const std::string& source) {
    // Elements whose declaration names no source need no plug-in.
    if (!source.empty())
      plugins.insert(source);
  };
  // A group may be linked to no known template, hence the lookup that does not throw.
  if (const auto itself =
        aux::Singleton<GroupDeclarationManager>::getInstance()->getDeclarationNoThrow(mLinkedTemplateName))
    insert(itself->getSource());
  // A nested group is not looked up as an element: its own call adds the source of its template
  // and those of its contents. The set keeps each plug-in once.
  for (const ElementPtr& element : copyOfElements())
    if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
      plugins.merge(group->listRequiredPlugins());
    else
      insert(aux::Singleton<ElementDeclarationManager>::getInstance()->getDeclarationOf(element)->getSource());
  for (const CppScriptPtr& script : getScripts())
    insert(aux::Singleton<CppScriptDeclarationManager>::getInstance()->getDeclarationOf(script)->getSource());
  return plugins;
}

std::set<std::string> Group::getRequiredPlugins(const std::string& fileName)
{
  std::set<std::string> plugins;
  try
  {
    aux::ConfigurationNode tree;
    aux::readJsonFile(fileName, tree);
    // A file without this list yields an empty set, just as an unreadable one does.
    if (const auto list = tree.get_child_optional("meta.required plugins"))
      for (const auto& entry : *list)
        plugins.insert(entry.second.data());
  }
  catch (const std::exception&)
  {
    plugins.clear(); // Reading the architecture itself tells what is wrong with the file.
  }
  return plugins;
}

// Connections

void Group::getDataConnections(ConstConnectablePtr connectable, const std::string& name,
                               DataConnections& connections) const
{
  connections.clear();
  // The role is not compared: if an input and an output of the element share the name, the
  // connections of both are found.
  const auto touches = [&](const DataSlot& slot) {
    return slot.getParentPtr() == connectable.get() && slot.getName() == name;
  };
  for (const DataConnectionPtr& connection : mDataConnections)
    if (touches(*connection->getSource()) || touches(*connection->getTarget()))
      connections.push_back(connection);
}

void Group::getDataConnectionsFrom(ConstConnectablePtr connectable, const std::string& name,
                                   DataConnections& connections) const
{
  // Asks the slot instead of searching mDataConnections, and replaces what the list held before.
  connections = connectable->getOutputSlot(name)->copyOfDataConnections();
}

void Group::getDataConnectionsTo(ConstConnectablePtr connectable, const std::string& name,
                                 DataConnections& connections) const
{
  connections = connectable->getInputSlot(name)->copyOfDataConnections();
}

bool Group::isConnected(const std::string& source, const std::string& target) const
{
  std::string sender, output, receiver, input;
  parseDataNameNoRole(source, sender, output);
  parseDataNameNoRole(target, receiver, input);
  // With no data connection in this group, the answer is known before either element is looked up.
  if (mDataConnections.empty())
    return false;
  const auto from = getElementAs<Connectable>(sender);
  const auto to = getElementAs<Connectable>(receiver);
  if (!from || !to)
    return false;
  const ConstOwnedDataPtr outputSlot = from->getOutputSlot(output);
  const ConstExternalDataPtr inputSlot = to->getInputSlot(input);
  const DataConnections connections = outputSlot->copyOfDataConnections();
  return std::any_of(connections.begin(), connections.end(),
                     [&](const DataConnectionPtr& connection) { return connection->equals(outputSlot, inputSlot); });
}

// For the target "step.in" the element is "step" and the input "in". Without a dot both are the
// whole text, since npos + 1 is 0. Only direct elements are searched, and null is returned where
// nothing fits.
DataConnectionPtr Group::findDataConnection(const std::string& source, const std::string& target) const
{
  const size_t dot = target.find('.');
  const auto element = boost::dynamic_pointer_cast<const Connectable>(findDirectElement(target.substr(0, dot)));
  const std::string input = target.substr(dot + 1);
  // The source is compared as text, "parent.output". A connection whose source no longer exists is
  // passed over.
  if (element && element->hasSlot(DataRole::INPUT, input))
    for (const DataConnectionPtr& connection : element->getSlot(DataRole::INPUT, input)->getDataConnections())
      if (const OwnedDataPtr output = connection->lockSource();
          output && output->getParent() + "." + output->getName() == source)
        return connection;
  return nullptr;
}

bool Group::isConnected(ConstTriggerPtr trigger, ConstTriggerablePtr triggerable) const
{
  return trigger->isListener(triggerable);
}

// Reactions

void Group::onNameChanged()
{
  // The parent lists this group under its old name until then. It puts that name back and throws
  // if the new one is taken.
  if (const GroupPtr parent = getGroup())
    parent->updateObjectName(boost::dynamic_pointer_cast<Element>(shared_from_this()));
}

void Group::onParentGroupChanged()
{
  // contains() is asked first because getElement() throws for a missing name. As the group is no
  // longer a root, release() hands the thread's listeners to no other one.
  if (!isRoot() && contains(DEFAULT_THREAD)) // Only a root group keeps one.
    remove(getElement(DEFAULT_THREAD), false);
}
}
