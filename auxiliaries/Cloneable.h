/*
 * Copies objects through a pointer to their base: Cloneable casts itself down to Derived, which
 * must inherit from it, and hands that to the copy constructor.
 */
#pragma once

#include <boost/smart_ptr/make_shared.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>

namespace lirka::aux
{
template<class T> class CloneableBase
{
public:
  virtual ~CloneableBase() = default;
  virtual boost::shared_ptr<T> clone() const = 0;
};

/// Implements clone() by the copy constructor of Derived.
template<class Derived, class Base> class Cloneable : public virtual CloneableBase<Base>
{
public:
  boost::shared_ptr<Base> clone() const override
  {
    return boost::make_shared<Derived>(static_cast<const Derived&>(*this));
  }
};
}
