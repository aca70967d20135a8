/*
 * Loads the JSON of an architecture into a configuration tree, and tells whether steps in it had
 * learned something that is now missing. The reader fills the tree and throws if it looks like
 * something else. The second function then takes that tree along with a group, and returns a
 * message or an empty string.
 */
#include "processing/architectureFile.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/partOf.h"
#include "processing/Group.h"

#include <algorithm>
#include <set>

namespace lirka::proc
{
void readArchitectureFile(const aux::Path& file, aux::ConfigurationNode& content)
{
  aux::readJsonFile(file, content);
  const auto isThere = [&](const char* part) { return content.count(part) > 0; };
  const auto parts = {"meta", "steps", "groups", "networks", "triggers"};
  // One known part is enough: a tree with nothing but "groups" passes, an empty one throws. By
  // then content is already filled.
  if (std::none_of(parts.begin(), parts.end(), isThere))
    LIRKA_THROW(aux::MalformedConfigurationTreeException,
                "The file \"" + file.toString() + "\" holds no architecture: it has neither \"meta\" nor \"steps\".");
}

namespace
{
/// Whether a step that learns was there when the editor saved the file. Linked groups may have got theirs since.
bool hadLearner(const Group& group, const aux::ConfigurationNode& content)
{
  std::set<std::string> placed;
  for (const auto& [key, entry] : aux::partOf(content, "ui"))
    placed.insert(entry.get("step", ""));
  const auto isLearner = [&](const ConnectablePtr& connectable) {
    if (const auto inner = boost::dynamic_pointer_cast<Group>(connectable))
      return hadLearner(*inner, aux::partOf(aux::partOf(content, "groups"), inner->getName()));
    // Nothing is stored here. A step counts as a learner if it writes anything into this empty
    // node, and a step that the file did not place leaves it empty.
    aux::ConfigurationNode learned;
    if (placed.count(connectable->getName()) > 0)
      connectable->writeData(learned);
    return !learned.empty();
  };
  const auto all = group.findAll<Connectable>();
  return std::any_of(all.begin(), all.end(), isLearner);
}
}

std::string describeLostData(const Group& architecture, const aux::ConfigurationNode& content, const aux::Path& data)
{
  const bool isFromEditor = content.count("ui view") > 0; // Programs write no view, and nothing beside the file.
  // The walk through all inner groups comes last, so it is spared when the data file exists.
  if (!isFromEditor || data.exists() || !hadLearner(architecture, content))
    return "";
  return "There is no \"" + data.toString() + "\", which keeps what steps have learned. They begin untrained.";
}
}
