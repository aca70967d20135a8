/*
 * Keeps named parameters and children as a tree that can be saved, loaded, copied, searched by
 * dotted paths and locked as a whole. mLock guards the collections of one object; reading, writing
 * and searching run over snapshots from copyOfParameters() and copyOfChildren(), so that signals
 * and the code of other objects run without it. Adding or removing a member drops the cached lock
 * set before the signal goes out. Reading goes on past failures, gathers them in FirstFailure and
 * throws the first at the end. postConstructor() completes the object once a shared pointer owns
 * it.
 */
#include "auxiliaries/Configurable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/LastingValue.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/ParameterLocks.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/UnreadKeys.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"

#include <boost/property_tree/json_parser.hpp>
#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
namespace
{
const char* const READ_SOURCE = "lirka::aux::Configurable::readConfiguration(const lirka::aux::ConfigurationNode&)";

std::string keysOf(const ConfigurationNode& node)
{
  std::string keys;
  for (const auto& entry : node)
    keys += " " + entry.first;
  return keys;
}
}

Configurable::Configurable() = default;

Configurable::~Configurable()
{
  for (const ParameterPtr& parameter : mParameterList)
    parameter->mOwner = nullptr; // Links and editors may hold the parameter longer.
  // The entry is gone before the signal, so that listeners no longer find the child.
  while (!mChildren.empty())
  {
    mChildren.erase(mChildren.begin());
    mTreeChangedSignal();
  }
}

// shared_from_this() throws in a constructor, when no shared pointer owns the object yet, so this
// has to be called afterwards. A child completes itself and what is below before it learns of its
// parent.
void Configurable::postConstructor()
{
  mHasShared = true;
  for (const auto& [name, child] : copyOfChildren())
  {
    child->postConstructor();
    child->setParent(shared_from_this());
  }
  for (const ParameterPtr& parameter : copyOfParameters())
    parameter->postConstructor();
}

namespace
{
std::string refusalOf(const std::string& takenName)
{
  return "\"" + takenName + "\" is an invalid name because there is already a parameter of that name. ";
}
}

// The caller must hold mLock, since this reads the map without locking. Paths use the '.' to part
// names, so getParameter() could not find a parameter with one.
void Configurable::checkParameterName(const std::string& name) const
{
  if (name.find('.') != std::string::npos)
    LIRKA_THROW(InvalidNameException, "\"" + name + "\" is an invalid name because it contains a '.'.");
  if (mParameterAssociations.count(name))
    LIRKA_THROW(DuplicateNameException, refusalOf(name) + "The parameter was dropped.");
}

void Configurable::registerParameter(Parameter* parameter)
{
  const std::string name = parameter->getName();
  {
    const QWriteLocker locker(&mLock);
    // Before any intrusive pointer exists: the parameter may be under construction, and the last pointer deletes it.
    checkParameterName(name);
    // The map points into the list, whose iterators outlive other insertions and removals. So the
    // list keeps the order of registration, while names are found and changed in the map.
    mParameterAssociations[name] = mParameterList.insert(mParameterList.end(), ParameterPtr(parameter));
    parameter->mOwner = this;
  }
  // After the lock is released: a listener that asks for a parameter would otherwise wait for
  // mLock for ever.
  updateLockSet();
  mParameterAddedSignal(parameter);
}

void Configurable::unregisterParameter(Parameter* parameter)
{
  // Keeps the parameter alive if the list held the last pointer, as the signal still passes it on.
  const ParameterPtr kept(parameter);
  {
    const QWriteLocker locker(&mLock);
    mParameterAssociations.erase(parameter->getName());
    mParameterList.remove(kept);
  }
  updateLockSet();
  mParameterRemovedSignal(kept);
}

void Configurable::parameterNameChanged(const std::string& oldName, const std::string& newName)
{
  const QWriteLocker locker(&mLock);
  // Comes before checkParameterName(), whose words for a taken name speak of a dropped parameter.
  // Both throw before the map changes, so a refused parameter is still found by its old name.
  if (newName != oldName && mParameterAssociations.count(newName))
    LIRKA_THROW(DuplicateNameException, refusalOf(newName) + "The parameter keeps its name.");
  if (newName != oldName)
    checkParameterName(newName);
  const auto assoc_iter = mParameterAssociations.find(oldName);
  LIRKA_ASSERT(assoc_iter != this->mParameterAssociations.end());
  // Copied first, since erasing the entry invalidates its iterator. The parameter keeps its place
  // in the list.
  const auto position = assoc_iter->second;
  mParameterAssociations.erase(assoc_iter);
  mParameterAssociations[newName] = position;
}

