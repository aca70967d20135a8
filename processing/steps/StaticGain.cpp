#include "processing/steps/StaticGain.h"

#include "processing/ElementDeclarationTemplate.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::steps
{
StaticGain::StaticGain() : mGainFactor(new aux::DoubleParameter(this, "gain factor", 1, -10000, 10000))
{
  triggerOnChangeOf({mGainFactor});
}

void StaticGain::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Step::writeConfigurationXML(node);
  node.put("ScalarWeight", getGainFactor());
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<StaticGain>({"lirka.processing.StaticGain", "Algebra", ":/steps/static_gain.svg",
                              "Multiplies a matrix with a scalar value. That scalar ist set as a GUI parameter."});
}
}
