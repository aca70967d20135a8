#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/Log.h"

#include <initializer_list>

namespace lirka::proc::experiment
{
/// Offers a class of actions or conditions to users and files; called by the load-time initialiser of its source.
/// Files know it by its own name, with dots for "::", and may still hold the former names. A failure is logged and
/// answered with false: an exception would end the program, as when somebody loads two copies of a plug-in.
template<class Base, class Part> bool registerPart(std::initializer_list<const char*> formerNames = {})
try
{
  using PartPtr = boost::shared_ptr<Part>;
  const auto factories = aux::Singleton<aux::FactoryManager<boost::shared_ptr<Base>>>::getInstance();
  factories->template registerType<PartPtr>();
  for (const char* name : formerNames)
    factories->addDeprecatedName(factories->template generateTypeName<PartPtr>(), name);
  return true;
}
catch (const std::exception& error)
{
  aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::proc::experiment::registerPart");
  return false;
}
}