void Configurable::addDeprecatedName(ParameterPtr parameter, const std::string& name)
{
  const std::string refusal = "Cannot use deprecated name \"" + name + "\"; there is already a parameter with this ";
  // An old name must lead to one parameter, or findEntryUnderOldName() could hand the same entry
  // to two of them.
  if (findParameter(name))
    LIRKA_THROW(DuplicateNameException, refusal + "name.");
  for (const auto& entry : mDeprecatedNames)
    if (std::find(entry.second.begin(), entry.second.end(), name) != entry.second.end())
      LIRKA_THROW(DuplicateNameException, refusal + "deprecated name.");
  mDeprecatedNames[parameter->getName()].push_back(name);
}

// Returns a counted pointer, so the parameter lives on even if another thread removes it once the
// lock is released. Null means that there is none.
ParameterPtr Configurable::findParameter(const std::string& name) const
{
  const QReadLocker locker(&mLock);
  const auto found = mParameterAssociations.find(name);
  return found == mParameterAssociations.end() ? nullptr : *found->second;
}

ConfigurablePtr Configurable::findChild(const std::string& name) const
{
  const QReadLocker locker(&mLock);
  const auto found = mChildren.find(name);
  return found == mChildren.end() ? nullptr : found->second;
}

// A snapshot that owns its parameters: callers may loop over it without mLock while the list
// changes.
std::vector<ParameterPtr> Configurable::copyOfParameters() const
{
  const QReadLocker locker(&mLock);
  return {mParameterList.begin(), mParameterList.end()};
}

void Configurable::resetChangedStates(bool newValue) const
{
  for (const ParameterPtr& parameter : copyOfParameters())
    parameter->setChangedFlag(newValue);
  for (const auto& entry : copyOfChildren())
    entry.second->resetChangedStates(newValue);
}

std::vector<std::pair<std::string, ConfigurablePtr>> Configurable::copyOfChildren() const
{
  const QReadLocker locker(&mLock);
  std::vector<std::pair<std::string, ConfigurablePtr>> children;
  // addConfigurableChild() accepts null children; leaving them out here lets the loops use the
  // pointers unchecked.
  for (const auto& entry : mChildren)
    if (entry.second)
      children.push_back(entry);
  return children;
}

void Configurable::addConfigurableChild(const std::string& name, ConfigurablePtr child)
{
  {
    const QWriteLocker locker(&mLock);
    if (!mChildren.emplace(name, child).second)
      LIRKA_THROW(DuplicateNameException, "There is already a configurable child with the name \"" + name + "\".");
  }
  updateLockSet();
  mTreeChangedSignal();
}

void Configurable::removeConfigurableChild(const std::string& name)
{
  // Holds the child until mLock is released, since its destructor sends signals and their
  // listeners may come back to this object. The reset below comes before the signal, so that
  // listeners do not meet a child that only this pointer kept.
  ConfigurablePtr removed;
  {
    const QWriteLocker locker(&mLock);
    const auto found = mChildren.find(name);
    if (found == mChildren.end())
      LIRKA_THROW(UnknownNameException, "There is no configurable child with the name \"" + name + "\".");
    removed = found->second;
    mChildren.erase(found);
  }
  updateLockSet();
  removed.reset();
  mTreeChangedSignal();
}

size_t Configurable::countAdvanced() const
{
  size_t count = 0;
  for (const ParameterPtr& parameter : copyOfParameters())
    count += parameter->isAdvanced();
  // An advanced child counts itself and what is below: with two advanced parameters it adds 3.
  for (const auto& entry : copyOfChildren())
    count += entry.second->isAdvanced() + entry.second->countAdvanced();
  return count;
}

void Configurable::updateLockSet()
{
  // Sets of objects further up hold these locks as well. appendLocks() has given them
  // mLockSetOwner, by which they are marked as outdated.
  mLockSetOwner.invalidateSets();
  boost::atomic_store(&mLockSet, ParameterLockSetPtr()); // It keeps parameters alive.
}

