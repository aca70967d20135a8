#pragma once

#include "auxiliaries/Parameter.h"

#include <map>

namespace lirka::proc::experiment
{
/// The last entries of a list that an experiment sets, which its step has got since users chose the others. Until they
/// choose these as well, they follow the step.
class FurtherEntries
{
public:
  /// Gives the list those that the step's present one has besides. Returns false for parameters of other kinds.
  bool follow(const aux::ParameterPtr& list, const aux::ParameterPtr& present);
  void removeFrom(const aux::ParameterPtr& list, aux::ConfigurationNode& stored) const;

private:
  template<class T> bool followList(const aux::ParameterPtr& list, const aux::ParameterPtr& present);
  template<class T> size_t countChosen(const std::vector<T>& entries) const;

  std::map<size_t, double> mTaken; // by place
};
}
