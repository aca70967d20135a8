#include "auxiliaries/EnumParameter.h"

#include "auxiliaries/Log.h"

namespace lirka::aux
{
template class ParameterTemplate<Enum, EnumParameterDetails::ValuePolicy>;

Enum EnumParameterDetails::ValuePolicy::valueOf(const std::string& name) const
{
  const Enum& value = mDeclaration->get(name);
  if (value.id() == Enum::UNDEFINED && name != value.name())
    Singleton<Log>::getInstance()->warning("\"" + name + "\" is no value of this enumeration. Reading it as \""
                                             + value.name() + "\".",
                                           "lirka::aux::EnumParameter::readFromNode");
  return value;
}

EnumParameter::EnumParameter(Configurable* owner, const std::string& name, boost::shared_ptr<EnumBase> table,
                             unsigned int defaultId)
  : ParameterTemplate(owner, name, table->get(defaultId))
{
  mDeclaration = table;
}

void EnumParameter::setEnabled(unsigned int id, bool enabled)
{
  if (enabled)
    mDisabledIds.erase(id);
  else
    mDisabledIds.insert(id);
  if (!isEnabled(getValue().id()))
    selectFirstEnabled();
}

void EnumParameter::disableAll()
{
  for (const Enum& value : mDeclaration->list())
    disable(value.id());
}

void EnumParameter::selectFirstEnabled()
{
  for (const Enum& value : mDeclaration->list())
    if (isEnabled(value.id()))
      return setValue(value, false);
}
}
