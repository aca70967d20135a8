/*
 * Edits an architecture of nested groups at random and checks after each edit that the sums match
 * a plain model, then takes the edits back, newest first, and compares the written file with the
 * one from before. The model is a set of index pairs that changes only when a connection is
 * toggled, so moving, grouping or renaming must leave the sums alone. Before an edit a memento of
 * the wiring is taken; undoing first puts elements and names back and then lets the memento repair
 * connectors, connections and listeners. One seeded generator makes the choices, so a failing seed
 * can be run again.
 */
#include "processing/DataConnection.h"
#include "processing/LoopedTrigger.h"
#include "tests/processing/groups.h"

#include <random>

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace
{
using Lines = std::vector<std::pair<std::string, std::string>>;

// Names stand for the slots, so a connection that was cut and made again counts as the same line.
// This needs the elements to bear their old names when wirings are compared.
Lines linesOf(const Group& group)
{
  Lines lines;
  for (const DataConnectionPtr& connection : group.getDataConnections())
  {
    const auto nameOf = [](const DataSlotPtr& slot) { return slot->getParent() + "." + slot->getName(); };
    lines.emplace_back(nameOf(connection->getSource()), nameOf(connection->getTarget()));
  }
  return lines;
}

/// The wiring of some groups, to which an editor returns when it undoes a change.
class Memento
{
public:
  explicit Memento(const std::vector<GroupPtr>& groups)
  {
    for (const GroupPtr& group : groups)
    {
      mWirings.push_back({group, group->getConnectorMap(), linesOf(*group)});
      for (const LoopedTriggerPtr& trigger : group->findAll<LoopedTrigger>())
        mListeners.emplace_back(trigger, trigger->getListeners());
    }
  }

  // Each pass covers all groups before the next begins, because a line in one group may end at a
  // connector of another, which must exist by then.
  void restore() const
  {
    for (const Wiring& wiring : mWirings)
      dropNew(wiring);
    for (const Wiring& wiring : mWirings)
      for (const auto& [name, isInput] : wiring.connectors)
        if (!wiring.group->hasConnector(name))
          wiring.group->addConnector(name, isInput);
    for (const Wiring& wiring : mWirings)
      arrange(wiring);
    for (const auto& [trigger, listeners] : mListeners)
      for (size_t i = 0; i < listeners.size(); ++i)
      {
        if (!trigger->isListener(listeners[i]))
          trigger->getGroup()->connectTrigger(trigger, listeners[i]);
        // Going upwards, the places before i are settled already and keep their order.
        trigger->moveListener(listeners[i], i);
      }
  }

private:
  struct Wiring
  {
    GroupPtr group;
    std::map<std::string, bool> connectors;
    Lines lines;
  };

  // Connections go before connectors, so that no new line still hangs on a connector when it is
  // removed.
  static void dropNew(const Wiring& wiring)
  {
    for (const auto& line : linesOf(*wiring.group))
      if (std::find(wiring.lines.begin(), wiring.lines.end(), line) == wiring.lines.end())
        wiring.group->disconnectSlots(line.first, line.second);
    // Loops over a copy, since removing a connector changes the group's own map.
    for (const auto& [name, isInput] : std::map<std::string, bool>(wiring.group->getConnectorMap()))
      if (wiring.connectors.count(name) == 0)
        wiring.group->removeConnector(name, isInput);
  }

  // Settles one place after the other and reads the present lines anew each time, as every step
  // may shift them. A missing line is connected at the end, which is just where the failed search
  // points. With A, B, C wanted and A, C present, B is not found, place is 2, the new connection
  // stands there and moves to 1, which gives A, B, C.
  static void arrange(const Wiring& wiring)
  {
    Group& group = *wiring.group;
    for (size_t i = 0; i < wiring.lines.size(); ++i)
    {
      const Lines present = linesOf(group);
      const auto place = std::find(present.begin(), present.end(), wiring.lines[i]) - present.begin();
      if (place == static_cast<long>(present.size()))
        group.connectSlots(wiring.lines[i].first, wiring.lines[i].second);
      group.moveConnection(group.getDataConnections()[place], i);
    }
  }

  std::vector<Wiring> mWirings;
  std::vector<std::pair<LoopedTriggerPtr, Trigger::Listeners>> mListeners;
};

/// An architecture of values and sums in nested groups that is edited at random, beside a plain list of who feeds whom.
class EditedArchitecture
{
public:
  // The list of groups begins with the root, so a new group may land in any earlier one. Values
  // are added before sums, because an index below VALUES marks a value everywhere else.
  explicit EditedArchitecture(unsigned int seed) : mRandom(seed)
  {
    for (const char* name : {"g0", "g1", "g2", "g3"})
      mGroups.push_back(addGroup(anyGroup(), name));
    for (size_t i = 0; i < VALUES; ++i)
      mSteps.push_back(addValue(anyGroup(), "v" + std::to_string(i), valueAt(i)));
    for (size_t i = 0; i < SUMS; ++i)
      mSteps.push_back(addSum(anyGroup(), "s" + std::to_string(i)));
    for (const char* name : {"f0", "f1", "f2"})
      anyGroup()->create("lirka.dynamics.NeuralField", name);
  }

  void edit()
  {
    using Edit = Undo (EditedArchitecture::*)();
    // An entry that is repeated is drawn more often: three edits in ten toggle a connection and
    // two move a selection.
    const std::vector<Edit> edits = {&EditedArchitecture::toggleConnection, &EditedArchitecture::toggleConnection,
                                     &EditedArchitecture::toggleConnection, &EditedArchitecture::moveSelection,
                                     &EditedArchitecture::moveSelection,    &EditedArchitecture::group,
                                     &EditedArchitecture::ungroup,          &EditedArchitecture::prune,
                                     &EditedArchitecture::rename,           &EditedArchitecture::renameConnector};
    const Memento memento(mGroups);
    const std::vector<GroupPtr> groups = mGroups;
    const std::string text = write(root);
    const Undo undo = (this->*edits[below(edits.size())])();
    // The order matters: the memento finds slots by name and group, so elements must be back in
    // place first. The function keeps copies of what it needs, but reaches the list of groups
    // through this object.
    mUndos.push_back([=] {
      undo();
      mGroups = groups;
      memento.restore();
      return write(root) == text ? "" : "not\n" + text + "\nbut\n" + write(root);
    });
  }

  /// Takes the last edit back. Names the difference if another file than before is left.
  std::string undoLast()
  {
    const auto undo = mUndos.back();
    mUndos.pop_back();
    return undo();
  }

  /// Names the first sum that is wrong in this architecture or in a copy read from its file.
  std::string findFault() const
  {
    const std::string text = write(root);
    const GroupPtr copy = read(text);
    if (write(copy) != text)
      return "another file:\n" + text;
    for (const GroupPtr& architecture : {root, copy})
      for (size_t i = VALUES; i < mSteps.size(); ++i)
      {
        const std::string path = mSteps[i]->getFullPath();
        // A sum without terms is expected to be 0, and a negative value passes for that.
        const double value = std::max(valueOf(stepOf(architecture, path)), 0.);
        if (value != expectedOf(i))
          return path + " is " + std::to_string(value) + ", not " + std::to_string(expectedOf(i));
        // Addition would hide two terms that changed places.
        if (termsOf(*stepOf(architecture, path)) != termsOf(*mSteps[i]))
          return path + " gets its terms in another order from the file";
      }
    return "";
  }

private:
  using Undo = std::function<void()>;
  static constexpr size_t VALUES = 5, SUMS = 6;

  // Gives 1, 4, 16, 64 and 256. As long as no value counts more than three times, a sum tells
  // which ones it holds: 17 is the first and the third, and 18 has the first twice.
  static double valueAt(size_t i) { return 1 << 2 * i; }
  // The recursion ends because a source has a smaller index than its target. With 1 feeding the
  // first sum, and that sum and 4 feeding the second, the second is 5.
  double expectedOf(size_t step) const
  {
    if (step < VALUES)
      return valueAt(step);
    double sum = 0;
    for (const auto& [source, target] : mConnections)
      if (target == step)
        sum += expectedOf(source);
    return sum;
  }

  // The limit must not be 0. The list of groups keeps at least the root, which ungroup() leaves
  // alone, and rename() turns back when there is nothing to choose from.
  size_t below(size_t limit) { return mRandom() % limit; }
  GroupPtr anyGroup() { return mGroups[below(mGroups.size())]; }
  std::string newName() { return "n" + std::to_string(mRandom()); }

  Undo toggleConnection()
  {
    const size_t target = VALUES + below(SUMS), source = below(target); // only onward, so that there is no loop
    const std::set<std::pair<size_t, size_t>> connections = mConnections;
    if (mConnections.insert({source, target}).second)
      connect(mSteps[source], mSteps[target]);
    else
    {
      mConnections.erase({source, target});
      Group::disconnectAcrossGroups(mSteps[source]->getOutputSlot(source < VALUES ? "Gauss input" : "sum"),
                                    mSteps[target]->getInputSlot("terms"));
    }
    // Takes back the model only; the memento mends the real connection.
    return [=] { mConnections = connections; };
  }

  static std::list<ElementPtr> movableOf(const GroupPtr& group)
  {
    std::list<ElementPtr> elements;
    for (const auto& [name, element] : group->getElements())
      if (!group->hasConnector(name) && name != "default thread")
        elements.push_back(element);
    return elements;
  }

  // Leaves out a group that is the target or contains it, as it cannot go into itself. Of the
  // others about half stay, and possibly none.
  std::list<ElementPtr> anyOf(const GroupPtr& from, const GroupPtr& to)
  {
    std::list<ElementPtr> selection = movableOf(from);
    selection.remove_if([&](const ElementPtr& element) {
      const auto group = boost::dynamic_pointer_cast<Group>(element);
      return (group && (group == to || group->contains(to))) || below(2);
    });
    return selection;
  }

  Undo moveSelection()
  {
    const GroupPtr from = anyGroup(), to = anyGroup();
    const std::list<ElementPtr> selection = from == to ? std::list<ElementPtr>() : anyOf(from, to);
    to->add(selection);
    return [=] { from->add(selection); };
  }

  Undo group()
  {
    const GroupPtr from = anyGroup(), added = createGroup();
    const std::list<ElementPtr> selection = anyOf(from, added);
    from->add(added, newName());
    added->add(selection);
    mGroups.push_back(added);
    return [=] {
      from->add(selection);
      from->remove(added);
    };
  }

  Undo ungroup()
  {
    const GroupPtr group = anyGroup(), parent = group->getGroup();
    if (!parent)
      return [] {};
    const std::list<ElementPtr> elements = movableOf(group);
    parent->add(elements);
    parent->remove(group);
    mGroups.erase(std::find(mGroups.begin(), mGroups.end(), group));
    // The same group object returns, kept alive by this function, because older undo functions and
    // mementos still refer to it. It goes back before its elements do.
    return [=] {
      parent->add(group);
      group->add(elements);
    };
  }

  Undo prune()
  {
    anyGroup()->pruneUnusedConnectors();
    // The memento adds the pruned connectors again.
    return [] {};
  }

  Undo rename()
  {
    const std::list<ElementPtr> elements = movableOf(anyGroup());
    if (elements.empty())
      return [] {};
    const ElementPtr element = *std::next(elements.begin(), below(elements.size()));
    const std::string name = element->getName();
    element->setName(newName());
    return [=] { element->setName(name); };
  }

  Undo renameConnector()
  {
    const GroupPtr group = anyGroup();
    if (group->getConnectorMap().empty())
      return [] {};
    const auto [name, isInput] = *group->getConnectorMap().begin();
    const std::string renamed = newName();
    group->renameConnector(name, renamed, isInput);
    // The names from the structured binding need captures of their own, since the default capture
    // does not take them in C++17.
    return [=, name = name, isInput = isInput] { group->renameConnector(renamed, name, isInput); };
  }

  std::mt19937 mRandom;
  const GroupPtr root = createGroup();
  std::vector<GroupPtr> mGroups{root};
  std::vector<StepPtr> mSteps;
  // Source and target as indices into mSteps, at most one connection for each pair.
  std::set<std::pair<size_t, size_t>> mConnections;
  std::vector<std::function<std::string()>> mUndos;
};
}

TEST(ArchitectureEditing, keepsEveryConnectionAndCanBeUndone)
{
  for (unsigned int seed = 0; seed < 15; ++seed)
  {
    EditedArchitecture architecture(seed);
    for (int i = 0; i < 25; ++i)
    {
      architecture.edit();
      ASSERT_EQ("", architecture.findFault()) << "after edit " << i << " of architecture " << seed;
    }
    // Counts from 24 down to 0, so that the number in a message is that of the edit. Afterwards
    // the model is empty again and each sum must be 0.
    for (int i = 25; i-- > 0;)
      ASSERT_EQ("", architecture.undoLast()) << "after undoing edit " << i << " of architecture " << seed;
    ASSERT_EQ("", architecture.findFault()) << "after undoing all of architecture " << seed;
  }
}
