/*
 * Names a parameter or slot of a step by its path and keeps, beside a parameter, a copy with the
 * value it is to get. A new choice goes through select and a new step through useStep; both renew
 * the copy where needed and remember the object behind the path. After a change of the
 * architecture, lookUp finds the step again and follows renamed objects. Values that cannot be
 * used yet wait as nodes: mStoredValue until a copy can read it, mUnclaimed until a step has the
 * parameter.
 */
#include "processing/experiment/StepPropertyParameter.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/storedValueOf.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Connectable.h"
#include "processing/DataSlot.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/keepParameterLinks.h"

#include <algorithm>

namespace lirka::proc::experiment
{
namespace
{
constexpr char VALUE_KEY[] = "PropertyParameter";

void warn(const std::string& message)
{
  aux::Singleton<aux::Log>::getInstance()->warning(message, "lirka::proc::experiment::StepPropertyParameter");
}

/// The first of two keys that is there; former versions wrote the second.
std::string textAt(const aux::ConfigurationNode& node, const char* key, const char* formerKey)
{
  return node.get(key, node.get(formerKey, ""));
}

std::string pathIn(const aux::ConfigurationNode& node) { return textAt(node, "parameter path", "Property"); }
}

// Path and copy stay as they are, so the type has to be set before the path that depends on it.
void StepPropertyParameter::setType(PropertyType type)
{
  if (type == mType)
    return;
  mType = type;
  emitChangedSignal();
}

void StepPropertyParameter::disallowType(const std::string& typeName)
{
  const auto entry = std::find(mAllowedTypes.begin(), mAllowedTypes.end(), typeName);
  if (entry != mAllowedTypes.end())
    mAllowedTypes.erase(entry);
}

bool StepPropertyParameter::isAllowType(const std::string& typeName) const
{
  return std::find(mAllowedTypes.begin(), mAllowedTypes.end(), typeName) != mAllowedTypes.end();
}

void StepPropertyParameter::setElementPath(const std::string& path)
{
  // What was kept unclaimed belongs to the former element; naming the same element again does not
  // discard it.
  if (path != getElementPath())
    mUnclaimed.reset();
  if (mStep.setPath(path))
    useStep();
}

void StepPropertyParameter::lookUp()
{
  if (!mStep.lookUp())
    return;
  // This has to come before useStep, whose call of rememberNamed replaces the objects that
  // renaming is recognised by.
  followRenamed();
  // takeProperty calls select, which resets mUnclaimed. The local copy survives that and is put
  // back if the step still lacks the parameter.
  const std::optional<aux::ConfigurationNode> unclaimed = mUnclaimed;
  if (!unclaimed)
  {
    storeValueForOtherKind();
    return useStep();
  }
  if (!takeProperty(*unclaimed)) // The next architecture may have it.
    mUnclaimed = unclaimed;
}

// A new name is taken over only if the step finds the very same object under it. When the slot
// "out" is renamed "sum", the remembered slot is found as "sum" and the path follows; an object
// that is gone, or replaced by another of the same name, leaves the path alone.
void StepPropertyParameter::followRenamed()
{
  if (!supervisor()->getExperiment()->isInOwnArchitecture())
    return;
  if (const DataSlotPtr slot = mSlot.lock(); slot && findSlot(slot->getName()) == slot)
    mParameterPath = slot->getName();
  if (mParameter && findParameter(getStep(), mParameter->getName()).get() == mParameter)
    mParameterPath = mParameter->getName();
}

// At most one of the two is set, since findSlot answers for OUTPUT and BUFFER, and getParameter
// for the other types. Neither keeps its object alive, so one that has been removed reads as null
// in followRenamed.
void StepPropertyParameter::rememberNamed()
{
  mSlot = findSlot(mParameterPath);
  mParameter = getParameter().get();
}

// Has to run before useStep, which makes a copy of the new kind and lets it read the node stored
// here. A 5 held by a numeric copy thus reaches a copy that holds text.
void StepPropertyParameter::storeValueForOtherKind()
{
  const aux::ParameterPtr target = getParameter();
  if (mCopy && target && !target->canCopyFrom(mCopy))
    mStoredValue = aux::storedValueOf(*mCopy);
}

void StepPropertyParameter::setStep(const ConnectablePtr& step)
{
  mStep.set(step);
  useStep();
}

void StepPropertyParameter::useStep()
{
  // The value stays, unless the parameter of the new step is of another kind.
  const aux::ParameterPtr target = getParameter();
  // Without a target the copy stays, so a value outlasts the time in which the step or its
  // parameter is missing.
  if (target && !(mCopy && target->canCopyFrom(mCopy)))
    updateParameterCopy();
  takeFurtherEntries();
  rememberNamed();
  emitChangedSignal();
}

/// Users cannot choose entries that the value lacks.
void StepPropertyParameter::takeFurtherEntries()
{
  const Experiment* const experiment = supervisor()->getExperiment();
  if (experiment && experiment->isRunning()) // The step has what the experiment gives it.
    return;
  // The former connection goes first, or repeated calls would pile up connections and run this
  // method several times for one change.
  disconnect(mFollowedList);
  const aux::ParameterPtr target = getParameter();
  if (mFurtherEntries.follow(mCopy, target))
    mFollowedList = connect(target.get(), &Parameter::valueChanged, this, &StepPropertyParameter::takeFurtherEntries);
}

void StepPropertyParameter::setParameterPath(const std::string& path)
{
  if (path != mParameterPath)
    select(path, std::nullopt);
}

// The stored value must be in place before updateParameterCopy, which consumes it. While the step
// is missing, no copy is made and path and value simply wait; useStep makes the copy from them
// once the step is there.
void StepPropertyParameter::select(const std::string& path, const std::optional<aux::ConfigurationNode>& value)
{
  mParameterPath = path;
  mStoredValue = value;
  mUnclaimed.reset();
  rememberNamed();
  updateParameterCopy();
  emitChangedSignal();
}

// A kind that the factory does not know ends as null instead of an exception, and
// updateParameterCopy then gives up the selection.
aux::ParameterPtr StepPropertyParameter::makeCopyOf(const aux::ParameterPtr& original)
try
{
  const auto kinds = aux::Singleton<aux::FactoryManager<aux::ParameterPtr>>::getInstance();
  const aux::ParameterPtr copy = kinds->allocate(kinds->getTypeId(original));
  copy->copyValueFrom(original);
  copy->setName(original->getName());
  return copy;
}
catch (const aux::UnknownTypeException&)
{
  return {};
}

void StepPropertyParameter::updateParameterCopy()
{
  // The other types need no copy, so a path that the step lacks is not emptied for them. Without a
  // selection the code goes on, to drop a copy that is left over.
  if (isParameterSelected() && mType != PARAMETER_VALUE)
    return;
  mCopy.reset();
  mFurtherEntries = {};
  if (!isParameterSelected())
    return;
  const aux::ParameterPtr original = getParameter();
  mCopy = original ? makeCopyOf(original) : aux::ParameterPtr();
  // The step lacks the parameter, or no copy of its kind can be made. This comes back here through
  // select, but with an empty path, and so ends at the check of the selection above.
  if (!mCopy)
    return setParameterPath("");
  // The copy is written under its own name, and takeProperty looks for the value under this key.
  mCopy->setName(VALUE_KEY);
  takeStoredValue();
}

void StepPropertyParameter::takeStoredValue()
{
  if (mStoredValue)
    mCopy->readFromNode(*mStoredValue);
  // A stored value serves one copy. Otherwise a copy made later for another parameter would
  // receive it too.
  mStoredValue.reset();
}

aux::ParameterPtr StepPropertyParameter::getParameter() const
{
  const bool isParameter = mType == PARAMETER_VALUE || mType == PARAMETER;
  return isParameter && isParameterSelected() ? findParameter(getStep(), mParameterPath) : aux::ParameterPtr();
}

DataSlotPtr StepPropertyParameter::findSlot(const std::string& name) const
{
  const ConnectablePtr step = getStep();
  if (!step || (mType != OUTPUT && mType != BUFFER))
    return {};
  const unsigned int role = mType == OUTPUT ? DataRole::OUTPUT : DataRole::BUFFER;
  return step->hasSlot(role, name) ? step->getSlot(role, name) : DataSlotPtr();
}

aux::ConstDataPtr StepPropertyParameter::getData() const
{
  const DataSlotPtr slot = findSlot(mParameterPath);
  return slot ? slot->getData() : aux::DataPtr();
}

std::vector<std::string> StepPropertyParameter::getListOfParameters() const
{
  std::vector<std::string> paths;
  const ConnectablePtr step = getStep();
  if (!step)
    return paths;
  for (const std::string& path : step->listAllParameters())
    if (canBeSelected(step->getParameter(path)))
      paths.push_back(path);
  return paths;
}

bool StepPropertyParameter::canBeSelected(const aux::ParameterPtr& parameter) const
try
{
  if (parameter->getName() == "name" || parameter->isHidden() || parameter->isConstant())
    return false;
  // The kind is asked for even when no types are restricted, so that parameters of unknown kind
  // are left out of the list in that case as well.
  const std::string kind = aux::getParameterTypeId(parameter);
  return mAllowedTypes.empty() || isAllowType(kind);
}
catch (const aux::UnknownTypeException&)
{
  return false;
}

std::vector<std::string> StepPropertyParameter::getListOfData(unsigned int role) const
{
  std::vector<std::string> names;
  const ConnectablePtr step = getStep();
  if (step && step->hasSlotForRole(role))
    for (const auto& slot : step->getDataSlots(role))
      names.push_back(slot.first);
  return names;
}

// Does not look the parameter up. It can be missing even after a positive answer, so owners have
// to check getParameter() when they run.
bool StepPropertyParameter::checkValidity(std::string& error) const
{
  if (!mStep.checkValidity("element", error))
    return false;
  if (mParameterPath.empty())
    error = "No parameter path was selected.";
  return !mParameterPath.empty();
}

void StepPropertyParameter::warnOfMissingValue() const
{
  warnThatItStays("it or the value for it does not exist any more");
}

void StepPropertyParameter::warnThatItStays(const std::string& reason) const
{
  warn("The parameter \"" + mParameterPath + "\" of \"" + getElementPath() + "\" stays as it is, since " + reason
       + ".");
}

void StepPropertyParameter::warnOfLimit(double limit) const
{
  warn("The parameter \"" + mParameterPath + "\" of \"" + getElementPath() + "\" goes no further than "
       + aux::toString(limit) + ".");
}

bool StepPropertyParameter::canCopyFrom(aux::ConstParameterPtr other) const
{
  return dynamic_cast<const StepPropertyParameter*>(other.get()) != nullptr;
}

void StepPropertyParameter::copyValueFrom(aux::ConstParameterPtr other)
{
  const auto* source = dynamic_cast<const StepPropertyParameter*>(other.get());
  if (!source)
    aux::ParameterTemplateDetails::throwUncopyable("", *this, *other);
  // Type and step come before the path: select judges the path by them, and would empty one that
  // the former step lacks.
  setType(source->getType());
  setStep(source->getStep());
  setParameterPath(source->getParameterPath());
}

void StepPropertyParameter::makeDefault()
{
  mStep.set({});
  setParameterPath("");
}

void StepPropertyParameter::readFromNode(const aux::ConfigurationNode& node)
{
  setElementPath(textAt(node, "element path", "Step"));
  if (!takeProperty(node))
    keepUnclaimed(node);
}

bool StepPropertyParameter::takeProperty(const aux::ConfigurationNode& node)
{
  auto value = node.find("parameter value");
  if (value == node.not_found())
    value = node.find(VALUE_KEY);
  const bool hasValue = value != node.not_found();
  const std::string path = pathIn(node);
  select(path, hasValue ? std::optional<aux::ConfigurationNode>(value->second) : std::nullopt);
  if (mCopy && !hasValue)
    warn("There is no value for the parameter \"" + mParameterPath + "\" of \"" + getElementPath()
         + "\". Its present value is taken.");
  // select empties the path of a parameter that the step lacks, which shows here as a difference.
  // If the step itself is missing, the path stays and this returns true, with the value waiting in
  // mStoredValue.
  return path == mParameterPath;
}

void StepPropertyParameter::keepUnclaimed(const aux::ConfigurationNode& node)
{
  warn("\"" + getElementPath() + "\" has no parameter \"" + pathIn(node)
       + "\" that an experiment can set. What it holds for it is kept until you choose another.");
  mUnclaimed = node;
}

void StepPropertyParameter::write(aux::ConfigurationNode& root, const std::string& key) const
{
  // An unclaimed node is written back whole with just the element path renewed, so saving loses
  // nothing of what the file held.
  aux::ConfigurationNode& node = root.push_back({key, mUnclaimed.value_or(aux::ConfigurationNode())})->second;
  node.put("element path", getElementPath());
  if (mUnclaimed)
    return;
  node.put("parameter path", mParameterPath);
  if (mType != PARAMETER_VALUE)
    return;
  if (mCopy)
  {
    mCopy->writeToNode(node);
    // The copy has just appended its value, so the last child is the one to remove the further
    // entries from.
    mFurtherEntries.removeFrom(mCopy, node.back().second);
  }
  else if (mStoredValue)
    node.push_back({VALUE_KEY, *mStoredValue});
}

void StepPropertyParameter::writeToNode(aux::ConfigurationNode& root) const { write(root, getName()); }

void StepPropertyParameter::writeToNodeXML(aux::ConfigurationNode& root) const
{
  write(root, aux::ParameterTemplateDetails::keyForXML(getName()));
}
}
