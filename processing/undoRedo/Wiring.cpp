/*
 * Notes by path how chosen elements are joined with the rest of the tree, and puts that back
 * later, when other objects may stand behind the same paths. The constructor first gathers the
 * elements, the groups around them and the connections they touch, then writes these down as plain
 * entries with their places. restore() drops what was not noted before it adds what is missing.
 * Connectors have to precede the lines that end at them, and lines the followers they bring along.
 * Entries whose path no longer names anything are passed over.
 */
#include "processing/undoRedo/Wiring.h"

#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/Recorder.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/computeTogether.h"
#include "processing/expectSlot.h"
#include "processing/keepParameterLinks.h"
#include "processing/undoRedo/AbsentLines.h"

namespace lirka::proc::undoRedo
{
namespace
{
// The root gets the empty path, which find() turns back into the root.
std::string pathOf(const ConstElementPtr& element)
{
  const auto group = boost::dynamic_pointer_cast<const Group>(element);
  return group && group->isRoot() ? "" : element->getFullPath();
}

/// Null for a path that names nothing.
template<class T> boost::shared_ptr<T> find(const GroupPtr& root, const std::string& path)
{
  // The cast gives null when the root is no T, so an entry of another kind is passed over like a
  // missing one.
  if (path.empty())
    return boost::dynamic_pointer_cast<T>(root);
  return root->nameExists(GroupPath(path)) ? root->getElementAs<T>(GroupPath(path)) : nullptr;
}

std::string nameOf(const DataSlot& slot) { return slot.getParent() + "." + slot.getName(); }

// Walks from slot to slot across the borders of groups, depth first. The set also marks what has
// been visited, so a way that leads back into itself comes to an end.
void follow(const DataSlotPtr& end, std::set<DataConnectionPtr>& way)
{
  if (!end)
    return;
  for (const DataConnectionPtr& connection : end->getDataConnections())
    if (way.insert(connection).second)
    {
      // Goes on from the far end: from an input to the source, from an output to the target, and
      // there to the other side of the slot, if it has one.
      const bool isInput = connection->getTarget() == end;
      follow((isInput ? DataSlotPtr(connection->getSource()) : connection->getTarget())->getOtherSide(), way);
    }
}

/// Also those that lead on behind the borders of groups. An edit draws them anew by itself, but not while the robot of
/// a step has another component.
void addWay(const DataSlotPtr& end, std::set<DataConnectionPtr>& connections)
{
  std::set<DataConnectionPtr> way; // of its own, since it branches where one from the other end does not
  // Say one outer line enters a group and branches to two inner inputs. Starting from the first
  // input finds its inner line and the outer one. With a shared set, a later walk from the outer
  // source would stop at the outer line, known by then, and miss the second inner line.
  follow(end, way);
  connections.merge(way);
}

/// Those of the elements, and all others that lead to the same inputs, since these keep an order.
std::set<DataConnectionPtr> connectionsOf(const std::set<const Element*>& elements)
{
  std::set<DataConnectionPtr> connections;
  for (const Element* element : elements)
    if (const auto* const connectable = dynamic_cast<const Connectable*>(element))
      for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT})
        if (connectable->hasSlotForRole(role))
          for (const auto& [name, slot] : connectable->getDataSlots(role))
            addWay(slot, connections);
  // Loops over a copy, because the body inserts into the set itself. What it adds ends at the same
  // targets, so it needs no turn of its own.
  for (const DataConnectionPtr& connection : std::set<DataConnectionPtr>(connections))
  {
    const auto& others = connection->getTarget()->getDataConnections();
    connections.insert(others.begin(), others.end());
  }
  return connections;
}

/// What leads on from a line that waits for a robot's former component
void addWayBehind(Group& group, unsigned int role, const std::string& end, std::set<DataConnectionPtr>& connections)
{
  // Splits "element.slot" at the first dot. The element or its slot may be missing, and then
  // nothing is added.
  const size_t dot = end.find('.');
  const GroupPath element(end.substr(0, dot));
  const auto connectable = group.nameExists(element) ? group.getElementAs<Connectable>(element) : nullptr;
  if (connectable && connectable->hasSlotForRole(role) && connectable->hasSlot(role, end.substr(dot + 1)))
    addWay(connectable->getSlot(role, end.substr(dot + 1))->getOtherSide(), connections);
}

