/*
 * Lists the keys of a map; std::map keeps them sorted, so nothing is sorted here.
 */
#pragma once

#include <map>
#include <string>
#include <vector>

namespace lirka::dev
{
/// In alphabetical order.
template<class Value> std::vector<std::string> namesIn(const std::map<std::string, Value>& map)
{
  std::vector<std::string> names;
  for (const auto& entry : map)
    names.push_back(entry.first);
  return names;
}
}