void Configurable::appendLocks(ParameterLockSet& locks) const
{
  locks.addOwner(mLockSetOwner);
  for (const ParameterPtr& parameter : copyOfParameters())
    parameter->appendLocks(locks);
  for (const auto& entry : copyOfChildren())
    collectParameterLocks(*entry.second, locks);
}

void collectParameterLocks(const Configurable& configurable, ParameterLockSet& locks)
{
  // An object locked apart keeps all that is below it out of the sets further up. Its own
  // getLockSet() calls appendLocks() directly and so still collects its parameters.
  if (!configurable.mIsLockedApart)
    configurable.appendLocks(locks);
}

void Configurable::lockApart()
{
  // Set before the sets are marked, or one rebuilt in between would take these locks in again.
  mIsLockedApart = true;
  mLockSetOwner.invalidateSets();
}

ParameterLockSetPtr Configurable::getLockSet() const
{
  // Read and stored atomically, as threads come here without mLock. Two of them may build a set at
  // the same time; each returns its own, and the one stored last stays.
  const ParameterLockSetPtr present = boost::atomic_load(&mLockSet);
  if (present && !present->isOutdated())
    return present;
  const auto built = boost::make_shared<ParameterLockSet>();
  appendLocks(*built);
  boost::atomic_store(&mLockSet, ParameterLockSetPtr(built));
  return built;
}

void Configurable::lockParameters(LOCK_TYPE type) const
{
  if (type == LOCK_TYPE_READ || type == LOCK_TYPE_WRITE)
    heldParameterLocks::lock(this, getLockSet(), type);
}

void Configurable::unlockParameters(LOCK_TYPE type) const
{
  if (type != LOCK_TYPE_DONT_LOCK)
    heldParameterLocks::unlock(this);
}

const ConfigurationNode* Configurable::findEntryUnderOldName(const std::string& name,
                                                             const ConfigurationNode& node) const
{
  const auto oldNames = mDeprecatedNames.find(name);
  if (oldNames == mDeprecatedNames.end())
    return nullptr;
  // The first old name that is present wins. The result points into node and lives no longer than
  // it.
  for (const std::string& oldName : oldNames->second)
  {
    const auto entry = node.find(oldName);
    if (entry == node.not_found())
      continue;
    Singleton<Log>::getInstance()->warning("Using deprecated name \"" + oldName + "\" for parameter \"" + name + "\".",
                                           READ_SOURCE);
    return &entry->second;
  }
  return nullptr;
}

namespace
{
/// Windows read names without their lock, also while a trial reads all steps anew: those that stay are left alone.
bool holdsText(const Parameter& parameter, const ConfigurationNode& entry)
{
  const auto* text = dynamic_cast<const StringParameter*>(&parameter);
  return text && lockedValue(text) == entry.data();
}

/// As where a newer plug-in holds a file or a list: an empty text would take its place when the file is saved.
void warnOfLostObject(const Parameter& parameter, const ConfigurationNode& entry)
{
  // A list or an object has entries but no text of its own. An empty one looks like an empty text
  // and is not reported.
  if (entry.empty() || !entry.data().empty() || !dynamic_cast<const StringParameter*>(&parameter))
    return;
  LossWhileReading::report();
  ParameterTemplateDetails::warnWhileReading(parameter, "A list or an object stands where a text is expected.");
}
}

void Configurable::readParameter(Parameter& parameter, const ConfigurationNode& node, const std::string& key)
{
  const std::string name = parameter.getName();
  // Looks under the present name, then under the old ones, then takes the default; a parameter
  // without one is mandatory and fails. After reading, value and configuration agree, hence the
  // cleared flag.
  const auto present = node.find(key);
  const auto* entry = present != node.not_found() ? &present->second : findEntryUnderOldName(name, node);
  if (entry)
  {
    warnOfLostObject(parameter, *entry);
    if (!holdsText(parameter, *entry))
      parameter.readFromNode(*entry);
    parameter.setChangedFlag(false);
  }
  else if (parameter.getHasDefault())
    parameter.makeDefault();
  else
    LIRKA_THROW(ParameterNotFoundException,
                "Mandatory parameter " + name + " not found in configuration. Node names are:" + keysOf(node) + ".");
}

