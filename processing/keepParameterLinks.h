#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/pointers.h"

#include <functional>
#include <set>

namespace lirka::proc
{
/// For changes that read elements anew and so exchange the objects in their parameters, such as kernels. What links a
/// parameter of such an object goes on with the one that has taken its place.
void keepParameterLinks(const GroupPtr& group, const std::function<void()>& change);

/// All that a change of the parameter reaches by links in the group, with itself. For the thread that edits these.
std::set<aux::ParameterPtr> findLinkedParameters(const GroupPtr& group, const aux::ParameterPtr& parameter);

/// Null where users had not chosen one yet, or have taken it away since.
aux::ParameterPtr findParameter(const ElementPtr& element, const std::string& path);
}
