/*
 * Turns the connections of a group into a graph, lets ForceSimulation place its vertices, then
 * pushes the items apart and below whatever keeps its place. The simulation knows only indices, so
 * the order of the names ties each point to its element. setGroup() has to come first, since it
 * also saves the places to which reset() returns, while isAsArranged() compares with what the last
 * arrange() left.
 */
#include "processing/gui/layout/ForceDirectedLayout.h"

#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/layout/ForceSimulation.h"
#include "processing/gui/layout/moveApart.h"

#include <cmath>
#include <set>

namespace lirka::proc::gui::layout
{
namespace
{
/// Only elements with connections are points of it.
class ConnectionGraph
{
public:
  explicit ConnectionGraph(const proc::Group& group)
  {
    // Outputs alone are followed, so a connection is met at its source. One whose target has gone,
    // or which leads back to the same element, adds nothing.
    for (const auto& [name, element] : group.getElements())
      if (const auto connectable = boost::dynamic_pointer_cast<proc::Connectable>(element);
          connectable && connectable->hasSlotForRole(DataRole::OUTPUT))
        for (const DataSlotPtr& slot : connectable->getOrderedDataSlots(DataRole::OUTPUT))
          for (const DataConnectionPtr& connection : slot->getDataConnections())
            if (const ExternalDataPtr target = connection->lockTarget(); target && target->getParent() != name)
              addEdge(target->getParent(), name);
  }
  const std::vector<std::string>& getNames() const { return mNames; }
  const std::vector<ForceSimulation::Edge>& getEdges() const { return mEdges; }

private:
  void addEdge(const std::string& target, const std::string& source)
  {
    // The target gets its index first: if A feeds B in the first edge, B becomes 0, A becomes 1
    // and the edge is {1, 0}. The index also decides at which random place a point begins.
    const size_t end = getVertex(target);
    mEdges.push_back({getVertex(source), end});
  }
  size_t getVertex(const std::string& name)
  {
    // A known name keeps its index, a new one gets the next free index, so mNames[i] stays the
    // name of vertex i.
    const auto [entry, isNew] = mVertices.try_emplace(name, mNames.size());
    if (isNew)
      mNames.push_back(name);
    return entry->second;
  }

  std::vector<std::string> mNames;
  std::vector<ForceSimulation::Edge> mEdges;
  std::map<std::string, size_t> mVertices;
};

/// What stays where users have put it. Elements without a place lie at the origin.
std::vector<Element*> findOthers(const Group& group, const std::vector<Element*>& arranged)
{
  const std::set<Element*> known(arranged.begin(), arranged.end());
  std::vector<Element*> others;
  for (const auto& [name, element] : group.getGroup()->getElements())
    if (Element* const item = group.getScene()->getGraphicsItemFor(element))
      if (!known.count(item) && item->isVisible() && !item->pos().isNull())
        others.push_back(item);
  return others;
}
}

void ForceDirectedLayout::setGroup(Group* group)
{
  Layout::setGroup(group);
  mSavedPositions = listPlaces(*group);
}

void ForceDirectedLayout::reset()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  putBack(*mpGroup, mSavedPositions);
}

void ForceDirectedLayout::arrange()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  // Must be listed before anything moves, since the drag nodes follow by the difference.
  const Places formerPlaces = listPlaces(*mpGroup);
  arrangeConnected();
  bringNodesAlong(*mpGroup, formerPlaces);
  mArrangedPositions = listPlaces(*mpGroup);
}

// Also false once an item has come or gone, as the maps then differ in their keys.
bool ForceDirectedLayout::isAsArranged() const { return mArrangedPositions == listPlaces(*mpGroup); }

void ForceDirectedLayout::arrangeConnected()
{
  const ConnectionGraph connections(*mpGroup->getGroup());
  const std::vector<std::string>& names = connections.getNames();
  if (names.empty())
    return;
  // Unconnected elements count too. With 10 elements, 3.16 is rounded up to 4, and the area
  // reaches from -500 to 500 across and from -240 to 240 down.
  const double size = std::ceil(std::sqrt(mpGroup->getGroup()->getElements().size()));
  ForceSimulation simulation(names.size(), {-125 * size, -60 * size, 250 * size, 120 * size}, mAttractionForceFactor);
  const std::vector<QPointF>& places = simulation.run(connections.getEdges());
  std::vector<gui::Element*> items;
  for (size_t i = 0; i < names.size(); ++i)
    if (gui::Element* const item =
          mpGroup->getScene()->getGraphicsItemFor(mpGroup->getGroup()->getElement(GroupPath(names[i]))))
    {
      item->setPos(places[i]);
      items.push_back(item);
    }
  // The order matters: moveBelow() shifts the items as one block and so keeps these gaps, while
  // spreading them afterwards could push some onto the others again.
  moveApart(items);
  moveBelow(findOthers(*mpGroup, items), items);
}
}
