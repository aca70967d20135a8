#pragma once

#include "auxiliaries/Parameter.h"

namespace lirka::aux
{
/// What files hold under the parameter's name, which every kind of parameter can say.
ConfigurationNode storedValueOf(const Parameter& parameter);
}
