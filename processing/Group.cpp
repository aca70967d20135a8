/*
 * Brings elements into a group and gives them names that are free. A single element has to pass
 * the checks of add, loses the data connections that it has in its old group, and goes to take,
 * which moves it over, lists it and then follows its states and signals. A selection is first rid
 * of what cannot move; then SelectionMove handles it as a whole, or add takes one by one those
 * that had no group. Triggers that ran and recordings that ended on the way go on once the element
 * belongs to its new group. The constructor and destructor frame all this.
 */
#include "processing/Group.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/CppScript.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/SelectionMove.h"
#include "processing/Step.h"
#include "processing/TriggerConnection.h"
#include "processing/TriggerStepper.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"

// The header declares the same instantiations as extern, so users of the signals rely on these
// definitions to link. A signature that is added or changed in one place needs the same in the
// other.
template class lirka::aux::LazySignal<void(lirka::proc::ElementPtr)>;
template class lirka::aux::LazySignal<void(lirka::proc::ConstElementPtr)>;
template class lirka::aux::LazySignal<void(lirka::proc::TriggerPtr, lirka::proc::TriggerablePtr, bool)>;
template class lirka::aux::LazySignal<void(lirka::proc::ConstDataSlotPtr, lirka::proc::ConstDataSlotPtr,
                                           lirka::proc::Group::ConnectionChange)>;
template class lirka::aux::LazySignal<void(const lirka::proc::Group::ParameterLinkInfo&)>;
template class lirka::aux::LazySignal<void(boost::shared_ptr<lirka::aux::ParameterLink>)>;

