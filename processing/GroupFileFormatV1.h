#pragma once

#include "processing/pointers.h"

#include <boost/property_tree/ptree_fwd.hpp>
#include <string>
#include <vector>

namespace lirka::proc
{
/// The JSON form of a group. Reading goes on past every bad entry and collects what was wrong with it.
class GroupFileFormatV1
{
public:
  using Errors = std::vector<std::string>;

  void read(GroupPtr group, const aux::ConfigurationNode& node, Errors& errors);
  void write(ConstGroupPtr group, aux::ConfigurationNode& node);
};
}
