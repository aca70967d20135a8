#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/PluginDeclaration.h"

#include <boost/smart_ptr/enable_shared_from_this.hpp>

namespace lirka::aux
{
template<class BasePtr> class DeclarationManagerTemplate;

/// A declaration of a class whose objects are held by BasePtr.
template<class BasePtr> class PluginDeclarationBaseTemplate : public PluginDeclaration
{
public:
  using PluginDeclaration::PluginDeclaration;
  /// Whether the object is of exactly the declared class.
  virtual bool isObjectInstanceOf(BasePtr object) const = 0;
};

/// Declares the class that DerivedPtr points to. Hold it by a shared pointer before it is declared.
/// The two constructor arguments go to the superclass unchanged; here they are the class name and the category.
template<class BasePtr, class DerivedPtr, class DeclarationSuperclass = PluginDeclarationBaseTemplate<BasePtr>>
class PluginDeclarationTemplate
  : public DeclarationSuperclass,
    public boost::enable_shared_from_this<PluginDeclarationTemplate<BasePtr, DerivedPtr, DeclarationSuperclass>>
{
public:
  PluginDeclarationTemplate(const std::string& first, const std::string& second) : DeclarationSuperclass(first, second)
  {}

  void declare() const override
  {
    const auto self = this->shared_from_this();
    // Declarations of different kinds take their two texts in different orders, which no compiler notices.
    if (getClassName().find('.') == std::string::npos)
      LIRKA_THROW(InvalidNameException, "\"" + getClassName()
                                          + "\" is no type name, because it contains no '.'. Are the "
                                            "type name and the category exchanged?");
    const auto factories = Singleton<FactoryManager<BasePtr>>::getInstance();
    // All checks come first: a refused declaration leaves nothing behind.
    for (const std::string& name : this->deprecatedNames())
      factories->checkDeprecatedName(getClassName(), name);
    registerInFactory();
    for (const std::string& name : this->deprecatedNames())
      factories->addDeprecatedName(getClassName(), name);
    Singleton<DeclarationManagerTemplate<BasePtr>>::getInstance()->addDeclaration(self);
  }

  std::string getClassName() const override
  {
    const std::string given = PluginDeclaration::getClassName();
    return given.empty() ? Singleton<FactoryManager<BasePtr>>::getInstance()->template generateTypeName<DerivedPtr>()
                         : given;
  }

  bool isObjectInstanceOf(BasePtr object) const override
  {
    return object && typeid(*object) == typeid(typename DerivedPtr::element_type);
  }

  virtual void registerInFactory() const
  {
    const auto factories = Singleton<FactoryManager<BasePtr>>::getInstance();
    factories->template registerType<DerivedPtr>(getClassName());
    if (this->isDeprecated())
      factories->template markDeprecated<DerivedPtr>();
  }
};
}