namespace lirka::proc
{
namespace
{
// For signals that carry it from one thread to another.
[[maybe_unused]] const int connectionChangeType =
  qRegisterMetaType<Group::ConnectionChange>("lirka::proc::Group::ConnectionChange");

boost::intrusive_ptr<aux::TimeParameter> timeParameter(Group* group, const std::string& name)
{
  // For a double, min() is the smallest positive normal number, about 2.2e-308, and not the most
  // negative one. The last argument therefore lies just above zero.
  return new aux::TimeParameter(group, name, unit::Time::from_value(0.02),
                                unit::Time::from_value(std::numeric_limits<double>::min()));
}
}

Group::Group()
  : Triggerable(false),
    mTriggerStepper(new TriggerStepper()),
    mConnectors(new aux::MapParameter<bool>(this, "connectors", {})),
    mIsLoopedParameter(new aux::BoolParameter(this, "is looped", false)),
    mTimeFactor(new aux::DoubleParameter(this, "time factor", 1, 0)),
    mLoopMode(new aux::EnumParameter(this, "loop mode", aux::LoopMode::typePtr(), aux::LoopMode::FakeDT)),
    mSimulationTimeStep(timeParameter(this, "simulation euler step")),
    mDefaultCPUStep(timeParameter(this, "default CPU step")),
    mMinimumComputationTime(timeParameter(this, "min computation time"))
{
  mLoopMode->disable(aux::Enum::UNDEFINED); // Nothing could run in it.
  for (aux::Parameter* parameter : std::initializer_list<aux::Parameter*>{
         mConnectors.get(), mIsLoopedParameter.get(), mTimeFactor.get(), mLoopMode.get(), mSimulationTimeStep.get(),
         mDefaultCPUStep.get(), mMinimumComputationTime.get()})
    parameter->setHidden(true);
  connectToGroupChanged([this] { onParentGroupChanged(); });
  // The base classes are complete by now, so the name parameter is there to connect to.
  connect(getParameter("name").get(), &aux::Parameter::valueChanged, this, &Group::onNameChanged);
}

// The steps are wrapped one by one, since an exception that left a destructor would end the
// process, and a failure to stop must not keep the group from being emptied.
Group::~Group()
{
  exceptionWrappedCall([this] { stopTriggers(false); }, "An exception occurred while stopping a group", STATE_FAULT);
  for (const CppScriptPtr& script : getScripts()) // Nobody can reach them any more.
    script->requestStop();
  exceptionWrappedCall([this] { removeAll(true); }, "An exception occurred while emptying a group", STATE_FAULT);
  for (const ElementPtr& element : copyOfElements()) // those that an exception left behind
    element->mFollowingGroup = nullptr;
  // This comes last. Once no element points here any more, no new announcement can find this
  // group, and only those that had already begun remain to be waited for.
  awaitAnnouncedStates();
}

// Adding elements

void Group::add(ElementPtr element, const std::string& name)
{
  // The name is set before the checks run, so the element keeps it even when add throws.
  element->setName(name);
  add(element);
}

// All checks come before the first change: when one throws, the element is still in its old group
// with its connections. Unlike the overload for a list, this one cuts the data connections there.
void Group::add(ElementPtr element)
{
  const std::string name = element->getName();
  if (name.empty())
    LIRKA_THROW(aux::InvalidNameException, "Cannot add an element that has an empty name.");
  if (contains(name))
    LIRKA_THROW(DuplicateNameException, "Duplicate element name entry \"" + name + "\" in group \"" + getName() + "\"");
  if (isInside(*element)) // It would leave the architecture with all that it holds.
    LIRKA_THROW(InvalidObjectException, "Cannot add the group \"" + name + "\" to itself.");
  if (const GroupPtr oldGroup = element->getGroup())
    oldGroup->disconnectDataOf(element);
  take(element);
}

// The caller has made sure that the name is free. A map's emplace does not replace an entry, so
// with a name that is taken the element would be followed without being listed.
void Group::take(const ElementPtr& element)
{
  element->resetChangedStates(true);
  takeFromOldGroup(element);
  const bool isStep = bool(boost::dynamic_pointer_cast<Step>(element));
  {
    // The lock ends with this block, before the signal below, so that listeners can look into the
    // group without a deadlock.
    const QWriteLocker locker(&mElementsLock);
    mElements.emplace(element->getName(), element);
    if (!isStep)
      mGroupsAndTriggers.emplace(element->getName(), element);
  }
  element->mListedName = element->getName();
  mNewElementAddedSignal(element);
  // This has to precede adopt, which reads the present state. A change on another thread in
  // between is then either announced to this group or seen by adopt; the other way round it could
  // be lost.
  element->mFollowingGroup = this;
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
    adopt(triggerable);
  followSignalsOf(element);
  // The counts of the group that came include nested ones, and its own signals about them were
  // sent before anybody here was connected. With two errors and one warning inside, the sum is 3
  // and one signal goes out.
  if (const auto group = boost::dynamic_pointer_cast<Group>(element);
      group && group->getTriggerablesInErrorStateCount() + group->getTriggerablesInWarningStateCount() > 0)
    Q_EMIT triggerableStateCountsChanged();
}

void Group::takeFromOldGroup(const ElementPtr& element)
{
  const GroupPtr oldGroup = element->getGroup();
  // They are noted while they still run, since the last loop has to know which ones to start
  // again.
  const std::vector<LoopedTriggerPtr> runningTriggers = listRunningTriggers(*element);
  if (oldGroup)
    oldGroup->release(element, false);
  element->setGroup(boost::dynamic_pointer_cast<Group>(shared_from_this()));
  // A slot tells its new path only after setGroup, and the recording is registered under that
  // path. The exchange empties the list, so nothing is resumed twice.
  resumeRecordings(std::exchange(element->mEndedRecordings, {}));
  // Each group from the old one up to the root may hold parameter links with an end in the
  // element. Without an old group, the loop does nothing.
  for (GroupPtr group = oldGroup; group; group = group->getGroup())
    group->passOnParameterLinks(element->getGroup());
  for (const LoopedTriggerPtr& trigger : runningTriggers)
    trigger->start();
}

void Group::adopt(const TriggerablePtr& triggerable)
{
  if (triggerable->isLooped())
  {
    // The thread is fetched before the element is registered. When getDefaultThread has to create
    // it, it connects all registered elements that are idle, and this one would then be connected
    // there and once more below.
    const LoopedTriggerPtr thread = isRoot() ? getDefaultThread() : nullptr;
    registerLoopedTriggerable(triggerable);
    if (thread)
      connectTrigger(thread, triggerable);
  }
  triggerable->follow(mActivity);
  const State state = triggerable->getState();
  if (isErrorState(state) || state == STATE_CAUTION) // since before it came, as steps that were read without inputs
    triggerableStateChanged(*triggerable);
}

void Group::followSignalsOf(const ElementPtr& element)
{
  if (const auto trigger = boost::dynamic_pointer_cast<LoopedTrigger>(element))
  {
    connect(trigger.get(), &LoopedTrigger::triggerStarting, this, &Group::triggerStarted);
    // Directly, since the clock must not be stopped by an event that arrives when the triggers are started again.
    connect(trigger.get(), &LoopedTrigger::triggerStopped, this, &Group::triggerStopped, Qt::DirectConnection);
    mTriggerStepper->join(trigger);
  }
  if (const auto group = boost::dynamic_pointer_cast<Group>(element))
  {
    // These are plain pointers that keep nothing alive, so an entry must go when its group leaves.
    mSubgroups.push_back(group.get());
    connect(group.get(), &Group::loopedChanged, this, &Group::onLoopedChanged);
    connect(group.get(), &Group::triggerStarted, this, &Group::triggerStarted);
    // Directly, so that states which change often pile up no events.
    connect(group.get(), &Group::triggerableStateCountsChanged, this, &Group::triggerableStateCountsChanged,
            Qt::DirectConnection);
  }
}

// Returns null when an element of another class bears the name of the default thread, which is why
// adopt tests the result.
LoopedTriggerPtr Group::getDefaultThread()
{
  // Noted before the creation, because afterwards the name exists in either case.
  const bool isThere = nameExists(DEFAULT_THREAD);
  if (!isThere)
    create("lirka.processing.LoopedTrigger", DEFAULT_THREAD);
  const auto thread = getElementAs<LoopedTrigger>(DEFAULT_THREAD);
  if (!isThere) // Users may have deleted the former one, which has left its elements idle.
    for (const TriggerablePtr& idle : copyOfLoopedTriggerables())
      if (!idle->getLoopedTrigger())
        connectTrigger(thread, idle);
  return thread;
}

void Group::create(const std::string& classId, const std::string& name)
{
  const ElementPtr element = aux::Singleton<ElementFactory>::getInstance()->allocate(classId);
  element->postConstructor();
  add(element, name);
}

namespace
{
/// What names with other numbers have in common.
std::string stemOf(const std::string& name)
{
  // "Step 12" and "Step12" both give "Step", as one space before the digits goes with them. "Step"
  // has no number and "123" nothing but one, so both stay as they are.
  const size_t last = name.find_last_not_of("0123456789");
  if (last == std::string::npos || last + 1 == name.size())
    return name;
  return name.substr(0, name[last] == ' ' ? last : last + 1);
}
}

std::string Group::findNewIdentifier(const std::string& basis, const boost::function<bool(const std::string&)>& isTaken,
                                     unsigned int* number)
{
  if (!isTaken(basis))
    return basis;
  unsigned int first = 0;
  // With a number from the caller, the search writes straight into it; otherwise it counts in the
  // local variable.
  unsigned int& i = number ? *number : first;
  const std::string stem = stemOf(basis);
  std::string candidate;
  // Numbers begin at 2, as the plain name counts as the first. If "Step" and "Step 2" are taken,
  // the loop stops at 3 with "Step 3" in candidate. A caller's number is then 3 as well, so the
  // next search starts there and skips the lower ones.
  for (i = std::max(i, 2u); isTaken(candidate = stem + " " + std::to_string(i)); ++i)
    ;
  return candidate;
}

std::string Group::getUniqueIdentifier(const std::string& identifier) const
{
  return getFreeName(aux::camelCaseToSpaces(identifier));
}

std::string Group::getFreeName(const std::string& name) const
{
  const Group* root = this;
  for (ConstGroupPtr parent = getGroup(); parent; parent = parent->getGroup())
    root = parent.get();
  // The counter belongs to the root, so searches from all its groups share it. A new entry is 0,
  // which the search raises to 2. It is written without a lock, hence only on the thread that
  // changes the structure.
  return findNewIdentifier(
    name, [&](const std::string& candidate) { return root->nameExistsHereOrBelow(GroupPath(candidate)); },
    &root->mTakenNumbers[stemOf(name)]);
}

// The name may be a path into a nested group, but the copy arrives in this one. Its name need only
// be free here, not in the whole architecture: a copy of "Filter" beside the original becomes
// "Filter 2", while one from a nested group can keep its name.
std::string Group::duplicate(const std::string& name, const std::string& newName)
{
  if (!nameExists(GroupPath(name)))
    LIRKA_THROW(aux::InvalidNameException,
                "cannot duplicate element of name " + name + ", it does not exist in group" + getName());
  const ElementPtr original = getElement(GroupPath(name));
  const ElementPtr copy = aux::Singleton<ElementFactory>::getInstance()->allocate(getElementTypeId(original));
  copy->postConstructor();
  copy->copyFrom(boost::static_pointer_cast<const aux::Configurable>(original->shared_from_this()));
  const std::string freeName = findNewIdentifier(newName.empty() ? original->getName() : newName,
                                                 [this](const std::string& taken) { return nameExists(taken); });
  add(copy, freeName);
  return freeName;
}

// Moving a selection

void Group::add(std::list<ElementPtr> elements)
{
  dropUnmovable(elements);
  if (elements.empty())
    return;
  if (isDefinedElsewhere()) // Nobody would save them.
    return warnOfMove("You cannot move elements into group " + getName() + ", whose contents are linked.");
  const GroupPtr oldGroup = elements.front()->getGroup();
  // This also refuses a mixture of elements with and without a group, since no group is compared
  // like any other.
  if (std::any_of(elements.begin(), elements.end(),
                  [&](const ElementPtr& element) { return element->getGroup() != oldGroup; }))
    return warnOfMove("You cannot move elements from different parent groups into group " + getName() + ".");
  if (oldGroup)
    return SelectionMove(oldGroup, boost::dynamic_pointer_cast<Group>(shared_from_this()), elements).run();
  for (const ElementPtr& element : elements)
    add(element);
}

void Group::dropUnmovable(std::list<ElementPtr>& elements) const
{
  // A snapshot from before the removal, so that the result does not depend on the order of the
  // list. If a group and a step in it are both selected, the step is dropped without a warning.
  const std::set<ElementPtr> all(elements.begin(), elements.end());
  elements.remove_if([&](const ElementPtr& element) {
    GroupPtr group = element->getGroup();
    while (group && !all.count(group))
      group = group->getGroup();
    return bool(group); // It moves with that group.
  });
  // The first reason that fits is the only one reported. The last test also catches elements that
  // are in this group already.
  elements.remove_if([&](const ElementPtr& element) {
    const std::string& name = element->getName();
    if (isInside(*element))
      warnOfMove("Group " + name + " cannot be moved into itself.");
    else if (name == DEFAULT_THREAD)
      warnOfMove("Element " + name + " drives the other elements of its group and stays there.");
    else if (const GroupPtr group = element->getGroup(); group && group->hasConnector(name))
      warnOfMove("Element " + name + " is a connector of group " + group->getName() + " and stays there.");
    else if (hasConnector(name))
      warnOfMove("Element " + name + " cannot have the same name as group inputs and outputs in group " + getName()
                 + ".");
    else if (nameExists(name))
      warnOfMove("An element of name " + name + " already exists in group " + getName() + ".");
    else
      return false;
    return true;
  });
}

void Group::warnOfMove(const std::string& message) const
{
  aux::Singleton<aux::Log>::getInstance()->warning(
    message, "lirka::proc::Group::addElements(std::list<lirka::proc::ElementPtr> elements)");
}

// Recordings follow an element to its new path.

Group::Recordings Group::takeOwnRecordings(Connectable& connectable, const std::string& path)
{
  Recordings recordings;
  for (const auto& [text, interval] : connectable.unregisterRecordedData(path))
  {
    const DataPath dataPath(text);
    // The slot is kept instead of the text, because the old path means nothing after the move
    // while the slot goes along with its element.
    recordings.push_back({connectable.getSlot(dataPath.getDataRole(), dataPath.getDataName()), interval});
  }
  return recordings;
}

// The path must be the former one, as recordings are registered by it. It grows on the way down:
// from "A.G", the step "S" is searched as "A.G.S". A group contributes the recordings of its own
// slots, too.
Group::Recordings Group::takeRecordings(const ElementPtr& element, const std::string& path)
{
  const auto connectable = boost::dynamic_pointer_cast<Connectable>(element);
  Recordings recordings = connectable ? takeOwnRecordings(*connectable, path) : Recordings();
  const auto group = boost::dynamic_pointer_cast<Group>(element);
  for (const ElementPtr& inner : group ? group->copyOfElements() : std::vector<ElementPtr>())
    for (const Recording& recording : takeRecordings(inner, path + "." + inner->getName()))
      recordings.push_back(recording);
  return recordings;
}

void Group::resumeRecordings(const Recordings& recordings)
{
  // The try block lies inside the loop, so a recording that fails does not cost the others.
  for (const Recording& recording : recordings)
    try
    {
      aux::Singleton<aux::Recorder>::getInstance()->registerData(recording.slot->getData(), recording.interval,
                                                                 recording.slot->getDataPath().toString());
    }
    catch (const std::exception& error) // which must not keep the element from arriving at its new place
    {
      aux::Singleton<aux::Log>::getInstance()->error("The recording of \"" + recording.slot->getDataPath().toString()
                                                       + "\" has ended: " + error.what(),
                                                     "lirka::proc::Group::resumeRecordings()");
    }
}
}

#include "moc_Group.cpp"
