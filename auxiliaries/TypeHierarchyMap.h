#pragma once

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

#include <algorithm>
#include <boost/smart_ptr/enable_shared_from_this.hpp>
#include <boost/smart_ptr/make_shared.hpp>
#include <boost/smart_ptr/owner_less.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>
#include <set>
#include <typeinfo>

namespace lirka::aux
{
/// Values for the classes below a base class. An object whose class is not registered finds the value of the most
/// derived registered class that it is a kind of. Each class needs a default constructor, since types are compared by
/// samples. Fill the map before several threads read it.
template<class Base, class Value> class TypeHierarchyMap
{
public:
  class Node;
  using NodePtr = boost::shared_ptr<Node>;
  using Nodes = std::set<NodePtr, boost::owner_less<NodePtr>>;
  using InstancePtr = boost::shared_ptr<const Base>;

  TypeHierarchyMap() : mRoot(boost::make_shared<NodeTemplate<Base>>(Value())) {}

  /// A class that is registered already gets the new value.
  template<class T> void insert(const Value& value)
  {
    const InstancePtr sample = boost::make_shared<T>();
    if (const NodePtr node = mRoot->findExactNode(sample))
      node->value() = value;
    else
      place(boost::make_shared<NodeTemplate<T>>(value));
  }
  bool hasExactNode(const InstancePtr& instance) const { return mRoot->findExactNode(instance) != nullptr; }
  NodePtr getExactNode(const InstancePtr& instance) const
  {
    const NodePtr node = mRoot->findExactNode(instance);
    if (!node)
      LIRKA_THROW(UnknownTypeException, "The type cannot be found in this hierarchy.");
    return node;
  }
  const NodePtr& getRoot() const { return mRoot; }

private:
  template<class T> class NodeTemplate;

  /// Between the registered classes right above it and those right below it.
  void place(const NodePtr& node)
  {
    Nodes all, above, below;
    mRoot->collectConnectedNodes(all);
    all.insert(mRoot);
    for (const NodePtr& other : all)
      if (other->isKindOf(node->getSample()))
        above.insert(other);
      else if (node->isKindOf(other->getSample()))
        below.insert(other);
    for (const NodePtr& base : above)
      if (std::none_of(above.begin(), above.end(), [&](const NodePtr& other) { return other->isDescendantOf(base); }))
        base->addChild(node);
    for (const NodePtr& derived : below)
    {
      for (const NodePtr& base : above)
        base->removeChild(derived);
      if (std::none_of(below.begin(), below.end(),
                       [&](const NodePtr& other) { return derived->isDescendantOf(other); }))
        node->addChild(derived);
    }
  }

  const NodePtr mRoot;
};

/// A registered class with its value, below the registered classes that it derives from.
template<class Base, class Value>
class TypeHierarchyMap<Base, Value>::Node : public boost::enable_shared_from_this<Node>
{
public:
  virtual ~Node() = default;
  virtual std::string getTypeName() const = 0;
  virtual bool isExactType(const InstancePtr& instance) const = 0;
  virtual bool isKindOf(const InstancePtr& instance) const = 0;

  const InstancePtr& getSample() const { return mSample; }
  Value& value() { return mValue; }
  const Value& value() const { return mValue; }
  const Nodes& getChildren() const { return mChildren; }

  /// Null when the instance's very class is not registered.
  NodePtr findExactNode(const InstancePtr& instance)
  {
    if (isExactType(instance))
      return this->shared_from_this();
    for (const NodePtr& child : mChildren)
      if (child->isKindOf(instance))
        if (const NodePtr node = child->findExactNode(instance))
          return node;
    return NodePtr();
  }
  /// The most derived class that the instance is a kind of; this one only for instances of its very class.
  NodePtr findClosestNode(const InstancePtr& instance)
  {
    if (const NodePtr exact = findExactNode(instance))
      return exact;
    Nodes matching;
    collectMatchingNodes(instance, matching);
    matching.erase(this->shared_from_this());
    const auto countBases = [&](const NodePtr& node) {
      return std::count_if(matching.begin(), matching.end(),
                           [&](const NodePtr& base) { return node->isDescendantOf(base); });
    };
    const auto closest =
      std::max_element(matching.begin(), matching.end(), [&](const NodePtr& first, const NodePtr& second) {
        return countBases(first) < countBases(second);
      });
    if (closest == matching.end())
      LIRKA_THROW(UnknownTypeException, "Could not find a matching node for the instance.");
    return *closest;
  }
  void collectMatchingNodes(const InstancePtr& instance, Nodes& nodes)
  {
    if (isKindOf(instance))
      nodes.insert(this->shared_from_this());
    for (const NodePtr& child : mChildren)
      child->collectMatchingNodes(instance, nodes);
  }
  void collectConnectedNodes(Nodes& nodes) const
  {
    for (const NodePtr& child : mChildren)
      if (nodes.insert(child).second)
        child->collectConnectedNodes(nodes);
  }
  bool isDescendantOf(const NodePtr& node) const
  {
    const auto descends = [&](const NodePtr& child) { return child.get() == this || isDescendantOf(child); };
    return std::any_of(node->mChildren.begin(), node->mChildren.end(), descends);
  }
  void addChild(const NodePtr& node) { mChildren.insert(node); }
  void removeChild(const NodePtr& node) { mChildren.erase(node); }

protected:
  Node(const InstancePtr& sample, const Value& value) : mSample(sample), mValue(value) {}

private:
  const InstancePtr mSample;
  Value mValue;
  Nodes mChildren;
};

template<class Base, class Value>
template<class T>
class TypeHierarchyMap<Base, Value>::NodeTemplate : public TypeHierarchyMap<Base, Value>::Node
{
public:
  explicit NodeTemplate(const Value& value) : Node(boost::make_shared<T>(), value) {}

  std::string getTypeName() const override { return unmangleName(typeid(T)); }
  bool isExactType(const InstancePtr& instance) const override { return instance && typeid(*instance) == typeid(T); }
  bool isKindOf(const InstancePtr& instance) const override { return dynamic_cast<const T*>(instance.get()); }
};
}