namespace
{
const ConfigurationNode* findChildNode(const ConfigurationNode& node, const std::string& name, bool isAlsoParameter)
{
  // A parameter and a child may share a name. writeConfiguration() writes parameters first and
  // equal keys keep their order, so the second entry is the child's; if there is just one, the
  // child has none.
  auto [entry, end] = node.equal_range(name);
  if (entry != end && isAlsoParameter)
    ++entry; // The first one is the parameter's.
  if (entry != end)
    return &entry->second;
  // Older files hold a child "a.b" as the entry "b" inside the entry "a".
  const auto nested = name.find('.') == std::string::npos ? boost::none : node.get_child_optional(name);
  return nested ? &*nested : nullptr;
}

/// What lacks a part, as older files may, is no failure.
template<class Read> void readWhatIsThere(const std::string& name, const Read& read)
try
{
  // A missing path is forgiven; other exceptions pass on to the caller.
  read();
}
catch (const boost::property_tree::ptree_bad_path& error)
{
  Singleton<Log>::getInstance()->warning(
    "The configuration of \"" + name + "\" could only be read in part: " + error.what(), READ_SOURCE);
}
}

void Configurable::readChildren(const ConfigurationNode& node, void (Configurable::*read)(const ConfigurationNode&),
                                const boost::function<bool(const std::string&)>& isKeyOfParameter)
{
  FirstFailure failure;
  // A child without an entry keeps its state, unlike a parameter, which then takes its default or
  // fails. The failure of one child does not keep the others from being read.
  for (const auto& entry : copyOfChildren())
    if (const ConfigurationNode* childNode = findChildNode(node, entry.first, isKeyOfParameter(entry.first)))
      failure.attempt([&] { readWhatIsThere(entry.first, [&] { (entry.second.get()->*read)(*childNode); }); });
  failure.rethrow();
}

namespace
{
void collectUnreadKeys(const Configurable& configurable, const ConfigurationNode& node,
                       const std::map<std::string, std::vector<std::string>>& oldNames)
{
  std::set<std::string> known;
  for (const ParameterPtr& parameter : configurable.getParameters())
    known.insert(parameter->getName());
  for (const auto& entry : oldNames)
    known.insert(entry.second.begin(), entry.second.end());
  for (const auto& [name, child] : configurable.configurableChildren())
    known.insert({name, name.substr(0, name.find('.'))}); // as older files hold it
  for (const auto& entry : node)
    if (!known.count(entry.first))
      UnreadKeys::add(configurable, entry.first);
}
}

void Configurable::readConfiguration(const ConfigurationNode& node)
{
  FirstFailure failure;
  for (const ParameterPtr& parameter : copyOfParameters())
    failure.attempt([&] { readParameter(*parameter, node, parameter->getName()); });
  // The children are copied after the parameters are read, so those that a parameter adds or
  // removes on reading are taken into account.
  failure.attempt([&] {
    readChildren(node, &Configurable::readConfiguration,
                 [this](const std::string& name) { return findParameter(name) != nullptr; });
  });
  if (UnreadKeys::areWanted())
    collectUnreadKeys(*this, node, mDeprecatedNames);
  mIsConfigured = true;
  // Comes after all reading, so that listeners see the other new values too, and even after a
  // failure, since part of the values may be new.
  failure.attempt([this] { configurationLoaded(); });
  failure.rethrow();
}

void Configurable::declareSizing(std::initializer_list<ParameterPtr> parameters)
{
  for (const ParameterPtr& parameter : parameters)
    parameter->mIsSizing = true;
}

void Configurable::configurationLoaded()
{
  FirstFailure failure;
  // Sent whether the value of a parameter has changed or not.
  for (const ParameterPtr& parameter : copyOfParameters())
    failure.attempt([&] { parameter->emitChangedSignal(); });
  failure.rethrow();
}

namespace
{
/// How many objects the thread is writing into each other.
thread_local int writingDepth = 0;
}

// While one lives, writeConfiguration() on this thread is not the outermost, so writing a copy
// leaves the changed flags as they are.
Configurable::CopyingScope::CopyingScope() { ++writingDepth; }
Configurable::CopyingScope::~CopyingScope() { --writingDepth; }
bool Configurable::CopyingScope::exists() { return writingDepth > 0; }

