#include "auxiliaries/NamedConfigurable.h"

namespace lirka::aux
{
NamedConfigurable::NamedConfigurable() : mName(new StringParameter(this, "name", "")) {}

std::string NamedConfigurable::copyOfName() const
{
  const Parameter::ReadLocker locker(mName.get());
  return mName->getValue();
}
}
