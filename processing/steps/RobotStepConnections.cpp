// What robot steps keep of the slots that their present component lacks.
#include "auxiliaries/Log.h"
#include "auxiliaries/Recorder.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc::steps
{
namespace
{
// Puts the source first and the target second, whichever of them belongs to the step. Both slots
// must exist, as the other element is used without a test; callers ask hasSlotsFor() before.
std::pair<OwnedDataPtr, ExternalDataPtr> endsOf(RobotStep& step, const RobotStep::Line& line)
{
  const DataSlotPtr own = step.getSlot(line.role, line.slot);
  const ConnectablePtr other = line.otherElement.lock();
  if (line.role == DataRole::INPUT)
    return {other->getOutputSlot(line.otherSlot), boost::dynamic_pointer_cast<ExternalData>(own)};
  return {boost::dynamic_pointer_cast<OwnedData>(own), other->getInputSlot(line.otherSlot)};
}

/// Below the group from which the paths lead.
bool haveCommonGroup(const std::string& path, const std::string& otherPath)
{
  return GroupPath(path).getFirst() == GroupPath(otherPath).getFirst();
}

/// By the same connection, or by another one to an input that takes no second.
bool isTaken(const OwnedDataPtr& source, const ExternalDataPtr& target)
{
  // A collection that is fed by A and B is taken for A but free for C, while any other input is
  // taken by its first connection.
  const std::vector<DataConnectionPtr>& present = target->getDataConnections();
  return std::any_of(present.begin(), present.end(), [&](const DataConnectionPtr& connection) {
    return !target->isCollection() || connection->getSource() == source;
  });
}
}

// Asks each group for its own steps and then descends, so steps of outer groups come before those
// of inner ones.
std::vector<boost::shared_ptr<RobotStep>> RobotStep::listAll(const Group& group)
{
  auto steps = group.findAll<RobotStep>();
  for (const GroupPtr& inner : group.findAll<Group>())
  {
    const auto more = listAll(*inner);
    steps.insert(steps.end(), more.begin(), more.end());
  }
  return steps;
}

bool RobotStep::Line::hasOtherSlot() const
{
  const ConnectablePtr other = otherElement.lock();
  // The far end has the opposite role: an input of the step needs an output there.
  return other && other->hasSlot(role == DataRole::INPUT ? DataRole::OUTPUT : DataRole::INPUT, otherSlot);
}

bool RobotStep::Line::expectsOtherSlot() const
{
  // Another robot step counts even without the slot, because its next component may bring it. An
  // element that is gone gives null in both tests.
  return hasOtherSlot() || boost::dynamic_pointer_cast<RobotStep>(otherElement.lock());
}

// Notes everything that is needed to rebuild the slot's surroundings before it removes the slot,
// as connections, data path and data can be had only through it.
void RobotStep::removeForNow(unsigned int role, const std::string& name)
{
  const DataSlotPtr slot = getSlot(role, name);
  for (const DataConnectionPtr& connection : slot->copyOfDataConnections())
  {
    const DataSlotPtr other = role == DataRole::INPUT ? DataSlotPtr(connection->getSource()) : connection->getTarget();
    // The line holds the other element weakly, so keeping it does not keep a deleted element
    // alive.
    mFormerLines.push_back({role, name, other->lockParent(), other->getName()});
  }
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  // There is an interval only if the output was being recorded; otherwise nothing is noted.
  if (const auto interval = recorder->endRecording(slot->getDataPath().toString(), slot->getData()))
    mFormerRecordings[name] = *interval;
  removeSlot(role, name);
}

// False tells the caller to make the connection itself. True means that the line now waits in the
// list for restoreLines().
bool RobotStep::keepForLater(const Line& line)
{
  if (hasSlotsFor(line))
  {
    const auto [source, target] = endsOf(*this, line);
    if (hasComponent() || !isTaken(source, target)) // Without a component, the step has the slots of all that it had.
      return false;
  }
  keepInAnyCase(line);
  return true;
}

// Adds a line only once, however often it is reported. Lines are the same when both ends agree in
// element, slot and role.
void RobotStep::keepInAnyCase(const Line& line)
{
  const auto isSame = [&](const Line& other) {
    return other.role == line.role && other.slot == line.slot && other.otherSlot == line.otherSlot
           && other.otherElement.lock() == line.otherElement.lock();
  };
  if (std::none_of(mFormerLines.begin(), mFormerLines.end(), isSame))
    mFormerLines.push_back(line);
}

bool RobotStep::keepForLater(const std::string& output, const unit::Time& recordingInterval)
{
  if (hasSlot(DataRole::OUTPUT, output))
    return false;
  // A later interval for the same output replaces the earlier one.
  mFormerRecordings[output] = recordingInterval;
  return true;
}

void RobotStep::forgetFormerLines(const std::set<const Element*>& elements)
{
  const auto isOfThem = [&](const Line& line) {
    // If the step itself is among the elements, this holds for each line and the list becomes
    // empty.
    return elements.count(this) || elements.count(line.otherElement.lock().get());
  };
  mFormerLines.erase(std::remove_if(mFormerLines.begin(), mFormerLines.end(), isOfThem), mFormerLines.end());
}

std::vector<std::pair<std::string, std::string>> RobotStep::listFormerLines(const Group& group) const
{
  std::vector<std::pair<std::string, std::string>> lines;
  const std::string path = group.findPath(this);
  for (const Line& line : mFormerLines)
    if (line.expectsOtherSlot())
    {
      const std::string otherPath = group.findPath(line.otherElement.lock());
      // Each line between different elements is left to the innermost group around both: if both
      // paths start with the same inner group, that group lists it. Equal paths belong to a step
      // connected to itself, which the test for a common group would reject.
      if (path.empty() || otherPath.empty() || (path != otherPath && haveCommonGroup(path, otherPath)))
        continue;
      std::pair ends(path + "." + line.slot, otherPath + "." + line.otherSlot);
      // The pair starts with the step's own end, but files want the source first, which for an
      // input is the other end.
      if (line.role == DataRole::INPUT)
        ends.first.swap(ends.second);
      lines.push_back(ends);
    }
  return lines;
}

// Turns output names into full paths only when asked, so the entries stay right when the step is
// renamed or moved.
std::map<std::string, unit::Time> RobotStep::getFormerRecordings() const
{
  std::map<std::string, unit::Time> recordings;
  for (const auto& [output, interval] : mFormerRecordings)
    recordings[DataPath(GroupPath(getFullPath()), DataRole::OUTPUT, output).toString()] = interval;
  return recordings;
}

// A line can reach the connector from within the group, where it is an element, or from outside,
// where it is a slot of the group. The other element is tested for null first, so that one that is
// gone matches nothing.
bool RobotStep::hasFormerLineThrough(const Group& group, const std::string& connector) const
{
  const ConstElementPtr inside = group.getElement(connector);
  return std::any_of(mFormerLines.begin(), mFormerLines.end(), [&](const Line& line) {
    const ConnectablePtr other = line.otherElement.lock();
    return other && (other == inside || (other.get() == &group && line.otherSlot == connector));
  });
}

// Recordings depend on this step's outputs alone. A line, however, may be kept by the step at
// either end, so each robot step below the root tries its own.
void RobotStep::restoreSlots()
{
  const GroupPtr root = Group::rootOf(getGroup());
  if (!root) // Users have deleted the step. Another one may have its name by now.
    return;
  restoreRecordings();
  for (const auto& step : listAll(*root)) // A line between two of them needs both.
    step->restoreLines();
}

void RobotStep::restoreRecordings()
{
  // Goes through a copy, since entries are erased from the map on the way and the name must
  // outlive its entry.
  for (const auto& [name, interval] : std::map(mFormerRecordings))
    if (hasSlot(DataRole::OUTPUT, name))
    {
      const DataSlotPtr slot = getSlot(DataRole::OUTPUT, name);
      aux::Singleton<aux::Recorder>::getInstance()->registerData(slot->getData(), interval,
                                                                 slot->getDataPath().toString());
      mFormerRecordings.erase(name);
    }
}

void RobotStep::restoreLines()
{
  // Each stays in the list until it is back, or another one would take its connectors.
  for (size_t i = 0; i < mFormerLines.size();)
    if (restoreOrDrop(mFormerLines[i]))
      mFormerLines.erase(mFormerLines.begin() + static_cast<std::ptrdiff_t>(i));
    else
      ++i;
}

bool RobotStep::restoreOrDrop(const Line& line)
try
{
  return restore(line);
}
catch (const aux::ExceptionBase& error) // such as where users have moved the step into the group that it led to
{
  aux::Singleton<aux::Log>::getInstance()->error("A connection of \"" + getFullPath() + "." + line.slot
                                                   + "\" is lost: " + error.getMessage(),
                                                 "lirka::proc::steps::RobotStep::restoreOrDrop()");
  // True takes the line off the list, so a connection that cannot be made is reported once and not
  // at each later attempt.
  return true;
}

bool RobotStep::hasSlotsFor(const Line& line) const { return hasSlot(line.role, line.slot) && line.hasOtherSlot(); }

/// By a step that has not turned to the robot's new component yet, as they do one after the other.
bool RobotStep::isTakenForNow(const OwnedDataPtr& source, const ExternalData& target)
{
  const std::vector<DataConnectionPtr>& present = target.getDataConnections();
  return std::any_of(present.begin(), present.end(), [&](const DataConnectionPtr& connection) {
    // Sources outside robot steps give null here. They never give way by themselves, so they do
    // not count as temporary.
    const auto step = boost::dynamic_pointer_cast<const RobotStep>(connection->getSource()->lockParent());
    return step && connection->getSource() != source && !step->follows(step->findComponent());
  });
}

// True means that the line is done with, either connected or given up; false leaves it waiting.
// The ends may be looked up only after both slots are known to exist.
bool RobotStep::restore(const Line& line)
{
  const ConnectablePtr other = line.otherElement.lock();
  if (!other || Group::rootOf(other->getGroup()) != Group::rootOf(getGroup())) // Users have deleted it.
    return true;
  if (!hasSlotsFor(line))
    return false;
  const auto [source, target] = endsOf(*this, line);
  // The line is given up only when the step has its component and the input will not be freed by a
  // step that is still to change. Otherwise it waits, as the present connection may belong to the
  // former set-up.
  if (isTaken(source, target)) // by what users have drawn since, or by the line of another component
    return hasComponent() && !isTakenForNow(source, *target);
  Group::connectAcrossGroups(source, target);
  return true;
}
}
