/*
 * Moves a link of parameters between two states, each with its place in the group's list, its
 * settings and its ends, or no state while the link is missing. The constructors describe the
 * states, and redo and undo pass them to exchange() in opposite order. Groups, owners and
 * parameters are found by path each time, while the link itself is kept as an object. Redo also
 * notes the target's value before the link can overwrite it, and undo writes it back.
 */
#include "processing/undoRedo/commands/ChangeLink.h"

#include "auxiliaries/ParameterLink.h"
#include "processing/gui/Scene.h"
#include "processing/keepParameterLinks.h"
#include "processing/undoRedo/ParameterSnapshot.h"

namespace lirka::proc::undoRedo::commands
{
namespace
{
// The pointer leads into the group's own list, so it must not be used once that entry is removed.
Group::ParameterLinkInfo* findLink(Group& group, const ChangeLink::LinkPtr& link)
{
  for (Group::ParameterLinkInfo& info : group.getParameterLinks())
    if (info.link == link)
      return &info;
  return nullptr;
}

// Tells the two cases of a null owner apart: the parameter is there if the group itself owns it,
// and null if the owner has gone.
struct Owned
{
  ElementPtr owner; // null for the group itself, as in its list of links
  lirka::aux::ParameterPtr parameter;
};

/// Without a parameter when its owner has gone
Owned find(const GroupPtr& group, const ChangeLink::End& end)
{
  if (end.element.empty())
    return {nullptr, findParameter(group, end.parameter)};
  const GroupPath path(end.element);
  const ElementPtr owner = group->nameExists(path) ? group->getElement(path) : nullptr;
  return {owner, owner ? findParameter(owner, end.parameter) : nullptr};
}
}

ChangeLink::ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link, const QString& text)
  : UndoCommand(scene),
    mRoot(Group::rootOf(group)),
    mGroupPath(gui::Scene::groupPathOf(group)),
    mLink(link)
{
  setText(text);
  const Group::ParameterLinkInfo* const info = findLink(*group, link);
  // A link without ends leaves mFormer unset, so giving it some counts as creating it, and undo
  // removes it.
  if (info && (link->getSource() || link->getTarget()))
    mFormer = describe(*info);
}

ChangeLink::ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link, const End& source,
                       const End& target)
  : ChangeLink(scene, group, link,
               QString::fromStdString("Linked parameter: " + target.element + "::" + target.parameter))
{
  // The link must be in the group's list already, since the result of the search is used
  // unchecked. Place and settings come from there, and the ends from the caller.
  mPresent = describe(*findLink(*group, link));
  mPresent->source = source;
  mPresent->target = target;
}

ChangeLink::ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link,
                       const lirka::aux::ConfigurationNode& formerSettings)
  : ChangeLink(scene, group, link, "Changed link of parameters")
{
  // The link has its new settings by now, so its description serves as the present state, and the
  // former one differs by its settings alone.
  mPresent = mFormer;
  if (mFormer)
    mFormer->settings = formerSettings;
}

ChangeLink::ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link)
  : ChangeLink(scene, group, link, "Removed link of parameters")
{}

lirka::aux::ConfigurationNode ChangeLink::settingsOf(const lirka::aux::ParameterLink& link)
{
  const lirka::aux::Configurable::CopyingScope copying;
  lirka::aux::ConfigurationNode settings;
  link.writeConfiguration(settings);
  return settings;
}

ChangeLink::State ChangeLink::describe(const Group::ParameterLinkInfo& info)
{
  // The place is the distance from the start of the list, so the third link has place 2.
  const auto& links = info.group.lock()->getParameterLinks();
  const auto isIt = [&](const auto& other) { return other.link == info.link; };
  const auto pathOr = [](const ElementPtr& element, const std::string& path) { return element ? path : ""; };
  return {static_cast<size_t>(std::distance(links.begin(), std::find_if(links.begin(), links.end(), isIt))),
          settingsOf(*info.link),
          {pathOr(info.sourceElement, info.getSourceElementPath()), info.getSourceParameterPath()},
          {pathOr(info.targetElement, info.getTargetElementPath()), info.getTargetParameterPath()}};
}

std::vector<std::string> ChangeLink::listRewired() const
{
  std::vector<std::string> paths;
  // Paths in the states start at the group, while these start at the root: element "b" in group
  // "a" becomes "a.b". Ends at the group itself are left out.
  for (const Presence& state : {mFormer, mPresent})
    if (state)
      for (const std::string& element : {state->source.element, state->target.element})
        if (!element.empty())
          paths.push_back(mGroupPath.empty() ? element : mGroupPath + "." + element);
  return paths;
}

