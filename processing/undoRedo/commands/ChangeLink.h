#pragma once

#include "processing/Group.h"
#include "processing/undoRedo/ForgottenMemory.h"
#include "processing/undoRedo/UndoCommand.h"

#include <optional>

namespace lirka::proc::undoRedo::commands
{
/// Links parameters, or changes or removes such a link. What the target was before comes back, too, with what steps had
/// learned until they followed the link.
class ChangeLink : public UndoCommand
{
public:
  using LinkPtr = boost::shared_ptr<lirka::aux::ParameterLink>;

  struct End
  {
    bool operator==(const End& other) const { return element == other.element && parameter == other.parameter; }

    std::string element; // by its path in the group; empty for the group itself
    std::string parameter;
  };
  /// Gives it these ends. A new link without any is no edit yet.
  ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link, const End& source, const End& target);
  /// For one whose settings users have changed already
  ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link,
             const lirka::aux::ConfigurationNode& formerSettings);
  /// Removes it.
  ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link);

  static lirka::aux::ConfigurationNode settingsOf(const lirka::aux::ParameterLink& link);

private:
  struct State
  {
    bool operator==(const State& other) const
    {
      return place == other.place && settings == other.settings && source == other.source && target == other.target;
    }

    size_t place; // among the links of the group
    lirka::aux::ConfigurationNode settings;
    End source, target;
  };
  using Presence = std::optional<State>; // none while the link is missing

  ChangeLink(gui::Scene* scene, const GroupPtr& group, const LinkPtr& link, const QString& text);
  static State describe(const Group::ParameterLinkInfo& info);
  void redoAction() override;
  void undoAction() override;
  void runWhole(const std::function<void()>& edit) override;
  std::vector<std::string> listRewired() const override;
  std::vector<std::string> listChanged() const override { return listRewired(); }
  GroupPtr findGroup() const;
  /// Of the new link; null without one
  lirka::aux::ParameterPtr findTarget() const;
  void exchange(const Presence& from, const Presence& to);
  void adoptReturned(Group& group, const Presence& state);
  void show(const GroupPtr& group, const State& state) const;

  const GroupWeakPtr mRoot;
  const std::string mGroupPath;
  LinkPtr mLink;
  Presence mFormer, mPresent;
  lirka::aux::ConfigurationNode mTargetBefore; // what the parameter was
  ForgottenMemory mForgotten;
};
}