std::set<const Triggerable*> triggerablesAmong(const std::set<const Element*>& elements)
{
  std::set<const Triggerable*> triggerables;
  for (const Element* element : elements)
    if (const auto* const triggerable = dynamic_cast<const Triggerable*>(element))
      triggerables.insert(triggerable);
  return triggerables;
}
}

// Noting

Wiring::Wiring(const GroupPtr& root, const std::vector<std::string>& elementPaths) : mElementPaths(elementPaths)
{
  // These sets hold raw pointers and are gone when the constructor ends. The members keep paths
  // instead, and for parameter links also the link and a weak pointer to its group.
  Elements elements;
  std::set<GroupPtr> groups;
  for (const std::string& path : elementPaths)
    if (const auto element = find<Element>(root, path))
      collect(element, elements, groups);
  std::set<DataConnectionPtr> connections = connectionsOf(elements);
  // A waiting line is no connection, so follow() cannot cross it. The ways behind both of its ends
  // are therefore walked separately.
  for (const GroupPtr& group : groups)
    for (const auto& [source, target] : listFormerLines(*group))
    {
      addWayBehind(*group, DataRole::OUTPUT, source, connections);
      addWayBehind(*group, DataRole::INPUT, target, connections);
    }
  Elements listeners = elements;
  for (const GroupPtr& group : groups)
  {
    // Has to stand before the test below, since the links a linked group holds are noted too,
    // unlike its connectors and lines.
    noteLinks(group, elements);
    if (group->isLinked()) // which its own file describes
      continue;
    mConnectors[pathOf(group)] = group->getConnectorMap();
    noteLines(group, connections);
    noteFormerLines(group);
    listeners.insert(group.get()); // Groups are looped while they hold looped elements.
  }
  // Needs the complete mLines, because it shifts their places and inserts between them.
  noteAbsentLines(root);
  // With no element found, the walk through all triggers would note nothing.
  if (!elements.empty())
    noteListeners(root, listeners, triggerablesAmong(listeners));
  noteFollowers(connections);
  noteRecordings(root, elementPaths);
}

// Goes down into everything inside the element, except into linked groups, and up through all
// groups around it.
void Wiring::collect(const ElementPtr& element, Elements& elements, std::set<GroupPtr>& groups)
{
  elements.insert(element.get());
  if (const auto group = boost::dynamic_pointer_cast<Group>(element))
  {
    groups.insert(group);
    if (!group->isLinked())
      for (const auto& [name, inner] : group->getElements())
        collect(inner, elements, groups);
  }
  // Stops at the first group that is in the set already. The groups above that one are in it too,
  // or follow when the outer call that is still busy with it reaches this loop.
  for (GroupPtr group = element->getGroup(); group && groups.insert(group).second; group = group->getGroup())
    ;
}

void Wiring::noteLines(const GroupPtr& group, const std::set<DataConnectionPtr>& chosen)
{
  // The place is the index among all connections of the group, not only the chosen ones. Going
  // through them in order leaves the entries of a group sorted by place, on which restoreLines()
  // relies.
  const auto& connections = group->getDataConnections();
  for (size_t place = 0; place < connections.size() && !chosen.empty(); ++place)
    if (const DataConnectionPtr& connection = connections[place]; chosen.count(connection))
      mLines.push_back({pathOf(group), nameOf(*connection->getSource()), nameOf(*connection->getTarget()), place});
}

/// All of them, since edits leave lines alone that are as they were. They push those behind them on.
void Wiring::noteAbsentLines(const GroupPtr& root)
{
  for (const AbsentLines::Line& absent : AbsentLines::listAll())
  {
    const ConstGroupPtr group = absent.source->getGroup();
    // Leaves out lines of another tree, and those in groups that are defined elsewhere.
    if (Group::rootOf(absent.source->getGroup()) != root || group->isDefinedElsewhere())
      continue;
    const std::string path = pathOf(group);
    const auto isBehind = [&](const Line& line) { return line.group == path && line.place >= absent.place; };
    // With noted places 0, 1 and 2 and an absent line at 1, the last two move to 2 and 3, and the
    // absent one is inserted before them. So the entries of the group stay sorted. If none lies
    // behind, it goes to the end.
    for (Line& line : mLines)
      line.place += isBehind(line);
    mLines.insert(std::find_if(mLines.begin(), mLines.end(), isBehind),
                  {path, absent.source->getName() + "." + absent.output, absent.target->getName() + "." + absent.input,
                   absent.place});
  }
}

