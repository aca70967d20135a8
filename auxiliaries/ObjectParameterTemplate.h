#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/ObjectParameter.h"

#include <boost/property_tree/ptree.hpp>
#include <mutex>

namespace lirka::aux
{
/// How object parameters reach the classes derived from T, which are registered in FactoryManager<shared_ptr<T>>.
template<class T> struct ObjectTypes
{
  using ObjectPtr = boost::shared_ptr<T>;

  static boost::shared_ptr<FactoryManager<ObjectPtr>> factories()
  {
    return Singleton<FactoryManager<ObjectPtr>>::getInstance();
  }

  static ObjectPtr create(const std::string& typeId)
  {
    const ObjectPtr object = factories()->allocate(typeId);
    object->postConstructor();
    return object;
  }

  static ObjectPtr createCopy(const ObjectPtr& prototype)
  {
    const ObjectPtr object = create(factories()->getTypeId(prototype));
    object->copyFrom(prototype);
    return object;
  }
};

/// Holds one object of a registered class derived from T, such as the transfer function of a field.
template<class T> class ObjectParameterTemplate : public ObjectParameter
{
public:
  using ObjectPtr = boost::shared_ptr<T>;

  /// Starts with a copy of the default object, whose class must be registered.
  ObjectParameterTemplate(Configurable* owner, const std::string& name, const ObjectPtr& defaultObject)
    : ObjectParameterTemplate(owner, name, defaultObject, ObjectTypes<T>::createCopy(defaultObject))
  {}

  /// Keep the pointer while using the object: an editor may exchange it at any time.
  ObjectPtr getValue() const
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    return mObject;
  }

  void setValue(const ObjectPtr& object)
  {
    hold(object);
    emitChangedSignal();
  }

  void setObjectParent() { setOwnerAsParent(); }
  void makeDefault() override { setValue(ObjectTypes<T>::createCopy(mDefaultObject)); }
  void setType(const std::string& typeId) override { setValue(ObjectTypes<T>::create(typeId)); }
  std::string getTypeOfObject(ConstConfigurablePtr object) const override
  {
    return ObjectTypes<T>::factories()->getTypeId(object);
  }

  /// Keeps the present object when the new one cannot be read.
  void readFromNode(const ConfigurationNode& node) override
  {
    const ObjectPtr object = ObjectTypes<T>::create(node.get<std::string>("type"));
    object->readConfiguration(ownConfiguration(node));
    hold(object);
  }

  using ObjectParameter::getSingleConfigurableChild;
  ConstConfigurablePtr getSingleConfigurableChild() const override { return getValue(); }

protected:
  std::vector<std::string> listRegisteredTypes() const override { return ObjectTypes<T>::factories()->listTypes(); }
  std::vector<ConfigurablePtr> getHeldObjects() const override
  {
    const ObjectPtr object = getValue();
    return object ? std::vector<ConfigurablePtr>{object} : std::vector<ConfigurablePtr>();
  }

private:
  // The value is made before the base registers with the owner, which could not undo that if making it failed.
  ObjectParameterTemplate(Configurable* owner, const std::string& name, const ObjectPtr& defaultObject,
                          const ObjectPtr& value)
    : ObjectParameter(owner, name, true),
      mDefaultObject(defaultObject)
  {
    setValue(value);
  }

  void hold(ObjectPtr object)
  {
    {
      const std::lock_guard<std::mutex> guard(mMutex);
      mObject.swap(object);
    }
    setObjectParent();
    updateLockSetOfOwner();
  }

  const ObjectPtr mDefaultObject;
  ObjectPtr mObject;
  mutable std::mutex mMutex;
};
}
