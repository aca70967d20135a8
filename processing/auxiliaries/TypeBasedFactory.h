#pragma once

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Factory.h"
#include "auxiliaries/stringFunctions.h"

#include <boost/smart_ptr/make_shared.hpp>
#include <functional>
#include <typeinfo>
#include <vector>

namespace lirka::proc::aux
{
/// Finds for an object, by its class, the factory of what belongs to it. Of several entries that fit, the first counts.
template<class KeyPtr, class ValuePtr> class TypeBasedFactory
{
public:
  using FactoryPtr = boost::shared_ptr<lirka::aux::Factory<ValuePtr>>;

  /// For objects of this very class. Returns true, for load-time registrations.
  template<class Key, class Value> bool add()
  {
    return enter<Value>([](const KeyPtr& key) { return typeid(*key) == typeid(Key); });
  }
  /// Also for those of derived classes.
  template<class Key, class Value> bool addDerived()
  {
    return enter<Value>([](const KeyPtr& key) { return dynamic_cast<const Key*>(key.get()) != nullptr; });
  }
  /// Throws UnknownTypeException.
  FactoryPtr getFactoryFor(const KeyPtr& key) const
  {
    for (const auto& [fits, factory] : mEntries)
      if (fits(key))
        return factory;
    LIRKA_THROW(lirka::aux::UnknownTypeException, "Type of the base pointer (" + lirka::aux::objectTypeToString(*key)
                                                    + ") is not handled in the TypeBasedFactory.");
  }

private:
  template<class Value> bool enter(const std::function<bool(const KeyPtr&)>& fits)
  {
    mEntries.emplace_back(fits, boost::make_shared<lirka::aux::FactoryDerived<ValuePtr, boost::shared_ptr<Value>>>());
    return true;
  }

  std::vector<std::pair<std::function<bool(const KeyPtr&)>, FactoryPtr>> mEntries;
};
}
