#include "auxiliaries/NamedConfigurable.h"

namespace lirka::aux
{
NamedConfigurable::NamedConfigurable() : mName(new StringParameter(this, "name", "")) {}
}
