/*
 * Declares string parameters under two identifiers, one of which is added twice with a different
 * class behind it each time.
 */
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/PluginDeclarationList.h"

#include <boost/property_tree/ptree.hpp>

using namespace lirka::aux;

namespace
{
class Colour : public StringParameter
{};

class Shade : public StringParameter
{};

class ColourDeclaration : public ParameterDeclaration<boost::intrusive_ptr<Colour>>
{
public:
  using ParameterDeclaration::ParameterDeclaration;

private:
  void customRead(const ConfigurationNode& node) override
  {
    // Throws if the node has no such attribute, as get() is given no default.
    setDescription(node.get<std::string>("<xmlattr>.description"));
  }
};
}

extern "C" void pluginDeclaration(PluginDeclarationListPtr declarations)
{
  declarations->add(PluginDeclarationPtr(new ColourDeclaration("test.plugin.Colour", "string")));
  const auto add = [&](const char* id) {
    declarations->add(boost::make_shared<ParameterDeclaration<boost::intrusive_ptr<Shade>>>(id, "string"));
  };
  // Takes an identifier that is already in the list, now for Shade instead of Colour.
  add("test.plugin.Colour");
  add("test.plugin.Shade");
}
