#pragma once

#include <atomic>

namespace lirka::aux
{
/// Carries the reference count of objects held by intrusive pointers; the last pointer deletes the object.
class IntrusivePtrBase
{
public:
  IntrusivePtrBase() = default;
  IntrusivePtrBase(const IntrusivePtrBase&) = delete;
  IntrusivePtrBase& operator=(const IntrusivePtrBase&) = delete;
  virtual ~IntrusivePtrBase();

private:
  friend void intrusive_ptr_add_ref(const IntrusivePtrBase* object)
  {
    object->mCount.fetch_add(1, std::memory_order_relaxed);
  }
  friend void intrusive_ptr_release(const IntrusivePtrBase* object)
  {
    if (object->mCount.fetch_sub(1, std::memory_order_acq_rel) == 1)
      destroy(object);
  }

  /// Apart from the count, so that copying a pointer stays small.
  static void destroy(const IntrusivePtrBase* object);

  mutable std::atomic<int> mCount{0};
};
}
