/*
 * Makes a projection mapping available as a parameter that can be changed, watched and stored.
 * Each change goes through mMapping and is signalled afterwards, so a change that throws signals
 * nothing. New dimensionalities emit the property signal, new targets the changed signal. Reading
 * and writing of configurations work on a copy from getCopy().
 */
#include "processing/ProjectionMappingParameter.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/numberText.h"

#include <boost/property_tree/ptree.hpp>
#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::proc
{
ProjectionMappingParameter::ProjectionMappingParameter(aux::Configurable* owner, const std::string& name)
  : Parameter(owner, name, false),
    mMapping(this, boost::make_shared<ProjectionMapping>())
{}

ProjectionMappingParameter::ProjectionMappingParameter(aux::Configurable* owner, const std::string& name,
                                                       const MappingPtr& mapping)
  : Parameter(owner, name, true),
    mMapping(this, mapping)
{}

ProjectionMapping ProjectionMappingParameter::getCopy() const
{
  return mMapping.read([](const MappingPtr& mapping) { return *mapping; });
}

void ProjectionMappingParameter::initialize(unsigned int inputDimensionality)
{
  mMapping.change([&](const MappingPtr& mapping) { mapping->initialize(inputDimensionality); });
  emitPropertyChangedSignal();
}

void ProjectionMappingParameter::setOutputDimensionality(unsigned int outputDimensionality)
{
  mMapping.change([&](const MappingPtr& mapping) { mapping->setOutputDimensionality(outputDimensionality); });
  emitPropertyChangedSignal();
}

void ProjectionMappingParameter::changeMapping(unsigned int input, unsigned int output)
{
  mMapping.change([&](const MappingPtr& mapping) { mapping->changeMapping(input, output); });
  emitChangedSignal();
}

void ProjectionMappingParameter::drop(unsigned int input)
{
  mMapping.change([&](const MappingPtr& mapping) { mapping->drop(input); });
  emitChangedSignal();
}

void ProjectionMappingParameter::setValue(const ProjectionMapping& mapping)
{
  mMapping.change([&](const MappingPtr& stored) {
    // Taken before the assignment overwrites them: the parameter keeps its own dimensionalities
    // and takes over only the targets. If the given mapping has another input dimensionality,
    // initialize() puts its targets aside and brings up those it remembers for this one, or drops
    // all.
    const unsigned int inputs = stored->getNumberOfMappings(), outputs = stored->getOutputDimensionality();
    *stored = mapping;
    stored->initialize(inputs);
    stored->setOutputDimensionality(outputs);
  });
  emitChangedSignal();
}

void ProjectionMappingParameter::readFromNode(const aux::ConfigurationNode& node)
{
  ProjectionMapping mapping = getCopy();
  // Empties the list of targets but keeps the output dimensionality and what is remembered for
  // other inputs.
  mapping.initialize(0);
  // Must follow initialize(), which may set it. With 0 here, the next initialize() notes the
  // dimensionality that was read, even if all of it is dropped.
  mapping.mLastDimensionality = 0;
  for (const auto& [key, target] : node)
  {
    const auto input = aux::numberFromText<unsigned int>(key);
    // Checked before adding, since addMapping() enlarges the list up to the given index.
    if (input < 32) // No matrix has more dimensions.
      mapping.addMapping(input, aux::numberFromText<unsigned int>(target.data()));
    else
      aux::Singleton<aux::Log>::getInstance()->warning("The parameter \"" + getName() + "\" maps dimension " + key
                                                         + ", but matrices have at most 32 dimensions. Skipping it.",
                                                       "lirka::proc::ProjectionMappingParameter::readFromNode()");
  }
  // Targets that the present output lacks are not dropped here but make the mapping invalid.
  // setOutputDimensionality() then drops those that still do not fit.
  mapping.updateValidity();
  mMapping.change([&](const MappingPtr& stored) { *stored = mapping; });
}

/// Steps that are not connected yet, say in a group kept for later use, show something of their own, of which nothing
/// is mapped. The mapping is still needed once they are.
void ProjectionMappingParameter::writeToNode(aux::ConfigurationNode& root) const
{
  ProjectionMapping mapping = getCopy();
  // Done on the copy, so that writing leaves the parameter as it is.
  if (!mapping.mapsAny() && mapping.mLastDimensionality > 0)
    mapping.initialize(mapping.mLastDimensionality);
  aux::ConfigurationNode entries;
  // A dropped dimension is written as the number 4294967295, which readFromNode() takes back as
  // dropped. The targets {1, drop} give the entries 0 with 1 and 1 with 4294967295.
  for (unsigned int i = 0; i < mapping.getNumberOfMappings(); ++i)
    entries.push_back({std::to_string(i), aux::ConfigurationNode(std::to_string(mapping.mTargets[i]))});
  root.push_back({getName(), entries});
}

// Writes the present mapping even if nothing is mapped, unlike writeToNode(), and a word in place
// of the drop index.
void ProjectionMappingParameter::writeToNodeXML(aux::ConfigurationNode& root) const
{
  const ProjectionMapping mapping = getCopy();
  for (unsigned int i = 0; i < mapping.getNumberOfMappings(); ++i)
  {
    aux::ConfigurationNode entry;
    entry.put("<xmlattr>.from", i);
    // lookUp() throws for dropped dimensions, so it is called only for the others.
    entry.put("<xmlattr>.to", mapping.isDropped(i) ? "drop" : std::to_string(mapping.lookUp(i)));
    root.push_back({"Map", entry});
  }
}
}
