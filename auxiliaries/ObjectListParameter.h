#pragma once

#include "auxiliaries/ObjectHoldingParameter.h"

namespace lirka::aux
{
/// A parameter that holds an ordered list of configurable objects, whose classes the user chooses.
/// ObjectListParameterTemplate is its one kind; editors use this base.
class ObjectListParameter : public ObjectHoldingParameter
{
public:
  using ObjectHoldingParameter::ObjectHoldingParameter;

  virtual size_t size() const = 0;
  void removeAll();
  /// Leaves only allowed types in the whole list.
  void listTypes(std::vector<std::string>& typeIds) const override;
  /// Restricts what users are offered; without any, they are offered all. Reading takes every type.
  void setAllowedTypes(std::vector<std::string> typeIds) { mAllowedTypes = typeIds; }
  virtual void pushBack(const std::string& typeId) = 0;
  /// Inserts a new object before the one at the index; the list's size as index appends it.
  virtual void insert(size_t index, const std::string& typeId) = 0;
  virtual void removeObject(size_t index) = 0;

  /// The slots get the index that the object has or had, before valueChanged() is emitted.
  Connection connectToObjectAddedSignal(const Callback<int>& slot) { return mObjectAddedSignal.connect(slot); }
  Connection connectToObjectRemovedSignal(const Callback<int>& slot) { return mObjectRemovedSignal.connect(slot); }

  /// The entry holds each object's configuration under the object's type.
  void writeToNode(ConfigurationNode& root) const override;
  void writeToNodeXML(ConfigurationNode& root) const override;

  bool canHaveConfigurableChildren() const override { return true; }
  size_t getNumberOfConfigurableChildren() const override { return size(); }

protected:
  void announceAdded(size_t index);
  void announceRemoved(size_t index);

private:
  void write(ConfigurationNode& root, const std::string& key) const;

  LazySignal<void(int)> mObjectAddedSignal;
  LazySignal<void(int)> mObjectRemovedSignal;
  std::vector<std::string> mAllowedTypes;
};
}
