/*
 * Finds parameters by their paths and leads links to the objects that stand there after a change.
 * Both keepParameterLinks() and findLinksOf() work on the list from collectEnds(), which has two
 * entries for each link, one per end, from a group and its inner groups.
 */
#include "processing/keepParameterLinks.h"

#include "auxiliaries/Exceptions.h"
#include "processing/Group.h"

namespace lirka::proc
{
aux::ParameterPtr findParameter(const ElementPtr& element, const std::string& path)
try
{
  return element->getParameter(element->renewPath(path));
}
catch (const aux::ExceptionBase&)
{
  return {};
}

namespace
{
using aux::ParameterLink;
using SetEnd = void (ParameterLink::*)(const aux::ParameterPtr&);

/// One end of a link, and the way to its parameter.
struct End
{
  void restore() const
  {
    const aux::ParameterPtr present = findParameter(element, path);
    // The setter runs in the thread of the link, perhaps only after this End is gone, so the
    // function holds its own copies.
    if (present && present != former && present->canCopyFrom(former)) // An object of another class may differ.
      QMetaObject::invokeMethod(link.get(), [link = link, set = set, present] { (link.get()->*set)(present); });
  }

  boost::shared_ptr<ParameterLink> link;
  SetEnd set;
  aux::ParameterPtr former;
  ElementPtr element;
  std::string path;
};

void collectEnds(const GroupPtr& group, std::vector<End>& ends)
{
  for (const Group::ParameterLinkInfo& info : group->getParameterLinks())
  {
    // A link end without an element belongs to a parameter of the group itself.
    const auto elementOr = [&](const ElementPtr& element) { return element ? element : ElementPtr(group); };
    ends.push_back({info.link, &ParameterLink::setSource, info.link->getSource(), elementOr(info.sourceElement),
                    info.getSourceParameterPath()});
    ends.push_back({info.link, &ParameterLink::setTarget, info.link->getTarget(), elementOr(info.targetElement),
                    info.getTargetParameterPath()});
  }
  for (const GroupPtr& inner : group->findAll<Group>())
    collectEnds(inner, ends);
}
}

std::set<aux::ParameterLinkPtr> findLinksOf(const aux::ParameterPtr& parameter, const GroupPtr& group)
{
  std::vector<End> ends;
  if (group)
    collectEnds(group, ends);
  std::set<aux::ParameterPtr> reached = {parameter};
  std::set<aux::ParameterLinkPtr> links;
  // Passes repeat until one adds no parameter, and links count in both directions. With links A to
  // B and B to C, listed so, a search from C finds B in the first pass and A in the second.
  for (size_t former = 0; former < reached.size();)
  {
    former = reached.size();
    for (const End& end : ends)
      if (const auto source = end.link->getSource(), target = end.link->getTarget();
          source && target && reached.count(end.former) > 0)
      {
        links.insert(end.link);
        reached.insert({source, target});
      }
  }
  return links;
}

void keepParameterLinks(const GroupPtr& group, const std::function<void()>& change)
{
  GroupPtr root = group; // Links lie in any group that holds both of their ends.
  while (const GroupPtr outer = root->getGroup())
    root = outer;
  // The list owns the former parameters, so none of them dies during the change and comparing
  // pointers afterwards is reliable.
  std::vector<End> ends;
  collectEnds(root, ends);
  change();
  for (const End& end : ends)
    end.restore();
}
}
