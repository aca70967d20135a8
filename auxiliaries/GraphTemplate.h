#pragma once

#include <algorithm>
#include <boost/graph/adjacency_list.hpp>
#include <boost/graph/strong_components.hpp>
#include <boost/range/iterator_range.hpp>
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
  using Edges = std::vector<std::pair<Id, Id>>; // from the first to the second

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

  /// An edge that exists already is not doubled.
  void addEdge(Id source, Id target)
  {
    if (!boost::edge(source, target, mEdges).second)
      boost::add_edge(source, target, mEdges);
  }

  /// Leaves out those that lie in a loop, also if only all of them together close it.
  void addEdgesOutsideLoops(const Edges& edges)
  {
    if (edges.empty())
      return;
    Graph complete(mPayloads.size());
    for (Id node = 0; node < mPayloads.size(); ++node)
      for (const Id successor : successorsOf(node))
        boost::add_edge(node, successor, complete);
    for (const auto& [source, target] : edges)
      boost::add_edge(source, target, complete);
    std::vector<int> components(mPayloads.size());
    boost::strong_components(complete, components.data());
    for (const auto& [source, target] : edges)
      if (components[source] != components[target])
        addEdge(source, target);
  }

  /// The groups of two or more nodes that all lead to each other.
  std::vector<std::set<Payload>> getCycles() const
  {
    if (isWithoutLoops())
      return {};
    std::vector<int> components(mPayloads.size());
    std::vector<std::set<Payload>> members(boost::strong_components(mEdges, components.data()));
    for (Id node = 0; node < mPayloads.size(); ++node)
      members[components[node]].insert(mPayloads[node]);
    members.erase(std::remove_if(members.begin(), members.end(), [](const auto& set) { return set.size() < 2; }),
                  members.end());
    return members;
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

  /// The nodes that the start leads to, itself on level 0, each with the level of the longest path to it and after all
  /// of lower levels. Edges that close a loop do not count.
  std::vector<std::pair<unsigned int, Payload>> getLongestPathLevels(Id start) const
  {
    const std::vector<Id> order = finishingOrder(start);
    std::vector<size_t> position(mPayloads.size());
    for (size_t i = 0; i < order.size(); ++i)
      position[order[i]] = i;
    std::vector<unsigned int> levels(mPayloads.size(), 0);
    std::vector<std::pair<unsigned int, Payload>> result;
    for (auto node = order.rbegin(); node != order.rend(); ++node)
    {
      result.emplace_back(levels[*node], mPayloads[*node]);
      for (const Id successor : successorsOf(*node))
        if (position[successor] < position[*node]) // else the edge closes a loop
          levels[successor] = std::max(levels[successor], levels[*node] + 1);
    }
    std::stable_sort(result.begin(), result.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    return result;
  }

private:
  using Graph = boost::adjacency_list<boost::vecS, boost::vecS, boost::directedS>;

  auto successorsOf(Id node) const { return boost::make_iterator_range(boost::adjacent_vertices(node, mEdges)); }

  /// Much cheaper than looking for the loops, and nearly always true.
  bool isWithoutLoops() const
  {
    std::vector<size_t> entries(mPayloads.size(), 0); // from nodes that are not free yet
    for (Id node = 0; node < mPayloads.size(); ++node)
      for (const Id successor : successorsOf(node))
        ++entries[successor];
    std::vector<Id> free;
    for (Id node = 0; node < mPayloads.size(); ++node)
      if (entries[node] == 0)
        free.push_back(node);
    for (size_t i = 0; i < free.size(); ++i)
      for (const Id successor : successorsOf(free[i]))
        if (--entries[successor] == 0)
          free.push_back(successor);
    return free.size() == mPayloads.size();
  }

  /// Each reachable node after all that it leads to, but for those that lead back to it.
  std::vector<Id> finishingOrder(Id start) const
  {
    std::vector<bool> isSeen(mPayloads.size(), false);
    std::vector<Id> order;
    std::vector<std::pair<Id, boost::graph_traits<Graph>::adjacency_iterator>> path; // chains may be long: no recursion
    const auto open = [&](Id node) {
      isSeen[node] = true;
      path.emplace_back(node, successorsOf(node).begin());
    };
    open(start);
    while (!path.empty())
    {
      const Id node = path.back().first;
      if (path.back().second == successorsOf(node).end())
      {
        order.push_back(node);
        path.pop_back();
      }
      else if (const Id next = *path.back().second++; !isSeen[next])
        open(next);
    }
    return order;
  }

  std::map<Payload, Id> mIds;
  std::vector<Payload> mPayloads;
  Graph mEdges;
};
}
