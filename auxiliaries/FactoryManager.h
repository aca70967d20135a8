#pragma once

#include "auxiliaries/Factory.h"
#include "auxiliaries/Singleton.h"
#include "auxiliaries/stringFunctions.h"

#include <algorithm>
#include <map>
#include <vector>

namespace lirka::aux
{
namespace detail
{
void warnOfDeprecatedType(const std::string& message);
}

/// Creates objects by the names of their types, which are dotted identifiers such as "lirka.aux.BoolParameter".
/// There is one manager for each base pointer: Singleton<FactoryManager<BasePtr>>::getInstance().
/// Types are registered while libraries and plug-ins load, never beside other calls.
template<class BasePtr> class FactoryManager
{
public:
  /// Without a name, the class is registered under its own, with dots for "::".
  template<class DerivedPtr> bool registerType(std::string typeName = "")
  {
    if (typeName.empty())
      typeName = generateTypeName<DerivedPtr>();
    if (mTypes.count(typeName))
      LIRKA_THROW(DuplicateNameException, "A factory already exists for the type name \"" + typeName + "\".");
    mTypes[typeName].factory.reset(new FactoryDerived<BasePtr, DerivedPtr>());
    mTypeNames[&typeid(typename DerivedPtr::element_type)] = typeName;
    return true;
  }

  template<class DerivedPtr> std::string generateTypeName() const
  {
    return replaceAll(classNameOf<DerivedPtr>(), "::", ".");
  }

  template<class DerivedPtr> void markDeprecated()
  {
    const std::string* const typeName = findTypeName(typeid(typename DerivedPtr::element_type));
    if (!typeName)
      LIRKA_THROW(UnknownTypeException, "No factory is known for the type \"" + classNameOf<DerivedPtr>() + "\".");
    const auto type = mTypes.find(*typeName);
    if (type == mTypes.end())
      LIRKA_THROW(UnknownTypeException, "The type \"" + *typeName + "\" is not registered.");
    type->second.isDeprecated = true;
  }

  /// Lets an old name stand for a type, which may be registered later.
  void addDeprecatedName(std::string typeName, const std::string& deprecatedName)
  {
    checkDeprecatedName(typeName, deprecatedName);
    mDeprecatedNames[deprecatedName] = typeName;
  }

  void checkDeprecatedName(const std::string& typeName, const std::string& deprecatedName) const
  {
    const auto present = mDeprecatedNames.find(deprecatedName);
    if (present != mDeprecatedNames.end() && present->second != typeName)
      LIRKA_THROW(DuplicateNameException,
                  "The deprecated name \"" + deprecatedName + "\" is already used for a different type.");
  }

  bool isRegistered(const std::string& typeName) const { return mTypes.count(typeName) > 0; }

  BasePtr allocate(const std::string& typeName) const
  {
    const auto type = mTypes.find(typeName);
    if (type != mTypes.end())
    {
      if (type->second.isDeprecated)
        detail::warnOfDeprecatedType("Allocating deprecated type \"" + typeName + "\".");
      return type->second.factory->allocate();
    }
    const auto current = mDeprecatedNames.find(typeName);
    if (current == mDeprecatedNames.end() || current->second == typeName)
      LIRKA_THROW(UnknownTypeException, "No factory is registered for the type name \"" + typeName + "\".");
    detail::warnOfDeprecatedType("Allocating object with deprecated type name \"" + typeName + "\". New name is: \""
                                 + current->second + "\".");
    return allocate(current->second);
  }

  /// The type name under which the object's own class is registered. Takes any kind of pointer.
  template<class Pointer> const std::string& getTypeId(const Pointer& object) const
  {
    const std::string* const typeName = findTypeName(typeid(*object));
    if (!typeName)
      LIRKA_THROW(UnknownTypeException, "The type name of the object of type \"" + unmangleName(typeid(*object))
                                          + "\" could not be determined. This most likely means that the type is not "
                                            "registered with the factory manager "
                                          + unmangleName(typeid(*this)));
    return *typeName;
  }

  /// All registered types in ascending order, deprecated ones included.
  std::vector<std::string> listTypes() const
  {
    std::vector<std::string> names;
    for (const auto& type : mTypes)
      names.push_back(type.first);
    return names;
  }

private:
  struct Type
  {
    boost::shared_ptr<Factory<BasePtr>> factory;
    bool isDeprecated = false;
  };

  template<class DerivedPtr> static std::string classNameOf()
  {
    return unmangleName(typeid(typename DerivedPtr::element_type));
  }

  /// Classes of two plug-ins may have the same name, so that only the addresses tell them apart. One class has several
  /// addresses when several libraries hold it.
  const std::string* findTypeName(const std::type_info& type) const
  {
    auto found = mTypeNames.find(&type);
    if (found == mTypeNames.end())
      found =
        std::find_if(mTypeNames.begin(), mTypeNames.end(), [&](const auto& entry) { return *entry.first == type; });
    return found == mTypeNames.end() ? nullptr : &found->second;
  }

  std::map<std::string, Type> mTypes;
  std::map<const std::type_info*, std::string> mTypeNames;
  std::map<std::string, std::string> mDeprecatedNames;
};
}
