/*
 * Extends a list by the entries that a step's present list has beyond those that users chose, and
 * can cut the same entries from a stored form again. Both ways rest on countChosen, which compares
 * the list with what the last call of follow added, place by place.
 */
#include "processing/experiment/FurtherEntries.h"

#include "auxiliaries/VectorParameter.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::experiment
{
namespace
{
template<class T> boost::intrusive_ptr<aux::VectorParameter<T>> asList(const aux::ParameterPtr& parameter)
{
  return boost::dynamic_pointer_cast<aux::VectorParameter<T>>(parameter);
}
}

bool FurtherEntries::follow(const aux::ParameterPtr& list, const aux::ParameterPtr& present)
{
  return followList<double>(list, present) || followList<unsigned int>(list, present);
}

// The chosen front of the list stays and the tail is taken anew from the present list. With 1, 2
// chosen and 8, 9, 7 present, the list becomes 1, 2, 7.
template<class T> bool FurtherEntries::followList(const aux::ParameterPtr& list, const aux::ParameterPtr& present)
{
  if (!asList<T>(list) || !asList<T>(present))
    return false;
  const std::vector<T> former = aux::lockedValue(asList<T>(list)), others = aux::lockedValue(asList<T>(present));
  std::vector<T> entries(former.begin(), former.begin() + countChosen(former));
  mTaken.clear();
  for (size_t i = entries.size(); i < others.size(); ++i)
  {
    entries.push_back(others[i]);
    mTaken[i] = others[i];
  }
  if (entries != former)
    asList<T>(list)->setValue(entries);
  return true;
}

// Counts back from the end while an entry still equals the one taken for its place. After 5, 5
// were taken for places 2 and 3, the list 1, 2, 5, 5 gives 2, but 1, 2, 7, 5 gives 3: an edited
// entry makes those before it count as chosen too. If the list no longer ends at the last taken
// place, all its entries count.
template<class T> size_t FurtherEntries::countChosen(const std::vector<T>& entries) const
{
  size_t count = entries.size();
  for (auto taken = mTaken.rbegin(); taken != mTaken.rend() && taken->first + 1 == count; ++taken)
    if (taken->second == entries[count - 1])
      --count;
  return count;
}

void FurtherEntries::removeFrom(const aux::ParameterPtr& list, aux::ConfigurationNode& stored) const
{
  const auto remove = [&](const auto& parameter) {
    if (parameter)
      for (size_t count = countChosen(aux::lockedValue(parameter)); stored.size() > count;)
        stored.pop_back();
  };
  remove(asList<double>(list));
  remove(asList<unsigned int>(list));
}
}
