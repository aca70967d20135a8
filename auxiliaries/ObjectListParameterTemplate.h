#pragma once

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/ObjectParameterTemplate.h"
#include "auxiliaries/warnOfTextForList.h"

namespace lirka::aux
{
/// Holds objects of registered classes derived from T, such as the kernels of a lateral interaction.
template<class T> class ObjectListParameterTemplate : public ObjectListParameter
{
public:
  using ObjectPtr = boost::shared_ptr<T>;
  using Objects = std::vector<ObjectPtr>;

  /// An empty list that every configuration must contain.
  ObjectListParameterTemplate(Configurable* owner, const std::string& name) : ObjectListParameter(owner, name, false) {}
  /// Starts with the default objects themselves, and makeDefault() brings them back with all changes made to them.
  ObjectListParameterTemplate(Configurable* owner, const std::string& name, const Objects& defaultObjects)
    : ObjectListParameter(owner, name, true),
      mDefaultObjects(defaultObjects)
  {
    makeDefault();
  }

  /// A copy of the list. Loop over it rather than over indices: an editor may change the list at any time.
  Objects getValue() const
  {
    const std::lock_guard<std::recursive_mutex> guard(mMutex);
    return mObjects;
  }

  size_t size() const override
  {
    const std::lock_guard<std::recursive_mutex> guard(mMutex);
    return mObjects.size();
  }

  ObjectPtr at(size_t index) const
  {
    const std::lock_guard<std::recursive_mutex> guard(mMutex);
    LIRKA_ASSERT(index < this->size());
    return mObjects[index];
  }

  void pushBack(const ObjectPtr& object) { insert(END, object); }
  void pushBack(const std::string& typeId) override { pushBack(ObjectTypes<T>::create(typeId)); }
  void insert(size_t index, const std::string& typeId) override { insert(index, ObjectTypes<T>::create(typeId)); }
  void insert(size_t index, const ObjectPtr& object)
  {
    {
      const std::lock_guard<std::recursive_mutex> guard(mMutex);
      if (index == END)
        index = mObjects.size();
      LIRKA_ASSERT(index <= this->size());
      mObjects.insert(mObjects.begin() + index, object);
    }
    setOwnerAsParent(object);
    announceAdded(index);
  }

  void removeObject(size_t index) override
  {
    ObjectPtr removed; // Others' destructors run without the lock.
    {
      const std::lock_guard<std::recursive_mutex> guard(mMutex);
      if (index >= mObjects.size())
        LIRKA_THROW(IndexOutOfRangeException, "The index is out of range.");
      removed = mObjects[index];
      mObjects.erase(mObjects.begin() + index);
    }
    announceRemoved(index);
  }

  /// Announces nothing.
  void makeDefault() override
  {
    Objects objects = mDefaultObjects;
    {
      const std::lock_guard<std::recursive_mutex> guard(mMutex);
      mObjects.swap(objects);
    }
    setOwnerAsParent();
    updateLockSetOfOwner();
  }

  std::string getTypeOfObject(ConstConfigurablePtr object) const override
  {
    return ObjectTypes<T>::factories()->getTypeId(object);
  }

  void readFromNode(const ConfigurationNode& node) override
  {
    warnOfTextForList(*this, node);
    removeAll();
    FirstFailure failure;
    for (const auto& entry : node)
      failure.attempt([&] {
        const ObjectPtr object = ObjectTypes<T>::create(entry.first);
        pushBack(object);
        object->readConfiguration(entry.second);
      });
    failure.rethrow();
  }

protected:
  std::vector<ConfigurablePtr> getHeldObjects() const override
  {
    const std::lock_guard<std::recursive_mutex> guard(mMutex);
    return {mObjects.begin(), mObjects.end()};
  }
  ConstConfigurablePtr retrieveConfigurableChild(size_t index) const override { return at(index); }
  std::vector<std::string> listRegisteredTypes() const override { return ObjectTypes<T>::factories()->listTypes(); }

private:
  static constexpr size_t END = -1;

  const Objects mDefaultObjects;
  Objects mObjects;
  mutable std::recursive_mutex mMutex;
};
}
