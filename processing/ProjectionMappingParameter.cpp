#include "processing/ProjectionMappingParameter.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/numberText.h"

#include <boost/property_tree/ptree.hpp>
#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::proc
{
ProjectionMappingParameter::ProjectionMappingParameter(aux::Configurable* owner, const std::string& name)
  : Parameter(owner, name, false),
    mMapping(boost::make_shared<ProjectionMapping>())
{}

ProjectionMappingParameter::ProjectionMappingParameter(aux::Configurable* owner, const std::string& name,
                                                       const MappingPtr& mapping)
  : Parameter(owner, name, true),
    mMapping(mapping)
{}

ProjectionMapping ProjectionMappingParameter::getCopy() const
{
  const ReadLocker locker(this);
  return *mMapping;
}

void ProjectionMappingParameter::initialize(unsigned int inputDimensionality)
{
  change(true, [&] { mMapping->initialize(inputDimensionality); });
  emitPropertyChangedSignal();
}

void ProjectionMappingParameter::setOutputDimensionality(unsigned int outputDimensionality)
{
  change(true, [&] { mMapping->setOutputDimensionality(outputDimensionality); });
  emitPropertyChangedSignal();
}

void ProjectionMappingParameter::changeMapping(unsigned int input, unsigned int output)
{
  change(true, [&] { mMapping->changeMapping(input, output); });
  emitChangedSignal();
}

void ProjectionMappingParameter::drop(unsigned int input)
{
  change(true, [&] { mMapping->drop(input); });
  emitChangedSignal();
}

void ProjectionMappingParameter::readFromNode(const aux::ConfigurationNode& node)
{
  ProjectionMapping mapping = getCopy();
  mapping.initialize(0);
  for (const auto& [key, target] : node)
  {
    const auto input = aux::numberFromText<unsigned int>(key);
    if (input < 32) // No matrix has more dimensions.
      mapping.addMapping(input, aux::numberFromText<unsigned int>(target.data()));
    else
      aux::Singleton<aux::Log>::getInstance()->warning("The parameter \"" + getName() + "\" maps dimension " + key
                                                         + ", but matrices have at most 32 dimensions. Skipping it.",
                                                       "lirka::proc::ProjectionMappingParameter::readFromNode()");
  }
  mapping.updateValidity();
  change(true, [&] { *mMapping = mapping; });
}

void ProjectionMappingParameter::writeToNode(aux::ConfigurationNode& root) const
{
  aux::ConfigurationNode entries;
  for (unsigned int i = 0; i < mMapping->getNumberOfMappings(); ++i)
    entries.push_back({std::to_string(i), aux::ConfigurationNode(std::to_string(mMapping->mTargets[i]))});
  root.push_back({getName(), entries});
}

void ProjectionMappingParameter::writeToNodeXML(aux::ConfigurationNode& root) const
{
  for (unsigned int i = 0; i < mMapping->getNumberOfMappings(); ++i)
  {
    aux::ConfigurationNode entry;
    entry.put("<xmlattr>.from", i);
    entry.put("<xmlattr>.to", mMapping->isDropped(i) ? "drop" : std::to_string(mMapping->lookUp(i)));
    root.push_back({"Map", entry});
  }
}
}
