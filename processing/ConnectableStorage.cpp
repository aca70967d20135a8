// What a connectable writes to files and reads from them.
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/jsonFile.h"
#include "processing/Connectable.h"
#include "processing/DataRole.h"

#include <boost/property_tree/ptree.hpp>
#include <sstream>

namespace lirka::proc
{
void Connectable::writeConfiguration(aux::ConfigurationNode& node) const
{
  Element::writeConfiguration(node);
  node.push_back({"comments", aux::ConfigurationNode(mComment)});
}

void Connectable::readConfiguration(const aux::ConfigurationNode& node)
{
  // A parameter of the same name stands before the comment.
  const bool hasParameter = std::any_of(getParameters().begin(), getParameters().end(),
                                        [](const aux::ParameterPtr& own) { return own->getName() == "comments"; });
  if (node.count("comments") > size_t(hasParameter))
    setCommentString(std::prev(node.equal_range("comments").second)->second.data());
  Element::readConfiguration(node);
  const auto data = node.find("stored data");
  if (data != node.not_found())
    readData(data->second);
}

void Connectable::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Element::writeConfigurationXML(node, false);
}

void Connectable::setCommentString(const std::string& comment)
{
  mComment = comment;
  mCommentChangedSignal();
}

void Connectable::writeData(aux::ConfigurationNode& node) const
{
  for (const aux::Enum& role : DataRole::type().list())
  {
    aux::ConfigurationNode stored;
    for (const DataSlotPtr& slot : copyOfSlots(role.id()))
      if (slot->isSerializable() && slot->getData())
      {
        std::ostringstream text;
        slot->writeData(text);
        stored.push_back({slot->getName(), aux::ConfigurationNode(text.str())});
      }
    if (!stored.empty())
      node.push_back({role.name(), stored});
  }
}

void Connectable::readData(const aux::ConfigurationNode& node)
{
  aux::FirstFailure failure;
  for (const aux::Enum& role : DataRole::type().list())
  {
    const auto stored = node.find(role.name());
    if (stored == node.not_found())
      continue;
    for (const auto& [name, text] : stored->second)
    {
      const DataSlotPtr slot = findSlot(role.id(), name);
      if (!slot) // A later version of the step may lack it, or call it otherwise.
      {
        aux::LossWhileReading::report();
        logWarning("What was learned as \"" + name + "\" is ignored: the step has no data of this name now.",
                   "lirka::proc::Connectable::readData()");
        continue;
      }
      failure.attempt([&, &content = text.data()] {
        LIRKA_ASSERT(slot->getData());
        std::istringstream stream(content);
        slot->readData(stream);
      });
    }
  }
  failure.rethrow();
}

void Connectable::writeDataFile(const aux::Path& path) const
{
  aux::ConfigurationNode tree;
  writeData(tree);
  if (!tree.empty())
    aux::writeJsonFile(path, tree);
}

void Connectable::readDataFile(const aux::Path& path)
{
  aux::ConfigurationNode tree;
  aux::readJsonFile(path, tree);
  readData(tree);
}
}
