/*
 * Instantiates the factory, the declaration manager and their singletons for parameters in one
 * place, matching the header's extern declarations, and adds the lookup of a parameter's type name
 * and the logging of deprecated ones.
 */
#include "auxiliaries/ParameterDeclaration.h"

#include "auxiliaries/Log.h"

namespace lirka::aux
{
template class FactoryManager<ParameterPtr>;
template class DeclarationManagerTemplate<ParameterPtr>;
template class Singleton<FactoryManager<ParameterPtr>>;
template class Singleton<DeclarationManagerTemplate<ParameterPtr>>;

std::string getParameterTypeId(const ConstParameterPtr& parameter)
{
  return Singleton<FactoryManager<ParameterPtr>>::getInstance()->getTypeId(parameter);
}

void detail::warnOfDeprecatedType(const std::string& message)
{
  Singleton<Log>::getInstance()->warning(message, "lirka::aux::FactoryManager::allocate(const std::string& typeName)");
}
}
