#include "processing/architectureFile.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"

#include <algorithm>
#include <boost/property_tree/ptree.hpp>

namespace lirka::proc
{
void readArchitectureFile(const aux::Path& file, aux::ConfigurationNode& content)
{
  aux::readJsonFile(file, content);
  const auto isThere = [&](const char* part) { return content.count(part) > 0; };
  const auto parts = {"meta", "steps", "groups", "networks", "triggers"};
  if (std::none_of(parts.begin(), parts.end(), isThere))
    LIRKA_THROW(aux::MalformedConfigurationTreeException,
                "The file \"" + file.toString() + "\" holds no architecture: it has neither \"meta\" nor \"steps\".");
}
}
