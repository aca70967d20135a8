#pragma once

#include "auxiliaries/DeclarationManagerTemplate.h"
#include "auxiliaries/Parameter.h"

#include <initializer_list>

namespace lirka::aux
{
template<class DerivedPtr> class ParameterDeclaration : public PluginDeclarationTemplate<ParameterPtr, DerivedPtr>
{
public:
  using PluginDeclarationTemplate<ParameterPtr, DerivedPtr>::PluginDeclarationTemplate;
};

/// Makes a kind of parameter creatable by name; called by the load-time initialiser of its source.
template<class Kind>
bool declareParameter(const std::string& className, const std::string& category,
                      std::initializer_list<const char*> deprecatedNames = {})
{
  const boost::shared_ptr<ParameterDeclaration<boost::intrusive_ptr<Kind>>> declaration(
    new ParameterDeclaration<boost::intrusive_ptr<Kind>>(className, category));
  for (const char* name : deprecatedNames)
    declaration->deprecatedName(name);
  declaration->declare();
  return true;
}

/// The type name under which a parameter's kind is registered.
std::string getParameterTypeId(const ConstParameterPtr& parameter);

extern template class FactoryManager<ParameterPtr>;
extern template class DeclarationManagerTemplate<ParameterPtr>;
extern template class Singleton<FactoryManager<ParameterPtr>>;
extern template class Singleton<DeclarationManagerTemplate<ParameterPtr>>;
}