void Configurable::writeConfiguration(ConfigurationNode& node) const
{
  // Asked before the scope below raises the depth, or no call would be the outermost.
  const bool isOutermost = writingDepth == 0;
  const CopyingScope writing;
  // Before the children: findChildNode() relies on this order where a parameter and a child share
  // a name.
  for (const ParameterPtr& parameter : copyOfParameters())
    LastingValue::of(parameter)->writeToNode(node);
  for (const auto& [name, child] : copyOfChildren())
  {
    // Appended first, since copying a tree costs as much as writing it.
    ConfigurationNode& childNode = node.push_back({name, ConfigurationNode()})->second;
    child->writeConfiguration(childNode);
  }
  if (isOutermost) // Else the objects further up would all do it again.
    resetChangedStates(false);
}

void Configurable::readJson(const Path& path)
{
  ConfigurationNode tree;
  readJsonFile(path, tree);
  readConfiguration(tree);
}

void Configurable::writeJson(const Path& path) const
{
  path.absolute().createDirectories();
  try
  {
    ConfigurationNode tree;
    writeConfiguration(tree);
    writeJsonFile(path, tree);
  }
  catch (...)
  {
    // writeConfiguration() may have cleared the flags although the file was not written. Setting
    // them all marks more than had changed, but loses no change.
    resetChangedStates(true);
    throw;
  }
}

void Configurable::copyFrom(ConstConfigurablePtr other)
{
  // Compares the dynamic types, so an object of a derived class is refused too.
  if (typeid(*this) != typeid(*other))
    LIRKA_THROW(TypeMismatchException, "cannot copy if types do not match");
  ConfigurationNode tree;
  other->writeConfiguration(tree);
  readConfiguration(tree);
}

void Configurable::copyTo(ConfigurablePtr other) const
{
  if (typeid(*this) != typeid(*other))
    LIRKA_THROW(TypeMismatchException, "cannot copy if types do not match");
  ConfigurationNode tree;
  writeConfiguration(tree);
  other->readConfiguration(tree);
}

ConstConfigurablePtr Configurable::findDirectChild(const std::string& component) const
{
  // Tries a child of that name, then the single child of a parameter, then a list with an index.
  // For "list[2]", open is 4 and close is 6, so the parameter is "list" and the index text "2",
  // which the list itself turns into a number.
  if (const ConfigurablePtr child = findChild(component))
    return child;
  if (const ConstParameterPtr parameter = findParameter(component))
    return parameter->hasSingleConfigurableChild() ? parameter->getSingleConfigurableChild() : nullptr;
  const size_t open = component.find('[');
  const size_t close = component.find(']');
  if (open == std::string::npos || close == std::string::npos || close < open)
    return {};
  const ConstParameterPtr list = findParameter(component.substr(0, open));
  if (!list || !list->canHaveConfigurableChildren())
    return {};
  return list->getConfigurableChild(list->childStringToIndex(component.substr(open + 1, close - open - 1)));
}

ConstConfigurablePtr Configurable::getConfigurableChild(const std::string& path) const
{
  std::string first, rest;
  splitFirst(path, ".", first, rest);
  const ConstConfigurablePtr child = findDirectChild(first);
  if (!child)
    LIRKA_THROW(UnknownNameException, "Child \"" + path + "\" not found.");
  // Equal lengths mean that the path has no further part. Else the child looks up the rest: for
  // "a.b.c", the child "a" is asked for "b.c".
  return first.size() == path.size() ? child : child->getConfigurableChild(rest);
}

ConfigurablePtr Configurable::getConfigurableChild(const std::string& path)
{
  return boost::const_pointer_cast<Configurable>(std::as_const(*this).getConfigurableChild(path));
}

ConstParameterPtr Configurable::getParameter(const std::string& path) const
{
  std::string ownerPath, name;
  splitLast(path, ".", ownerPath, name);
  const bool isOwn = name.size() == path.size();
  // For "a.b.gain", the owner is "a.b" and the name "gain"; a path without a '.' stays in this
  // object.
  const ParameterPtr parameter = isOwn ? findParameter(name) : getConfigurableChild(ownerPath)->findParameter(name);
  if (!parameter)
    LIRKA_THROW(UnknownNameException, "Parameter \"" + path + "\" was not found.");
  return parameter;
}

