#include "tests/processing/groups.h"

#include <random>

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace
{
/// An architecture of values and sums in nested groups that is edited at random, beside a plain list of who feeds whom.
class EditedArchitecture
{
public:
  explicit EditedArchitecture(unsigned int seed) : mRandom(seed)
  {
    for (const char* name : {"g0", "g1", "g2", "g3"})
      mGroups.push_back(addGroup(anyGroup(), name));
    for (size_t i = 0; i < VALUES; ++i)
      mSteps.push_back(addValue(anyGroup(), "v" + std::to_string(i), valueAt(i)));
    for (size_t i = 0; i < SUMS; ++i)
      mSteps.push_back(addSum(anyGroup(), "s" + std::to_string(i)));
  }

  void edit()
  {
    const size_t kind = below(8);
    if (kind < 3)
      toggleConnection();
    else if (kind < 6)
      moveSelection();
    else if (kind == 6)
      anyGroup()->pruneUnusedConnectors();
    else
      renameConnector();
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
        const double value = std::max(valueOf(stepOf(architecture, path)), 0.);
        if (value != expectedOf(i))
          return path + " is " + std::to_string(value) + ", not " + std::to_string(expectedOf(i));
      }
    return "";
  }

private:
  static constexpr size_t VALUES = 5, SUMS = 6;

  static double valueAt(size_t i) { return 1 << 2 * i; }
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

  size_t below(size_t limit) { return mRandom() % limit; }
  GroupPtr anyGroup() { return mGroups[below(mGroups.size())]; }

  void toggleConnection()
  {
    const size_t target = VALUES + below(SUMS), source = below(target); // only onward, so that there is no loop
    if (mConnections.insert({source, target}).second)
      return connect(mSteps[source], mSteps[target]);
    mConnections.erase({source, target});
    Group::disconnectAcrossGroups(mSteps[source]->getOutputSlot(source < VALUES ? "Gauss input" : "sum"),
                                  mSteps[target]->getInputSlot("terms"));
  }

  void moveSelection()
  {
    const GroupPtr from = anyGroup(), to = anyGroup();
    std::list<ElementPtr> selection;
    for (const auto& [name, element] : from->getElements())
    {
      const auto group = boost::dynamic_pointer_cast<Group>(element);
      const bool wouldHoldItself = group && (group == to || group->contains(to));
      if (from != to && !from->hasConnector(name) && !wouldHoldItself && below(2))
        selection.push_back(element);
    }
    to->add(selection);
  }

  void renameConnector()
  {
    const GroupPtr group = anyGroup();
    const std::map<std::string, bool> connectors = group->getConnectorMap();
    if (!connectors.empty())
      group->renameConnector(connectors.begin()->first, "c" + std::to_string(mRandom()), connectors.begin()->second);
  }

  std::mt19937 mRandom;
  const GroupPtr root = createGroup();
  std::vector<GroupPtr> mGroups{root};
  std::vector<StepPtr> mSteps;
  std::set<std::pair<size_t, size_t>> mConnections;
};
}

TEST(ArchitectureEditing, keepsEveryConnection)
{
  for (unsigned int seed = 0; seed < 15; ++seed)
  {
    EditedArchitecture architecture(seed);
    for (int i = 0; i < 25; ++i)
    {
      architecture.edit();
      ASSERT_EQ("", architecture.findFault()) << "after edit " << i << " of architecture " << seed;
    }
  }
}
