#pragma once

#include "processing/pointers.h"

#include <string>

namespace lirka::aux
{
class Path;
}

namespace lirka::proc
{
/// Refuses other files, such as experiments: they would be read as empty architectures, and saving replaces them.
void readArchitectureFile(const aux::Path& file, aux::ConfigurationNode& content);
/// Tells users that they have copied an architecture without the file that keeps what its steps have learned: they
/// would take an untrained one for theirs. Mostly empty.
std::string describeLostData(const Group& architecture, const aux::ConfigurationNode& content, const aux::Path& data);
}
