#include "auxiliaries/DirectParameterLink.h"

#include "auxiliaries/NumericParameterHelper.h"

namespace lirka::aux
{
bool DirectParameterLink::checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const
{
  return target->canCopyFrom(source) || (isNumeric(source) && isNumeric(target));
}

void DirectParameterLink::assign(const ConstParameterPtr& from, const ParameterPtr& to) const
{
  if (to->canCopyFrom(from))
    to->copyValueFrom(from);
  else if (isNumeric(from) && isNumeric(to))
    setValue(to, getValue(from));
  else
    LIRKA_THROW(UnhandledTypeException,
                "Cannot assign values from " + objectTypeToString(from) + " to " + objectTypeToString(to));
}

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<ParameterLinkPtr>>::getInstance()->registerType<boost::shared_ptr<DirectParameterLink>>();
}
}
