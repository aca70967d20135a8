#pragma once

#include "auxiliaries/Exceptions.h"

#include <atomic>
#include <boost/smart_ptr/shared_ptr.hpp>

namespace lirka::aux
{
/// The one process-wide instance of a class, created on first use and released at the end of the process.
/// Singletons die in the reverse order in which their constructors finished: a constructor that touches every
/// singleton which its destructor needs keeps them alive long enough.
template<class T> class Singleton
{
public:
  /// Throws DeadReferenceException once the instance is gone.
  static boost::shared_ptr<T> getInstance()
  {
    if (mDestroyed.load(std::memory_order_acquire))
      LIRKA_THROW(DeadReferenceException, "A dead-reference occurred in a singleton.");
    static const Holder holder;
    return holder.instance;
  }

private:
  struct Holder
  {
    ~Holder() { mDestroyed.store(true, std::memory_order_release); }
    boost::shared_ptr<T> instance{new T()};
  };

  ~Singleton() = default;

  static inline std::atomic<bool> mDestroyed{false};
};
}
