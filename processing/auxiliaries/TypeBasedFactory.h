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
/// Finds for an object, by its class, the factory of what belongs to it. Entries for its very class come first.
template<class KeyPtr, class ValuePtr> class TypeBasedFactory
{
public:
  using FactoryPtr = boost::shared_ptr<lirka::aux::Factory<ValuePtr>>;

  /// For objects of this very class. Returns true, for load-time registrations.
  template<class Key, class Value> bool add()
  {
    return enter<Value>(mEntries.begin(), [](const KeyPtr& key) { return typeid(*key) == typeid(Key); });
  }
  /// Also for those of derived classes.
  template<class Key, class Value> bool addDerived()
  {
    return enter<Value>(mEntries.end(),
                        [](const KeyPtr& key) { return dynamic_cast<const Key*>(key.get()) != nullptr; });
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
  using Entries = std::vector<std::pair<std::function<bool(const KeyPtr&)>, FactoryPtr>>;

  template<class Value> bool enter(typename Entries::iterator place, const std::function<bool(const KeyPtr&)>& fits)
  {
    mEntries.emplace(place, fits, boost::make_shared<lirka::aux::FactoryDerived<ValuePtr, boost::shared_ptr<Value>>>());
    return true;
  }

  Entries mEntries;
};
}
