#include "processing/gui/layout/ForceDirectedLayout.h"

#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/layout/moveApart.h"

#include <boost/graph/adjacency_list.hpp>
#include <boost/graph/fruchterman_reingold.hpp>
#include <boost/graph/random_layout.hpp>
#include <boost/graph/topology.hpp>
#include <boost/random/linear_congruential.hpp>
#include <cmath>

namespace lirka::proc::gui::layout
{
namespace
{
using Graph = boost::adjacency_list<boost::listS, boost::vecS, boost::undirectedS,
                                    boost::property<boost::vertex_name_t, std::string>>;
using Topology = boost::rectangle_topology<boost::minstd_rand>;
using Positions = std::vector<Topology::point_type>;

/// Only elements with connections get a vertex.
class ConnectionGraph
{
public:
  explicit ConnectionGraph(const proc::Group& group)
  {
    for (const auto& [name, element] : group.getElements())
      if (const auto connectable = boost::dynamic_pointer_cast<proc::Connectable>(element);
          connectable && connectable->hasSlotForRole(DataRole::OUTPUT))
        for (const DataSlotPtr& slot : connectable->getOrderedDataSlots(DataRole::OUTPUT))
          for (const DataConnectionPtr& connection : slot->getDataConnections())
            if (const ExternalDataPtr target = connection->lockTarget(); target && target->getParent() != name)
              addEdge(target->getParent(), name);
  }
  const Graph& get() const { return mGraph; }

private:
  void addEdge(const std::string& target, const std::string& source)
  {
    const size_t end = getVertex(target);
    boost::add_edge(getVertex(source), end, mGraph);
  }
  size_t getVertex(const std::string& name)
  {
    const auto known = mVertices.find(name);
    return known != mVertices.end() ? known->second : mVertices[name] = boost::add_vertex(name, mGraph);
  }

  Graph mGraph;
  std::map<std::string, size_t> mVertices;
};
}

void ForceDirectedLayout::setGroup(Group* group)
{
  Layout::setGroup(group);
  mSavedPositions.clear();
  for (const auto& [name, element] : group->getGroup()->getElements())
    if (const gui::Element* const item = group->getScene()->getGraphicsItemFor(element))
      mSavedPositions[name] = item->pos();
}

void ForceDirectedLayout::reset()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  for (const auto& [name, position] : mSavedPositions)
    if (mpGroup->getGroup()->contains(name))
      if (gui::Element* const item =
            mpGroup->getScene()->getGraphicsItemFor(mpGroup->getGroup()->getElement(GroupPath(name))))
        item->setPos(position);
}

void ForceDirectedLayout::arrange()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  const ConnectionGraph connections(*mpGroup->getGroup());
  const Graph& graph = connections.get();
  if (boost::num_vertices(graph) == 0)
    return;
  constexpr double WISHED_DISTANCE = 100;
  const double size = std::ceil(std::sqrt(mpGroup->getGroup()->getElements().size()));
  boost::minstd_rand random;
  const Topology area(random, -125 * size, -60 * size, 125 * size, 60 * size);
  Positions positions(boost::num_vertices(graph));
  const auto positionMap = boost::make_iterator_property_map(positions.begin(), boost::get(boost::vertex_index, graph));
  boost::random_graph_layout(graph, positionMap, area);
  const auto attract = [&](const Graph::edge_descriptor&, double k, double distance, const Graph&) {
    return mAttractionForceFactor * std::pow(distance - WISHED_DISTANCE, 2) / k;
  };
  boost::fruchterman_reingold_force_directed_layout(graph, positionMap, area, boost::attractive_force(attract));
  std::vector<gui::Element*> items;
  for (size_t i = 0; i < positions.size(); ++i)
    if (gui::Element* const item = mpGroup->getScene()->getGraphicsItemFor(
          mpGroup->getGroup()->getElement(GroupPath(boost::get(boost::vertex_name, graph, i)))))
    {
      item->setPos(positions[i][0], positions[i][1]);
      items.push_back(item);
    }
  moveGroupsApart(items);
}
}
