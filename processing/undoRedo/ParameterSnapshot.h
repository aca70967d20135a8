#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/LastingValue.h"

#include <boost/property_tree/ptree.hpp>
#include <memory>
#include <vector>

namespace lirka::proc::undoRedo
{
/// As files store it, but with whole paths
lirka::aux::ConfigurationNode valueOf(const lirka::aux::Parameter& parameter);

/// What the parameters of an object and of its parts were at some moment.
class ParameterSnapshot
{
public:
  ParameterSnapshot() = default;
  explicit ParameterSnapshot(const lirka::aux::Configurable& object);

  bool isEmpty() const { return mValues.empty(); }
  /// Keeps only what an edit has led to, and nothing that users or the object itself change before or after it.
  void forgetUnchanged(const lirka::aux::Configurable& object);
  /// Keeps only what is still as it was at a later moment.
  void forgetChangedSince(const ParameterSnapshot& later, const lirka::aux::Configurable& object);
  /// Adds the parameters that only the other one holds.
  void complete(const ParameterSnapshot& other);
  void restore(lirka::aux::Configurable& object) const;
  /// As long as the result lives, files and other snapshots hold these values in place of the present ones of the
  /// object, except where somebody changes these.
  std::vector<std::unique_ptr<lirka::aux::LastingValue>> keepInFiles(lirka::aux::Configurable& object) const;

private:
  void restore(lirka::aux::Configurable& object, void (lirka::aux::Parameter::*announce)()) const;
  /// Null when there is none.
  const lirka::aux::ConfigurationNode* find(const std::string& path) const;

  std::vector<std::pair<std::string, lirka::aux::ConfigurationNode>> mValues; // by path, in the order of the parameters
};
}
