#pragma once

#include "auxiliaries/ParameterLink.h"
#include "processing/pointers.h"

#include <functional>
#include <set>

namespace lirka::proc
{
/// For changes that read elements anew and so exchange the objects in their parameters, such as kernels. What links a
/// parameter of such an object goes on with the one that has taken its place.
void keepParameterLinks(const GroupPtr& group, const std::function<void()>& change);

/// All links in the group by which a change of the parameter goes on to others. For the thread that edits these.
std::set<aux::ParameterLinkPtr> findLinksOf(const aux::ParameterPtr& parameter, const GroupPtr& group);

/// Null where users had not chosen one yet, or have taken it away since. Former names count, too: files hold them.
aux::ParameterPtr findParameter(const ElementPtr& element, const std::string& path);
}
