#pragma once

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
/// An optional part of a file: empty when it is missing. The key may hold dots.
inline const boost::property_tree::ptree& partOf(const boost::property_tree::ptree& node, const std::string& key)
{
  static const boost::property_tree::ptree NOTHING;
  const auto part = node.find(key);
  return part == node.not_found() ? NOTHING : part->second;
}

/// The same for who writes it: adds a part that is missing.
inline boost::property_tree::ptree& retrievePart(boost::property_tree::ptree& node, const std::string& key)
{
  const auto part = node.find(key);
  return part == node.not_found() ? node.push_back({key, {}})->second : part->second;
}
}