void ChangeLink::runWhole(const std::function<void()>& edit)
{
  // The whole edit runs inside the exchange, so that it covers the target's value as well as the
  // link. Without a root it runs plainly.
  if (const GroupPtr root = mRoot.lock())
    mForgotten.exchange(root, edit);
  else
    edit();
}

void ChangeLink::redoAction()
{
  // This must come before the exchange, after which the link may have changed the target.
  if (const lirka::aux::ParameterPtr target = findTarget())
    mTargetBefore = valueOf(*lirka::aux::LastingValue::of(target)); // rather than what it is for a trial
  exchange(mFormer, mPresent);
}

void ChangeLink::undoAction()
{
  // The link is taken back first, so that it does not drive the target while the old value is
  // written.
  exchange(mPresent, mFormer);
  const lirka::aux::ParameterPtr target = findTarget();
  // If the former link has the same target, that link determines the value. Otherwise a target
  // that was 2 and became 5 through the link returns to 2.
  const bool isLinkedStill = mFormer && mPresent && mFormer->target == mPresent->target;
  if (!target || isLinkedStill || valueOf(*target) == mTargetBefore)
    return;
  target->readFromNode(mTargetBefore); // now, so that lines find the slots that depend on it
  target->emitChangedSignal();
}

/// Null when it has gone
GroupPtr ChangeLink::findGroup() const
{
  const GroupPtr root = mRoot.lock();
  if (!root || mGroupPath.empty())
    return root;
  return root->nameExists(GroupPath(mGroupPath)) ? root->getElementAs<Group>(GroupPath(mGroupPath)) : nullptr;
}

lirka::aux::ParameterPtr ChangeLink::findTarget() const
{
  const GroupPtr group = findGroup();
  return group && mPresent ? find(group, mPresent->target).parameter : nullptr;
}

void ChangeLink::exchange(const Presence& from, const Presence& to)
{
  const GroupPtr group = findGroup();
  if (!group)
    return;
  // The link has to be identified before the searches below, which compare pointers.
  adoptReturned(*group, from);
  if (to)
    return show(group, *to);
  if (findLink(*group, mLink))
    group->removeParameterLink(mLink);
  // Other edits may still know it. Without its ends it would be no link to them, so those of deleted steps stay.
  if (from && (find(group, from->source).parameter || find(group, from->target).parameter))
    mLink->unlink();
  setObsolete(!from); // It had no ends.
}

/// A group that was deleted has come back with links of its own.
void ChangeLink::adoptReturned(Group& group, const Presence& state)
{
  // As long as the group still lists the known link, no other one is adopted, even if it looks the
  // same.
  if (!state || findLink(group, mLink))
    return;
  // Place, settings and both ends must agree. Since places differ within a list, at most one link
  // matches.
  for (const Group::ParameterLinkInfo& info : group.getParameterLinks())
    if (describe(info) == *state)
      mLink = info.link;
}

void ChangeLink::show(const GroupPtr& group, const State& state) const
{
  std::list<Group::ParameterLinkInfo>& links = group->getParameterLinks();
  if (!findLink(*group, mLink))
  {
    group->addParameterLink(nullptr, nullptr, mLink);
    // The new entry is at the end and moves to its former place. With four links after the
    // addition, place 1 makes it the second; a place of 3 or more leaves it last. Splicing moves
    // the entry without copying it.
    links.splice(std::next(links.begin(), std::min(state.place, links.size() - 1)), links, std::prev(links.end()));
  }
  if (settingsOf(*mLink) != state.settings)
    mLink->readConfiguration(state.settings);
  Group::ParameterLinkInfo& info = *findLink(*group, mLink);
  const State present = describe(info);
  // With the same ends, it is enough to let the target follow the source under the settings just
  // read.
  if (present.source == state.source && present.target == state.target)
    return mLink->callSourceChanged();
  const Owned source = find(group, state.source), target = find(group, state.target);
  // Both parameters must be there, or the link object is left with the ends it has.
  if (source.parameter && target.parameter)
    mLink->setLinkedParameters(source.parameter, target.parameter);
  // The list entry needs its owners as well, since describe() takes a null owner for the group
  // itself.
  info.sourceElement = source.owner;
  info.targetElement = target.owner;
}
}