void Wiring::noteFormerLines(const GroupPtr& group)
{
  // The place is 0 because restoreFormerLines() never reads it.
  for (const auto& [source, target] : listFormerLines(*group))
    mFormerLines.push_back({pathOf(group), source, target, 0});
}

void Wiring::noteListeners(const GroupPtr& group, const Elements& elements, const std::set<const Triggerable*>& chosen)
{
  for (const auto& trigger : group->findAll<Trigger>())
  {
    const Trigger::Listeners& listeners = trigger->getListeners();
    // A noted trigger has all its listeners written down, any other one only those that are among
    // the chosen. The place counts in the full list either way, so it can have gaps.
    const bool isOwn = elements.count(trigger.get()) > 0;
    for (size_t place = 0; place < listeners.size(); ++place)
      if (isOwn || chosen.count(listeners[place].get()))
        if (const auto listener = boost::dynamic_pointer_cast<Element>(listeners[place]))
          mListeners.push_back({pathOf(trigger), pathOf(listener), place});
  }
  for (const GroupPtr& inner : group->findAll<Group>())
    noteListeners(inner, elements, chosen);
}

void Wiring::noteFollowers(const std::set<DataConnectionPtr>& connections)
{
  // A set, so that a sender with several lines is noted once.
  std::set<ElementPtr> senders;
  for (const DataConnectionPtr& connection : connections)
    senders.insert(connection->getSource()->lockParent());
  for (const ElementPtr& sender : senders)
  {
    const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(sender);
    const Trigger::Listeners followers =
      triggerable ? triggerable->getFinishedTrigger()->getListeners() : Trigger::Listeners();
    // A single follower has no order to keep, so it is not noted.
    for (size_t place = 0; place < followers.size() && followers.size() > 1; ++place)
      if (const auto follower = boost::dynamic_pointer_cast<Element>(followers[place]))
        mFollowers.push_back({pathOf(sender), pathOf(follower), place});
  }
}

namespace
{
/// Also in a linked group, whose own elements are not noted.
bool isAmong(const std::set<const Element*>& elements, ConstElementPtr element)
{
  // Climbs until a group around the element is in the set. A null element ends as false at once,
  // so it never makes a link count as touched.
  while (element && !elements.count(element.get()))
    element = element->getGroup();
  return bool(element);
}
}

void Wiring::noteLinks(const GroupPtr& group, const Elements& elements)
{
  size_t place = 0;
  for (const Group::ParameterLinkInfo& info : group->getParameterLinks())
  {
    if (isAmong(elements, info.sourceElement) || isAmong(elements, info.targetElement))
      mLinks.push_back(describe(info, place));
    // Links that are not noted count as well, so the place is the position in the whole list of
    // the group.
    ++place;
  }
}

Wiring::Link Wiring::describe(const Group::ParameterLinkInfo& info, size_t place)
{
  const GroupPtr group = info.group.lock();
  const auto describeEnd = [&](const ElementPtr& element, const auto& parameter, const std::string& path) -> LinkEnd {
    // An end without an element belongs to the group itself and exists as long as its parameter
    // does. An end with an element exists only while the group still contains that.
    const bool exists = element ? group->contains(element) : bool(parameter);
    return {exists, exists ? pathOf(element ? element : group) : "", path};
  };
  return {pathOf(group),
          describeEnd(info.sourceElement, info.link->getSource(), info.getSourceParameterPath()),
          describeEnd(info.targetElement, info.link->getTarget(), info.getTargetParameterPath()),
          info.link,
          info.group,
          place};
}

void Wiring::noteRecordings(const GroupPtr& root, const std::vector<std::string>& elementPaths)
{
  auto recordings = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance()->getRegisteredData();
  // For a name that is in both, merge() keeps the interval that is registered now.
  recordings.merge(getFormerRecordings(*root));
  // A name belongs to a path only if a dot or bracket follows it: "Loop" takes "Loop.x" and
  // "Loop[0]", but not "Loop2.x". A name equal to the path has the terminating null there and does
  // not match.
  for (const auto& [name, interval] : recordings)
    for (const std::string& path : elementPaths)
      if (name.compare(0, path.size(), path) == 0 && (name[path.size()] == '.' || name[path.size()] == '['))
        mRecordings[name] = interval;
}

// Putting back

void Wiring::restore(const GroupPtr& root) const
{
  // Connectors go first, since dropOtherLines() takes stock of the lines anew and should see what
  // is left after that.
  dropOtherConnectors(root);
  dropOtherLines(root);
  restoreMissing(root);
}

