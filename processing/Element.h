#pragma once

#include "auxiliaries/NamedConfigurable.h"
#include "processing/pointers.h"
#include "units/Units.h"

#include <atomic>
#include <set>
#include <vector>

namespace lirka::proc
{
/// Base of every named object that an architecture holds. The group that holds it owns it; the element refers back
/// weakly. Names hold no "." and are unique among the elements and connectors of a group.
class Element : public virtual aux::NamedConfigurable
{
public:
  Element();

  /// Null when the element belongs to no group.
  GroupPtr getGroup();
  ConstGroupPtr getGroup() const;
  /// Only a group that takes the element calls this.
  void setGroup(GroupPtr group);
  /// Whether the element lies in a group that is being destroyed.
  bool isGroupEnding() const;
  /// The names from below the root group down to the element, joined by ".".
  std::string getFullPath() const;

  /// Both copy everything but the name, between elements of exactly the same class.
  void copyFrom(aux::ConstConfigurablePtr other) override;
  void copyTo(aux::ConfigurablePtr other) const override;

  /// Recomputes the triggering orders below the element; the set holds the triggers that are done.
  virtual void updateTriggerChains(std::set<Trigger*>&) {}
  virtual void callReset() { reset(); }
  /// Called once the architecture that holds the element has been read.
  virtual void afterArchitectureLoaded() {}

protected:
  aux::Connection connectToGroupChanged(const aux::Callback<>& slot) { return mGroupChangedSignal.connect(slot); }
  void validateNameStringFormat(const std::string& name) const;
  // The log shows the element's path with the message. The source names the operation that reports; filters use it.
  void logWarning(const std::string& message, const std::string& source) const;
  void logError(const std::string& message, const std::string& source) const;

private:
  friend class Group;

  virtual void validateName(const std::string& name) const;
  virtual void reset() {}

  struct Recording
  {
    DataSlotPtr slot;
    unit::Time interval;
  };

  GroupWeakPtr mGroup;
  std::string mListedName;                 // by which the group finds the element, also while that is being renamed
  std::vector<Recording> mEndedRecordings; // of the element and of all inside it, which go on in its next group
  // The group that hears of the element's states. It is not kept alive, so that none can end on a thread that computes.
  std::atomic<Group*> mFollowingGroup{nullptr};
  aux::LazySignal<void()> mGroupChangedSignal;
};
}
