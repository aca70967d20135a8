/*
 * Lets the parameter write into a scratch node and returns its first child, without the name.
 */
#include "auxiliaries/storedValueOf.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
ConfigurationNode storedValueOf(const Parameter& parameter)
{
  ConfigurationNode node;
  parameter.writeToNode(node);
  return node.empty() ? node : node.front().second;
}
}