void Wiring::restoreRecordingsAndOrder(const GroupPtr& root) const
{
  restoreFollowers(root);
  restoreRecordings(root);
}

/// Leaves alone what users have joined since.
void Wiring::restoreMissing(const GroupPtr& root) const
{
  restoreConnectors(root);
  // Whatever moves back lets others move on, so it can take several rounds.
  computeAfter([&] {
    // One round more than there are lines at most, so the loop ends even if some line never gets
    // to its place.
    for (size_t round = 0; round <= mLines.size() && !restoreLines(root); ++round)
      ;
  });
  restoreFormerLines(root);
  restoreFollowers(root);
  for (size_t round = 0; round <= mListeners.size() && !restoreListeners(root); ++round)
    ;
  restoreLinks(root);
  restoreRecordings(root);
}

void Wiring::dropOtherConnectors(const GroupPtr& root) const
{
  // The copy of the connector map allows removal during the loop. Groups without an entry keep
  // their connectors.
  for (const auto& [path, connectors] : mConnectors)
    if (const auto group = find<Group>(root, path))
      for (const auto& [name, isInput] : std::map<std::string, bool>(group->getConnectorMap()))
        if (!connectors.count(name))
          group->removeConnector(name, isInput);
}

void Wiring::restoreConnectors(const GroupPtr& root) const
{
  for (const auto& [path, connectors] : mConnectors)
    if (const auto group = find<Group>(root, path))
      for (const auto& [name, isInput] : connectors)
        if (!group->hasConnector(name))
          group->addConnector(name, isInput);
}

/// Such as those that a move between groups has drawn anew through connectors
void Wiring::dropOtherLines(const GroupPtr& root) const
{
  // Without paths, as after the default constructor, there is nothing to compare with.
  if (mElementPaths.empty())
    return;
  // Every noted line can be matched once. If it was noted once but is there twice, the first one
  // strikes it off this list and the second one is disconnected.
  std::vector<Line> missing = mLines;
  // Noting the same paths again picks the present lines by the same rules as the noted ones. The
  // loop variable's range refers to a member of the temporary object, which keeps that alive until
  // the loop ends.
  for (const Line& present : Wiring(root, mElementPaths).mLines)
  {
    const auto isSame = [&](const Line& line) { return line.isSameAs(present); };
    if (const auto line = std::find_if(missing.begin(), missing.end(), isSame); line != missing.end())
      missing.erase(line); // Another one between the same ends may have led through a connector.
    else if (const auto group = find<Group>(root, present.group);
             group->findDataConnection(present.source, present.target)) // else it is absent
      group->disconnectSlots(present.source, present.target);
  }
  // Collected from the present tree, as the elements may be new ones. All their former lines are
  // forgotten here, and restoreFormerLines() gives the noted ones back afterwards.
  Elements elements;
  std::set<GroupPtr> groups;
  for (const std::string& path : mElementPaths)
    if (const auto element = find<Element>(root, path))
      collect(element, elements, groups);
  forgetFormerLines(*root, elements);
}

namespace
{
/// Returns whether there is one: users may have renamed or removed a connector since.
bool provideSlot(Group& group, unsigned int role, const std::string& path)
{
  const size_t dot = path.find('.');
  const GroupPath element(path.substr(0, dot));
  expectSlot(group, path, role);
  const auto connectable = group.nameExists(element) ? group.getElementAs<Connectable>(element) : nullptr;
  return connectable && connectable->hasSlotForRole(role) && connectable->hasSlot(role, path.substr(dot + 1));
}
}

// Does one round. Any change makes it return false, so that another round can check whether later
// moves have pushed earlier lines away.
bool Wiring::restoreLines(const GroupPtr& root) const
{
  bool areInPlace = true;
  std::map<std::string, size_t> lost; // by group
  for (const Line& line : mLines)     // in the order of their places, so that each finds its own
  {
    const auto group = find<Group>(root, line.group);
    if (!group)
      continue;
    DataConnectionPtr connection = group->findDataConnection(line.source, line.target);
    // Slots are asked for only when the line is missing, and the target only when the source could
    // be had.
    if (!connection
        && !(provideSlot(*group, DataRole::OUTPUT, line.source) && provideSlot(*group, DataRole::INPUT, line.target)))
    {
      ++lost[line.group];
      continue;
    }
    // If the line for place 1 out of 0, 1 and 2 cannot be had, the last one is wanted at 1, since
    // the group will hold only two of them.
    const size_t place = line.place - lost[line.group]; // Others would look in vain for one that nobody can have.
    const auto& connections = group->getDataConnections();
    // A line in its place is not touched at all.
    if (connection && place < connections.size() && connections[place] == connection)
      continue;
    if (!connection)
    {
      group->connectSlots(line.source, line.target);
      connection = group->findDataConnection(line.source, line.target);
    }
    // Connecting takes no place, so a new line has to be moved just like one that was there but
    // stood elsewhere.
    group->moveConnection(connection, place);
    areInPlace = false;
  }
  return areInPlace;
}

