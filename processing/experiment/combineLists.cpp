/*
 * Merges two lists of the same element type into a third, trying doubles before unsigned integers.
 * The receiver must be a list of that type too, since only the other two are tested.
 */
#include "processing/experiment/combineLists.h"

#include "auxiliaries/VectorParameter.h"

namespace lirka::proc::experiment
{
namespace
{
template<class T>
bool combine(const aux::ParameterPtr& chosen, const aux::ParameterPtr& present, const aux::ParameterPtr& receiver)
{
  const auto listOf = [](const aux::ParameterPtr& parameter) {
    return boost::dynamic_pointer_cast<aux::VectorParameter<T>>(parameter);
  };
  if (!listOf(chosen) || !listOf(present))
    return false;
  // Both are copied before anything is written, so the receiver may be one of them.
  std::vector<T> entries = aux::lockedValue(listOf(chosen));
  const std::vector<T> others = aux::lockedValue(listOf(present));
  // {1, 2} chosen and {5, 6, 7} present give {1, 2, 7}.
  if (entries.size() < others.size())
    entries.insert(entries.end(), others.begin() + entries.size(), others.end());
  listOf(receiver)->setValue(entries);
  return true;
}
}

bool combineLists(const aux::ParameterPtr& chosen, const aux::ParameterPtr& present, const aux::ParameterPtr& receiver)
{
  return combine<double>(chosen, present, receiver) || combine<unsigned int>(chosen, present, receiver);
}
}
