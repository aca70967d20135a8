#pragma once

#include <boost/property_tree/ptree_fwd.hpp>

namespace lirka::aux
{
class Parameter;

/// For parameters that hold lists: a text in their place gives an empty one, which nobody would notice otherwise.
/// Returns whether there is one.
bool warnOfTextForList(const Parameter& parameter, const boost::property_tree::ptree& node);
}
