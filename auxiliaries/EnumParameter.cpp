#include "auxiliaries/EnumParameter.h"

#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/stringFunctions.h"

namespace lirka::aux
{
template class ParameterTemplate<Enum, EnumParameterDetails::ValuePolicy>;

EnumParameter::EnumParameter(Configurable* owner, const std::string& name, boost::shared_ptr<EnumBase> table,
                             unsigned int defaultId)
  : ParameterTemplate(owner, name, table->get(defaultId))
{
  mDeclaration = table;
}

void EnumParameter::readFromNode(const ConfigurationNode& node)
{
  ParameterTemplate::readFromNode(node);
  if (getValue().id() != Enum::UNDEFINED)
    return;
  const std::string& name = ParameterTemplateDetails::textIn(node);
  if (!isEnabled(Enum::UNDEFINED))
    makeDefault();
  else if (name == getValue().name())
    return;
  LossWhileReading::report();
  std::vector<std::string> known;
  for (const Enum& value : mDeclaration->list())
    known.push_back(value.name());
  ParameterTemplateDetails::warnWhileReading(*this, "\"" + name + "\" is none of " + join(known, ", ")
                                                      + ". Reading it as \"" + getValue().name() + "\".");
}

bool EnumParameter::canCopyFrom(ConstParameterPtr other) const
{
  const auto* source = dynamic_cast<const EnumParameter*>(other.get());
  return source && source->mDeclaration == mDeclaration;
}

void EnumParameter::copyValueFrom(ConstParameterPtr other)
{
  if (!canCopyFrom(other))
    ParameterTemplateDetails::throwUncopyable("", *this, *other);
  ParameterTemplate::copyValueFrom(other);
}

void EnumParameter::setEnabled(unsigned int id, bool enabled)
{
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    if (enabled)
      mDisabledIds.erase(id);
    else
      mDisabledIds.insert(id);
  }
  if (!isEnabled(getValue().id()))
    selectFirstEnabled();
}

bool EnumParameter::isEnabled(unsigned int id) const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mDisabledIds.count(id) == 0;
}

void EnumParameter::enableAll()
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mDisabledIds.clear();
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
      return setValue(value);
}
}
