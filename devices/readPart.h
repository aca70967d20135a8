#pragma once

#include "auxiliaries/Configurable.h"

#include <set>

namespace lirka::dev
{
/// Lets a part of a robot read its parameters, and warns of those that it does not know: with a misspelt limit a real
/// arm would have none. Keys of others are there for somebody else.
void readPart(aux::Configurable& part, const std::string& name, const aux::ConfigurationNode& parameters,
              const std::set<std::string>& keysOfOthers = {});
/// Warns likewise of keys in those parts of the files that hold no parameters.
void warnOfUnknownKeys(const aux::ConfigurationNode& node, const std::string& owner,
                       const std::set<std::string>& known);
}
