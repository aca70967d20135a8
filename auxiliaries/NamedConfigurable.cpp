/*
 * Creates the name parameter, empty at first, and copies its value through lockedValue().
 */
#include "auxiliaries/NamedConfigurable.h"

#include "auxiliaries/lockedValue.h"

namespace lirka::aux
{
NamedConfigurable::NamedConfigurable() : mName(new StringParameter(this, "name", "")) {}

std::string NamedConfigurable::copyOfName() const { return lockedValue(mName); }
}
