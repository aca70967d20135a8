#pragma once

#include "processing/pointers.h"
#include "processing/undoRedo/ParameterSnapshot.h"

#include <functional>

namespace lirka::proc::undoRedo
{
/// What the parameters of elements were before these adapted to an edit of others: a projection, say, forgets its
/// mapping when it gets another number of dimensions.
class Receivers
{
public:
  Receivers() = default;
  /// Runs the edit, which may give other paths to the elements with these full paths. Those that are sure to change are
  /// looked at before it begins, since they may adapt to their own new parameters only in its middle.
  Receivers(const GroupPtr& root, const std::vector<std::string>& elementPaths,
            const std::vector<std::string>& changingPaths, const std::function<void()>& edit);

  /// Adds what has adapted only to a later edit, when both are taken back at once.
  void complete(const Receivers& later);
  /// For whoever knows better what has become of these elements.
  void forget(const std::vector<std::string>& paths);
  void restore(const GroupPtr& root) const;
  std::vector<std::string> listPaths() const;
  /// As that of the snapshots, for what has adapted.
  std::vector<std::unique_ptr<lirka::aux::LastingValue>> keepInFiles(const GroupPtr& root) const;

private:
  struct Entry
  {
    std::string path;       // the former full one
    ElementWeakPtr element; // Users may have renamed or moved it since, or another one may have taken its place.
    ParameterSnapshot before;

    ElementPtr find(const GroupPtr& root) const;
  };

  std::vector<Entry> mEntries; // in the order of adapting
};
}