/// Users may have chosen another component since: some lines are former ones only now, and some are no more.
void Wiring::restoreFormerLines(const GroupPtr& root) const
{
  // Lines that restoreLines() could not draw are kept here too, beside those that were former ones
  // from the start. Whatever is connected by now is skipped.
  for (const std::vector<Line>* lines : {&mFormerLines, &mLines})
    for (const Line& line : *lines)
      if (const auto group = find<Group>(root, line.group);
          group && !group->findDataConnection(line.source, line.target))
        keepInAnyCase(*group, line.source, line.target);
  if (root) // else the scene is empty
    connectFormerLines(*root);
}

/// The lines have brought them back, but the last ones to come stand behind the others.
void Wiring::restoreFollowers(const GroupPtr& root) const
{
  // The entries of a sender come in rising order, so each move settles one more place from the
  // front. From b, a back to a, b, only a has to move; b then stands at 1 already.
  for (const Listener& entry : mFollowers)
  {
    const auto sender = find<Triggerable>(root, entry.trigger);
    const auto follower = find<Triggerable>(root, entry.listener);
    if (!sender || !follower)
      continue;
    const TriggerPtr trigger = sender->getFinishedTrigger();
    const Trigger::Listeners& present = trigger->getListeners();
    const bool isInPlace = entry.place < present.size() && present[entry.place] == follower;
    // Only moves and never connects: whoever no longer listens has lost its line, and is left so.
    if (!isInPlace && trigger->isListener(follower))
      trigger->moveListener(follower, entry.place);
  }
}

// Unlike restoreFollowers(), this also connects listeners that are missing. As with the lines,
// false asks for another round.
bool Wiring::restoreListeners(const GroupPtr& root) const
{
  bool areInPlace = true;
  for (const Listener& entry : mListeners)
  {
    const auto trigger = find<Trigger>(root, entry.trigger);
    const auto listener = find<Triggerable>(root, entry.listener);
    if (!trigger || !listener)
      continue;
    const Trigger::Listeners& present = trigger->getListeners();
    if (entry.place < present.size() && present[entry.place] == listener)
      continue;
    if (!trigger->isListener(listener))
      trigger->getGroup()->connectTrigger(trigger, listener);
    trigger->moveListener(listener, entry.place);
    areInPlace = false;
  }
  return areInPlace;
}

namespace
{
/// In whichever group it lies; null when it has gone with that.
template<class Test> const Group::ParameterLinkInfo* findLinkIn(const GroupPtr& group, const Test& isMeant)
{
  // The links of the group come before those of inner groups. The result points into the group's
  // own list, so it must not be used once links there have been removed.
  for (const Group::ParameterLinkInfo& info : group->getParameterLinks())
    if (isMeant(info))
      return &info;
  for (const GroupPtr& inner : group->findAll<Group>())
    if (const Group::ParameterLinkInfo* const info = findLinkIn(inner, isMeant))
      return info;
  return nullptr;
}

/// A link goes with its elements, but not always back to the group in which users had made it.
void moveLink(const boost::shared_ptr<lirka::aux::ParameterLink>& link, const GroupPtr& from, const GroupPtr& to)
{
  // Both ends must be the new group or lie in it. A null end fails as well, and then the link
  // stays where it is.
  const auto holds = [&](const ElementPtr& end) { return end && (end == to || to->contains(end)); };
  for (const Group::ParameterLinkInfo& info : from->getParameterLinks())
    if (info.link == link)
    {
      // Copies the entry, since removing the link takes away the one that info refers to. For the
      // same reason the loop must not go on afterwards.
      const auto [held, source, target, holder] = info;
      if (!holds(source) || !holds(target))
        return;
      from->removeParameterLink(link);
      return to->addParameterLink(source, target, link);
    }
}
}

