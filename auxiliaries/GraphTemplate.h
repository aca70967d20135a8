#pragma once

#include <algorithm>
#include <boost/graph/adjacency_list.hpp>
#include <boost/graph/strong_components.hpp>
#include <map>
#include <set>
#include <vector>

namespace lirka::aux
{
/// A directed graph whose nodes are found by what they stand for. Ids count from 0 in the order of creation.
template<class Payload> class GraphTemplate
{
public:
  using Id = size_t;

  bool hasNode(const Payload& payload) const { return mIds.count(payload) > 0; }

  /// The node of the payload, which is created if there is none.
  Id addNode(const Payload& payload)
  {
    const auto [entry, isNew] = mIds.emplace(payload, mPayloads.size());
    if (isNew)
    {
      mPayloads.push_back(payload);
      boost::add_vertex(mEdges);
    }
    return entry->second;
  }

  const Payload& getPayload(Id node) const { return mPayloads[node]; }

  /// An edge that exists already is not doubled.
  void addEdge(Id source, Id target)
  {
    if (!boost::edge(source, target, mEdges).second)
      boost::add_edge(source, target, mEdges);
  }

  /// The groups of two or more nodes that all lead to each other.
  std::vector<std::set<Payload>> getCycles() const
  {
    std::vector<int> components(mPayloads.size());
    std::vector<int> sizes(boost::strong_components(mEdges, components.data()));
    for (const int component : components)
      ++sizes[component];
    std::map<int, std::set<Payload>> members;
    for (Id node = 0; node < mPayloads.size(); ++node)
      if (sizes[components[node]] > 1)
        members[components[node]].insert(mPayloads[node]);
    std::vector<std::set<Payload>> cycles;
    for (auto& [component, cycle] : members)
      cycles.push_back(std::move(cycle));
    return cycles;
  }

  /// Whether an edge leads from outside into the nodes.
  bool isEntered(const std::set<Payload>& nodes) const
  {
    const auto edges = boost::edges(mEdges);
    return std::any_of(edges.first, edges.second, [&](const auto& edge) {
      return nodes.count(mPayloads[boost::target(edge, mEdges)]) > 0
             && nodes.count(mPayloads[boost::source(edge, mEdges)]) == 0;
    });
  }

  /// The nodes that the start leads to, itself on level 0, each on the level of the longest path to it.
  /// Edges that close a loop do not count.
  std::vector<std::vector<Payload>> getLongestPathLevels(Id start) const
  {
    std::vector<std::vector<Id>> successors(mPayloads.size());
    std::vector<Id> order = topologicalOrder(start, successors);
    std::vector<size_t> levels(mPayloads.size(), 0);
    std::vector<std::vector<Payload>> result;
    for (auto node = order.rbegin(); node != order.rend(); ++node)
    {
      if (result.size() <= levels[*node])
        result.resize(levels[*node] + 1);
      result[levels[*node]].push_back(mPayloads[*node]);
      for (const Id successor : successors[*node])
        levels[successor] = std::max(levels[successor], levels[*node] + 1);
    }
    return result;
  }

private:
  using Edges = boost::adjacency_list<boost::vecS, boost::vecS, boost::directedS>;

  /// Each reachable node after all that it leads to; fills in the edges that close no loop.
  std::vector<Id> topologicalOrder(Id start, std::vector<std::vector<Id>>& successors) const
  {
    enum Mark
    {
      UNSEEN,
      OPEN,
      DONE
    };
    std::vector<Mark> marks(mPayloads.size(), UNSEEN);
    std::vector<Id> order;
    std::vector<std::pair<Id, boost::graph_traits<Edges>::adjacency_iterator>> path; // chains may be long: no recursion
    const auto open = [&](Id node) {
      marks[node] = OPEN;
      path.emplace_back(node, boost::adjacent_vertices(node, mEdges).first);
    };
    open(start);
    while (!path.empty())
    {
      const Id node = path.back().first;
      if (path.back().second == boost::adjacent_vertices(node, mEdges).second)
      {
        marks[node] = DONE;
        order.push_back(node);
        path.pop_back();
        continue;
      }
      const Id next = *path.back().second++;
      if (marks[next] == OPEN)
        continue;
      successors[node].push_back(next);
      if (marks[next] == UNSEEN)
        open(next);
    }
    return order;
  }

  std::map<Payload, Id> mIds;
  std::vector<Payload> mPayloads;
  Edges mEdges;
};
}
