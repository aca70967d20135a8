#pragma once

#include "processing/Group.h"
#include "units/Units.h"

#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

namespace lirka::aux
{
class ParameterLink;
}

namespace lirka::proc::undoRedo
{
/// What joins some elements, and all inside them, with the architecture: data connections, triggers, connectors,
/// parameter links and recordings, with the places that files keep of them. Edits look at it before they change the
/// elements, and put it back when they are undone; by then the elements may be new ones of the same names.
class Wiring
{
public:
  Wiring() = default;
  /// By full paths; those that name nothing are left out.
  Wiring(const GroupPtr& root, const std::vector<std::string>& elementPaths);

  /// Touches only what differs, so that nothing else stops.
  void restore(const GroupPtr& root) const;
  /// For whoever has put back lost lines: only the recordings, and the order in which steps compute.
  void restoreRecordingsAndOrder(const GroupPtr& root) const;

private:
  using Elements = std::set<const Element*>;
  struct Line
  {
    std::string group, source, target; // the ends within the group, as "element.slot"
    size_t place;

    bool isSameAs(const Line& other) const
    {
      return std::tie(group, source, target) == std::tie(other.group, other.source, other.target);
    }
  };
  struct Listener
  {
    std::string trigger, listener;
    size_t place;
  };
  struct LinkEnd
  {
    bool exists; // else users had deleted its element before
    std::string element, parameter;
  };
  struct Link
  {
    std::string group;
    LinkEnd source, target;
    boost::shared_ptr<lirka::aux::ParameterLink> link;
    GroupWeakPtr formerGroup; // which may have been deleted and come back since
    size_t place;

    /// How sure it is the same one, in a group that has come back; 0 when it is another one.
    int likenessTo(const Link& former) const;
  };

  static void collect(const ElementPtr& element, Elements& elements, std::set<GroupPtr>& groups);
  void noteLines(const GroupPtr& group, const std::set<DataConnectionPtr>& chosen);
  void noteAbsentLines(const GroupPtr& root);
  void noteFormerLines(const GroupPtr& group);
  void noteListeners(const GroupPtr& group, const Elements& elements, const std::set<const Triggerable*>& chosen);
  void noteFollowers(const std::set<DataConnectionPtr>& connections);
  void noteLinks(const GroupPtr& group, const Elements& elements);
  static Link describe(const Group::ParameterLinkInfo& info, size_t place);
  void noteRecordings(const GroupPtr& root, const std::vector<std::string>& elementPaths);

  void dropOtherConnectors(const GroupPtr& root) const;
  void restoreMissing(const GroupPtr& root) const;
  void restoreConnectors(const GroupPtr& root) const;
  void dropOtherLines(const GroupPtr& root) const;
  /// Returns whether all were in their places already.
  bool restoreLines(const GroupPtr& root) const;
  void restoreFormerLines(const GroupPtr& root) const;
  void restoreFollowers(const GroupPtr& root) const;
  bool restoreListeners(const GroupPtr& root) const;
  void restoreLinks(const GroupPtr& root) const;
  static Group::ParameterLinkInfo* findLink(const GroupPtr& root, Group& group, const Link& entry);
  void restoreRecordings(const GroupPtr& root) const;

  std::vector<std::string> mElementPaths;
  std::map<std::string, std::map<std::string, bool>> mConnectors; // of each group: whether they are inputs
  std::vector<Line> mLines;
  std::vector<Line> mFormerLines; // which steps of robots keep for another component
  std::vector<Listener> mListeners;
  std::vector<Listener> mFollowers; // of steps, whose order tells where a chain begins that leads back into itself
  std::vector<Link> mLinks;
  std::map<std::string, unit::Time> mRecordings;
};
}
