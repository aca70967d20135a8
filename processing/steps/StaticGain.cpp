/*
 * Sets up a step that scales a matrix by one factor, runs again when the factor changes and adds
 * the factor to the exported configuration.
 */
#include "processing/steps/StaticGain.h"

#include "processing/ElementDeclarationTemplate.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::steps
{
StaticGain::StaticGain() : MatrixFunction({{"input"}}, "output", CLEARS_OUTPUT)
{
  copyAnnotations();
  triggerOnChangeOf({mGainFactor});
}

void StaticGain::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Step::writeConfigurationXML(node);
  // put() replaces a value already under this key instead of adding a second one.
  node.put("ScalarWeight", getGainFactor());
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<StaticGain>({"lirka.processing.StaticGain", "Algebra", ":/steps/static_gain.svg",
                              "Multiplies a matrix with a scalar value. That scalar ist set as a GUI parameter."});
}
}
