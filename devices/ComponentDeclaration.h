#pragma once

#include "auxiliaries/DeclarationManagerTemplate.h"
#include "devices/pointers.h"

namespace lirka::dev
{
/// Describes a component class for the registry and for the lists that users see.
class ComponentDeclaration : public aux::PluginDeclarationBaseTemplate<ComponentPtr>
{
public:
  /// Without a class name, the class gets its own with dots for "::".
  ComponentDeclaration(const std::string& category, const std::string& className)
    : PluginDeclarationBaseTemplate(className, category)
  {}

  std::string getPluginType() const override { return "Component"; }
};

template<class T>
class ComponentDeclarationTemplate
  : public aux::PluginDeclarationTemplate<ComponentPtr, boost::shared_ptr<T>, ComponentDeclaration>
{
public:
  explicit ComponentDeclarationTemplate(const std::string& category, const std::string& className = "")
    : aux::PluginDeclarationTemplate<ComponentPtr, boost::shared_ptr<T>, ComponentDeclaration>(category, className)
  {}
};

using ComponentFactory = aux::FactoryManager<ComponentPtr>;
using ComponentDeclarationManager = aux::DeclarationManagerTemplate<ComponentPtr>;
}

extern template class lirka::aux::FactoryManager<lirka::dev::ComponentPtr>;
extern template class lirka::aux::DeclarationManagerTemplate<lirka::dev::ComponentPtr>;
extern template class lirka::aux::Singleton<lirka::dev::ComponentFactory>;
extern template class lirka::aux::Singleton<lirka::dev::ComponentDeclarationManager>;
