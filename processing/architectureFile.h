#pragma once

#include "processing/pointers.h"

namespace lirka::aux
{
class Path;
}

namespace lirka::proc
{
/// Refuses other files, such as experiments: they would be read as empty architectures, and saving replaces them.
void readArchitectureFile(const aux::Path& file, aux::ConfigurationNode& content);
}
