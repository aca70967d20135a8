/*
 * Checks ForceSimulation against the Fruchterman-Reingold layout of Boost. Both get the same tree,
 * area and number of points, and the two offsets of a point may add up to less than .01. The
 * layout begins at random places, so the comparison needs both sides to start from the same ones;
 * the generator here therefore keeps its default seed.
 */
#include "processing/gui/layout/ForceSimulation.h"

#include <boost/graph/adjacency_list.hpp>
#include <boost/graph/fruchterman_reingold.hpp>
#include <boost/graph/random_layout.hpp>
#include <boost/graph/topology.hpp>
#include <boost/random/linear_congruential.hpp>
#include <gtest/gtest.h>

using lirka::proc::gui::layout::ForceSimulation;

namespace
{
constexpr size_t COUNT = 100;

// Links each point to one with a smaller number, so that the 99 edges form one connected tree: 1
// hangs on 0, 2 on 14 / 11 = 1, 10 on 70 / 11 = 6.
std::vector<ForceSimulation::Edge> makeTree()
{
  std::vector<ForceSimulation::Edge> edges;
  for (size_t target = 1; target < COUNT; ++target)
    edges.push_back({target * 7 / 11, target});
  return edges;
}

/// What each pair costs is of no concern here.
std::vector<QPointF> simulatePlainly(const QRectF& area)
{
  using Graph = boost::adjacency_list<boost::listS, boost::vecS, boost::undirectedS>;
  using Topology = boost::rectangle_topology<boost::minstd_rand>;
  Graph graph(COUNT);
  for (const auto& [source, target] : makeTree())
    boost::add_edge(source, target, graph);
  boost::minstd_rand random;
  const Topology topology(random, area.left(), area.top(), area.right(), area.bottom());
  std::vector<Topology::point_type> points(COUNT);
  const auto places = boost::make_iterator_property_map(points.begin(), boost::get(boost::vertex_index, graph));
  boost::random_graph_layout(graph, places, topology);
  // Zero at a distance of 100 and positive on both sides of it, because of the square. The factor
  // 6 is also handed to ForceSimulation below.
  const auto attract = [](const Graph::edge_descriptor&, double k, double distance, const Graph&) {
    return 6 * std::pow(distance - 100, 2) / k;
  };
  boost::fruchterman_reingold_force_directed_layout(graph, places, topology, boost::attractive_force(attract));
  std::vector<QPointF> result;
  for (const auto& point : points)
    result.emplace_back(point[0], point[1]);
  return result;
}
}

TEST(ForceSimulation, givesTheSamePictureAsAPlainOne)
{
  // In a narrow area, many points lie nearly upon each other at first.
  for (const QRectF area : {QRectF(-1250, -600, 2500, 1200), QRectF(-2250, -3, 4500, 6)})
  {
    const std::vector<QPointF> expected = simulatePlainly(area);
    const std::vector<QPointF> found = ForceSimulation(COUNT, area, 6).run(makeTree());
    for (size_t i = 0; i < COUNT; ++i)
      EXPECT_LT((expected[i] - found[i]).manhattanLength(), .01) << i << " in an area as high as " << area.height();
  }
}