ParameterPtr Configurable::getParameter(const std::string& path)
{
  return boost::const_pointer_cast<Parameter>(std::as_const(*this).getParameter(path));
}

std::string Configurable::renewName(const std::string& name) const
{
  // A present name goes before an old one of the same text. An unknown name comes back unchanged.
  if (!findParameter(name) && !findChild(name))
    for (const auto& [present, oldNames] : mDeprecatedNames)
      if (std::find(oldNames.begin(), oldNames.end(), name) != oldNames.end())
        return present;
  return name;
}

std::string Configurable::renewPath(const std::string& path) const
{
  std::string first, rest;
  splitFirst(path, ".", first, rest);
  // Without a '[', find() gives the largest number and the minimum is the whole length. If "old"
  // is now called "new", "old[3].gain" has its first part split into "old" and "[3]" and becomes
  // "new[3].gain". The child is sought by its present name, since getConfigurableChild() does not
  // know old ones.
  const size_t index = std::min(first.find('['), first.size());
  const std::string present = renewName(first.substr(0, index)) + first.substr(index);
  return first.size() == path.size() ? present : present + "." + getConfigurableChild(present)->renewPath(rest);
}

namespace
{
/// The path of a parameter below a child, or an empty text.
std::string pathBelow(const std::string& name, const ConstConfigurablePtr& child, const ParameterPtr& parameter)
{
  try
  {
    // findParameterPath() throws where a branch lacks the parameter; the empty text then sends the
    // caller on to the next branch.
    return child ? name + "." + child->findParameterPath(parameter) : "";
  }
  catch (const NotFoundException&)
  {
    return "";
  }
}

std::vector<std::pair<std::string, ConstConfigurablePtr>> indexedChildren(const Parameter& parameter)
{
  std::vector<std::pair<std::string, ConstConfigurablePtr>> children;
  // The names have the form that findDirectChild() takes apart, such as "list[2]". Parameters that
  // can have no children are not asked for their number.
  for (size_t i = 0; parameter.canHaveConfigurableChildren() && i < parameter.getNumberOfConfigurableChildren(); ++i)
    children.emplace_back(parameter.getName() + "[" + parameter.childIndexToString(i) + "]",
                          parameter.getConfigurableChild(i));
  return children;
}
}

std::string Configurable::findParameterPath(ParameterPtr parameter) const
{
  if (parameter->getOwner() == this)
    return parameter->getName();
  // Depth first, and the named children before those that parameters hold; the first path found is
  // returned.
  for (const auto& [name, child] : copyOfChildren())
    if (const std::string path = pathBelow(name, child, parameter); !path.empty())
      return path;
  for (const ConstParameterPtr own : copyOfParameters())
  {
    if (own->hasSingleConfigurableChild())
      if (const std::string path = pathBelow(own->getName(), own->getSingleConfigurableChild(), parameter);
          !path.empty())
        return path;
    for (const auto& [name, child] : indexedChildren(*own))
      if (const std::string path = pathBelow(name, child, parameter); !path.empty())
        return path;
  }
  LIRKA_THROW(NotFoundException, "Could not locate parameter \"" + parameter->getName() + "\".");
}

std::vector<std::string> Configurable::listAllParameters() const
{
  std::vector<std::string> paths;
  // Puts the name in front of the paths that the child gives, so "gain" in "list[0]" becomes
  // "list[0].gain".
  const auto appendBelow = [&](const std::string& name, const Configurable& child) {
    for (const std::string& path : child.listAllParameters())
      paths.push_back(name + "." + path);
  };
  for (const ParameterPtr& parameter : copyOfParameters())
  {
    paths.push_back(parameter->getName());
    for (const auto& [name, child] : indexedChildren(*parameter))
      appendBelow(name, *child);
  }
  for (const auto& [name, child] : copyOfChildren())
    appendBelow(name, *child);
  return paths;
}

std::string Configurable::getUniqueParameterName(const std::string& base) const
{
  std::string name = base;
  // If "Gain" is taken, this tries "Gain 2", then "Gain 3". The name is not reserved:
  // registerParameter() still throws if it is taken by then.
  for (int i = 2; findParameter(name); ++i)
    name = base + " " + std::to_string(i);
  return name;
}
}
