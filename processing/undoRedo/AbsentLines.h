#pragma once

#include "processing/pointers.h"

#include <boost/noncopyable.hpp>
#include <functional>
#include <set>
#include <string>
#include <vector>

namespace lirka::proc::undoRedo
{
/// Lines that are missing only for a while, such as for a trial in which their step lacks the slot. As long as one
/// lives, edits count its lines among those that they find. For the thread of the architecture.
class AbsentLines : boost::noncopyable
{
public:
  struct Line
  {
    ConnectablePtr source, target; // Users may rename or move them meanwhile.
    std::string output, input;
    size_t place; // among those of the group

    /// Null when it is missing.
    DataConnectionPtr find() const;
  };
  using Lines = std::vector<Line>;

  AbsentLines();
  ~AbsentLines();

  /// Runs a change by which some may go.
  static void cut(const std::function<void()>& change);
  /// Whether what goes now comes back.
  static bool areBeingCut();
  /// In the order of their places
  static Lines listLinesOf(const std::set<ElementPtr>& elements);
  /// Adds those that are missing now.
  void addMissing(const Lines& former);
  /// Except those whose ends users have deleted.
  void restore();

  /// Of all that live, where both ends lie in one group
  static Lines listAll();

private:
  Lines mLines;
};
}
