#include "auxiliaries/DirectParameterLink.h"

#include "auxiliaries/NumericParameterHelper.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
bool DirectParameterLink::checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const
{
  return target->canCopyFrom(source) || (isNumeric(source) && isNumeric(target));
}

namespace
{
/// As files store it, which every kind of parameter can say.
ConfigurationNode valueOf(const Parameter& parameter)
{
  ConfigurationNode node;
  parameter.writeToNode(node);
  return node.empty() ? node : node.front().second;
}
}

bool DirectParameterLink::assign(const ConstParameterPtr& from, const ParameterPtr& to) const
{
  if (to->canCopyFrom(from))
  {
    to->copyValueFrom(from);
    return valueOf(*to) == valueOf(*from);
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
