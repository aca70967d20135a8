#pragma once

#include "processing/pointers.h"
#include "processing/undoRedo/ParameterSnapshot.h"

namespace lirka::proc::undoRedo
{
/// The parameters of all elements that get data from some others. Steps adapt theirs to the shape of what they get: a
/// projection, say, forgets its mapping when that has another number of dimensions.
class Receivers
{
public:
  Receivers() = default;
  /// Those of elements with these full paths, which count as well.
  Receivers(const GroupPtr& root, const std::vector<std::string>& elementPaths);

  /// Keeps only what has adapted since.
  void forgetUnchanged(const GroupPtr& root);
  void restore(const GroupPtr& root) const;

private:
  std::vector<std::pair<std::string, ParameterSnapshot>> mSnapshots; // by full path, each element behind its sources
};
}