/// Null when there is none.
Group::ParameterLinkInfo* Wiring::findLink(const GroupPtr& root, Group& group, const Link& entry)
{
  // Looks for the very same link object first, anywhere in the tree. If it is gone and the group
  // is another object than the noted one, the group has come back, and its own links are compared
  // by likeness instead.
  const auto* held = findLinkIn(root, [&](const auto& info) { return info.link == entry.link; });
  const bool isNewGroup = !held && entry.formerGroup.lock().get() != &group;
  // Here only a full match counts: an entry scores 4 against itself, and passing its own place
  // leaves the type and both ends to decide.
  if (!held && !isNewGroup && entry.source.exists && entry.target.exists) // It had gone to a group that was deleted.
    held = findLinkIn(
      root, [&](const auto& info) { return describe(info, entry.place).likenessTo(entry) == entry.likenessTo(entry); });
  // Copied first, because moveLink() removes the entry that held points to.
  const auto link = held ? held->link : entry.link;
  if (held && held->group.lock().get() != &group)
    moveLink(link, held->group.lock(), boost::dynamic_pointer_cast<Group>(group.shared_from_this()));
  Group::ParameterLinkInfo* found = nullptr;
  int best = 0;
  size_t place = 0;
  for (Group::ParameterLinkInfo& info : group.getParameterLinks())
  {
    // In a group that has come back, the highest score wins, and the first one among equals.
    // Otherwise only the link itself scores, with 1.
    const int likeness = isNewGroup ? describe(info, place).likenessTo(entry) : info.link == link;
    if (likeness > best)
      found = &info;
    best = std::max(best, likeness);
    ++place;
  }
  return found;
}

/// Groups that were deleted have come back with links of their own, which lack what had been deleted before. What is
/// left of several links may be alike.
int Wiring::Link::likenessTo(const Link& former) const
{
  // An end that is missing now fits anything, since there is nothing left to compare.
  const auto fits = [](const LinkEnd& end, const LinkEnd& formerEnd) {
    return !end.exists || (end.element == formerEnd.element && end.parameter == formerEnd.parameter);
  };
  if (typeid(*link) != typeid(*former.link) || !fits(source, former.source) || !fits(target, former.target))
    return 0;
  const bool isWhole = source.exists == former.source.exists && target.exists == former.target.exists;
  // From 1 to 4. A link with the same ends present at another place gets 3, and so beats one at
  // the right place that lacks an end, which gets 2.
  return 1 + (place == former.place) + 2 * isWhole;
}

void Wiring::restoreLinks(const GroupPtr& root) const
{
  for (const Link& entry : mLinks)
  {
    const auto group = find<Group>(root, entry.group);
    Group::ParameterLinkInfo* const info = group ? findLink(root, *group, entry) : nullptr;
    if (!info)
      continue;
    const auto restoreEnd = [&](const LinkEnd& end, ElementPtr& present, const auto& link) {
      // An end that was missing when noted, or whose element cannot be found now, is left as it
      // is.
      const ElementPtr element = end.exists ? find<Element>(root, end.element) : nullptr;
      if (!element)
        return;
      // Null stands for the group itself, as describe() reads it.
      present = element == group ? ElementPtr() : element;
      if (const lirka::aux::ParameterPtr parameter = findParameter(element, end.parameter))
        link(parameter);
    };
    restoreEnd(entry.source, info->sourceElement, [&](const auto& parameter) { info->link->setSource(parameter); });
    restoreEnd(entry.target, info->targetElement, [&](const auto& parameter) { info->link->setTarget(parameter); });
  }
}

void Wiring::restoreRecordings(const GroupPtr& root) const
{
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  for (const auto& [name, interval] : mRecordings)
  {
    const DataPath path(name);
    // May be null when the element is gone; keepForLater() is asked all the same, before anything
    // is registered.
    const auto element = find<Connectable>(root, path.getPathToElement().toString());
    expectSlot(element, path.getDataRole(), path.getDataName());
    if (keepForLater(element, path.getDataRole(), path.getDataName(), interval))
      continue;
    // A recording that is registered by now keeps its present interval.
    if (element && !recorder->isRegistered(name) && element->hasSlot(path.getDataRole(), path.getDataName()))
      recorder->registerData(element->getSlot(path.getDataRole(), path.getDataName())->getData(), interval, name);
  }
}
}
