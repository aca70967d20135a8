#pragma once

#include "auxiliaries/LastingValue.h"
#include "auxiliaries/ParameterLink.h"
#include "processing/pointers.h"

#include <functional>
#include <map>
#include <memory>
#include <vector>

namespace lirka::proc::experiment
{
/// What parameters are worth apart from the present trial, which gives them other values. Files hold these.
///
/// What is linked to a parameter is kept with it, and linked here as well: whoever changes one of these values for good
/// changes them all.
class OwnValues
{
public:
  /// Begins with the present value. For the thread that edits the links in the group, which may be null.
  void keep(const aux::ParameterPtr& parameter, const GroupPtr& group);
  /// Null when the parameter is not kept.
  aux::ParameterPtr find(const aux::ParameterPtr& parameter) const;
  /// Runs a change that lasts, such as one of a step's number of dimensions. Entries that lists get by it last as well.
  void changeForGood(const std::function<void()>& change) const;
  /// Gives back whole numbers, such as that of a step's dimensions. Lists and kernels follow these, and can only then
  /// have their former values.
  void giveBackCounts() const;
  void clear();

private:
  struct Entry
  {
    aux::ParameterPtr value;
    std::unique_ptr<aux::LastingValue> inFiles;
  };

  void linkLike(const aux::ParameterLinkPtr& original);

  std::map<aux::ParameterPtr, Entry> mEntries; // by the parameters of the architecture
  std::vector<aux::ParameterLinkPtr> mLinks;
};

/// A parameter of the same kind, with the limits of a number. Null for kinds that experiments cannot set.
aux::ParameterPtr makeCopyOf(const aux::ParameterPtr& parameter);
/// Whether a parameter has the value of such a copy, and its mark of a change.
bool isLike(const aux::ParameterPtr& parameter, const aux::ParameterPtr& copy);
/// Gives it both.
void giveBack(const aux::ParameterPtr& parameter, const aux::ParameterPtr& copy);
}
