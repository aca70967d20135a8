#pragma once

#include "auxiliaries/ParameterValue.h"
#include "processing/ProjectionMapping.h"

namespace lirka::proc
{
/// Holds the mapping of a projection. Its operations lock the parameter, so that no computation sees half a change.
class ProjectionMappingParameter : public aux::Parameter
{
public:
  using MappingPtr = boost::shared_ptr<ProjectionMapping>;

  /// An empty mapping that every configuration must contain.
  ProjectionMappingParameter(aux::Configurable* owner, const std::string& name);
  /// Holds the given object itself.
  ProjectionMappingParameter(aux::Configurable* owner, const std::string& name, const MappingPtr& mapping);

  const MappingPtr& getValue() const { return mMapping.get(); }
  /// For use beside threads that change the mapping.
  ProjectionMapping getCopy() const;

  // These announce a changed property
  void initialize(unsigned int inputDimensionality);
  void setOutputDimensionality(unsigned int outputDimensionality);
  // These announce a changed value
  void changeMapping(unsigned int input, unsigned int output);
  void drop(unsigned int input);
  /// The dimensionalities stay, since they follow other parts of the owner.
  void setValue(const ProjectionMapping& mapping);

  /// The output dimensionality stays, since the owner has a parameter for it.
  void readFromNode(const aux::ConfigurationNode& node) override;
  void writeToNode(aux::ConfigurationNode& root) const override;
  /// Adds one "Map" for each input dimension to the node itself.
  void writeToNodeXML(aux::ConfigurationNode& root) const override;
  void makeDefault() override {}

private:
  aux::ParameterValue<MappingPtr> mMapping;
};
using ProjectionMappingParameterPtr = boost::intrusive_ptr<ProjectionMappingParameter>;
}
