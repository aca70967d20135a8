/*
 * Lets callers deal with slots, connections and recordings that a robot step remembers without
 * having to know that class. The functions find the robot step by element or path and pass the
 * call on; for other elements they do nothing or return false. Those for a connection try its ends
 * in turn, while those for a whole group go through the steps that RobotStep::listAll() finds.
 */
#include "processing/expectSlot.h"

#include "auxiliaries/contains.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataRole.h"
#include "processing/Group.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc
{
void expectSlot(const ElementPtr& element, unsigned int role, const std::string& slot)
{
  // The cast gives null for a null element as well as for one of another kind, so both are passed
  // over.
  if (const auto step = boost::dynamic_pointer_cast<steps::RobotStep>(element))
    step->expectSlot(role, slot);
}

void expectSlot(Group& group, const std::string& path, unsigned int role)
{
  std::string element, slot;
  // Split at the first dot, unlike in keepAt(): "a.b" is slot "b" of element "a" in this very
  // group. An unknown element is passed over.
  aux::splitFirst(path, ".", element, slot);
  if (group.nameExists(GroupPath(element)))
    expectSlot(group.getElement(GroupPath(element)), role, slot);
}

namespace
{
/// Hands a connection to the robot step at one of its ends; false when there is none.
template<class Keep>
bool keepAt(Group& group, unsigned int role, const std::string& path, const std::string& otherPath, const Keep& keep)
{
  std::string element, slot, otherElement, otherSlot;
  aux::splitLast(path, ".", element, slot); // The element may lie in an inner group.
  aux::splitLast(otherPath, ".", otherElement, otherSlot);
  // Both ends must name elements that exist, since the line refers to the one at the other end by
  // pointer and not by path.
  if (element.empty() || otherElement.empty() || !group.nameExists(element) || !group.nameExists(otherElement))
    return false;
  const auto step = group.getElementAs<steps::RobotStep>(element);
  const steps::RobotStep::Line line{role, slot, group.getElementAs<Connectable>(otherElement), otherSlot};
  // The order matters: the step is null when this end is no robot step, and keep() dereferences
  // it.
  return step && line.expectsOtherSlot() && keep(*step, line);
}

// For "a.out" to "b.in", it first asks "a" as the owner of an output, then "b" as the owner of an
// input. It stops at the first step that keeps the line, so a line between two robot steps is not
// kept twice.
template<class Keep>
bool keepAtAnEnd(Group& group, const std::string& source, const std::string& target, const Keep& keep)
{
  return keepAt(group, DataRole::OUTPUT, source, target, keep) || keepAt(group, DataRole::INPUT, target, source, keep);
}
}

bool keepForLater(Group& group, const std::string& source, const std::string& target)
{
  return keepAtAnEnd(group, source, target, [](auto& step, const auto& line) { return step.keepForLater(line); });
}

void keepInAnyCase(Group& group, const std::string& source, const std::string& target)
{
  keepAtAnEnd(group, source, target, [](auto& step, const auto& line) {
    step.keepInAnyCase(line);
    // Ends the search, or the step at the target would get the line too.
    return true;
  });
}

void connectFormerLines(const Group& root)
{
  for (const auto& step : steps::RobotStep::listAll(root))
    step->restoreLines();
}

void forgetFormerLines(const Group& root, const std::set<const Element*>& elements)
{
  for (const auto& step : steps::RobotStep::listAll(root))
    step->forgetFormerLines(elements);
}

bool keepForLater(const ElementPtr& element, unsigned int role, const std::string& slot, const unit::Time& interval)
{
  const auto step = boost::dynamic_pointer_cast<steps::RobotStep>(element);
  // Only outputs are recorded, so for another role the step is not even asked.
  return step && role == DataRole::OUTPUT && step->keepForLater(slot, interval);
}

void forgetFormerRecording(const ElementPtr& element, const std::string& output)
{
  if (const auto step = boost::dynamic_pointer_cast<steps::RobotStep>(element))
    step->forgetFormerRecording(output);
}

bool isKeptForLater(const Group& group, const std::string& source, const std::string& target)
{
  // Either end may be the one that keeps the line, so both are asked. The step must list exactly
  // this pair of paths, as seen from the group; another line at the same slot does not count.
  const auto isKeptAt = [&](const std::string& path) {
    std::string element, slot;
    aux::splitLast(path, ".", element, slot);
    const auto step = !element.empty() && group.nameExists(element)
                        ? boost::dynamic_pointer_cast<const steps::RobotStep>(group.getElement(element))
                        : nullptr;
    return step && aux::contains(step->listFormerLines(group), std::pair(source, target));
  };
  return isKeptAt(source) || isKeptAt(target);
}

bool isConnectorKeptForLater(Group& group, const std::string& connector)
{
  // A step outside this group may keep a line that leads through the connector, so the search
  // starts at the root. Without a root, the group itself has to do.
  const GroupPtr root = Group::rootOf(group.getGroup());
  const auto robotSteps = steps::RobotStep::listAll(root ? *root : group);
  return std::any_of(robotSteps.begin(), robotSteps.end(),
                     [&](const auto& step) { return step->hasFormerLineThrough(group, connector); });
}

std::vector<std::pair<std::string, std::string>> listFormerLines(const Group& group)
{
  std::vector<std::pair<std::string, std::string>> lines;
  for (const auto& step : steps::RobotStep::listAll(group))
    for (const auto& line : step->listFormerLines(group))
      lines.push_back(line);
  return lines;
}

std::map<std::string, unit::Time> getFormerRecordings(const Group& root)
{
  std::map<std::string, unit::Time> recordings;
  // merge() does not overwrite: if two steps keep a recording for the same data path, the interval
  // of the first one stays.
  for (const auto& step : steps::RobotStep::listAll(root))
    recordings.merge(step->getFormerRecordings());
  return recordings;
}
}
