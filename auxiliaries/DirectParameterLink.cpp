#include "auxiliaries/DirectParameterLink.h"

#include "auxiliaries/NumericParameterHelper.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/storedValueOf.h"

#include <algorithm>
#include <boost/property_tree/ptree.hpp>
#include <set>

namespace lirka::aux
{
bool DirectParameterLink::checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const
{
  return target->canCopyFrom(source) || (isNumeric(source) && isNumeric(target));
}

namespace
{
/// Whether a list holds an entry for each dimension of its owner, such as the sizes of a field, or as many as that says
/// elsewhere or has found in its input.
template<class T> bool followsDimensions(const VectorParameter<T>& list, size_t length)
{
  static const std::set<std::string> counts = {"dimensionality", "source dimension", "target dimension",
                                               "output dimensionality", "number of vector entries"};
  const Configurable* const owner = list.getOwner();
  if (!owner || !list.getHasDefault()) // as those that users have added to a group
    return false;
  if (list.isDefaultSize(length))
    return true;
  const auto& all = owner->getParameters();
  return std::any_of(all.begin(), all.end(), [&](const ParameterPtr& other) {
    return counts.count(other->getName()) > 0 && isNumeric(other) && getValue(other) == static_cast<double>(length);
  });
}

/// As when users set each entry.
template<class T> std::vector<T> forcedIntoLimits(std::vector<T> values, const VectorParameter<T>& target)
{
  if (const auto* const limited = dynamic_cast<const NumericVectorParameter<T>*>(&target))
    for (T& value : values)
      value = std::clamp(value, limited->getLowerLimit(), limited->getUpperLimit());
  return values;
}

/// Returns false for what are no lists. Those of the same length and free ones take all of the other one. But a free
/// one keeps what a step with fewer dimensions has no place for: other steps may follow it, too.
template<class T> bool copyList(const Parameter& from, Parameter& to)
{
  const auto* const source = dynamic_cast<const VectorParameter<T>*>(&from);
  auto* const target = dynamic_cast<VectorParameter<T>*>(&to);
  if (!source || !target)
    return false;
  std::vector<T> values = forcedIntoLimits<T>(lockedValue(source), *target);
  const std::vector<T> former = lockedValue(target);
  const bool isShorter = values.size() < former.size();
  const bool leavesSomeOut = isShorter && followsDimensions(*source, values.size());
  const bool isFree = values.size() == former.size() || (!leavesSomeOut && !followsDimensions(*target, former.size()));
  if (isShorter && !isFree)
    values.insert(values.end(), former.begin() + values.size(), former.end());
  target->setValue(values);
  if (!isFree)
    target->resize(former.size(), T()); // It remembers the others, should the owner get as many dimensions.
  return true;
}
}

bool DirectParameterLink::assign(const ConstParameterPtr& from, const ParameterPtr& to) const
{
  if (to->canCopyFrom(from))
  {
    if (!copyList<double>(*from, *to) && !copyList<unsigned int>(*from, *to) && !copyList<int>(*from, *to))
      to->copyValueFrom(from);
    return storedValueOf(*to) == storedValueOf(*from);
  }
  if (!isNumeric(from) || !isNumeric(to))
    LIRKA_THROW(UnhandledTypeException,
                "Cannot assign values from " + objectTypeToString(from) + " to " + objectTypeToString(to));
  return setAndCompare(to, getValue(from));
}

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<ParameterLinkPtr>>::getInstance()->registerType<boost::shared_ptr<DirectParameterLink>>();
}
}
