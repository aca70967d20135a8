#pragma once

namespace lirka::aux
{
/// Creates objects of one class for those who know only its base.
template<class BasePtr> class Factory
{
public:
  using Base = typename BasePtr::element_type;

  virtual ~Factory() = default;
  virtual BasePtr allocate() const = 0;
  /// The caller owns the object.
  virtual Base* allocateRaw() const = 0;
};

template<class BasePtr, class DerivedPtr> class FactoryDerived : public Factory<BasePtr>
{
public:
  BasePtr allocate() const override { return DerivedPtr(new typename DerivedPtr::element_type()); }
  typename Factory<BasePtr>::Base* allocateRaw() const override { return new typename DerivedPtr::element_type(); }
};
}
