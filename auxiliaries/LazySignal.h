#pragma once

#include <atomic>
#include <boost/signals2/signal.hpp>
#include <memory>

namespace lirka::aux
{
/// A signal that takes up one pointer until somebody connects to it, for classes with many signals and many objects:
/// a boost::signals2::signal allocates several blocks as soon as it exists. Threads may connect and emit at any time.
template<class Signature> class LazySignal;

template<class... Arguments> class LazySignal<void(Arguments...)>
{
  using Signal = boost::signals2::signal<void(Arguments...)>;

public:
  LazySignal() = default;
  LazySignal(const LazySignal&) = delete;
  LazySignal& operator=(const LazySignal&) = delete;
  ~LazySignal() { delete mSignal.load(std::memory_order_acquire); }

  boost::signals2::connection connect(const typename Signal::slot_type& slot) { return getSignal().connect(slot); }

  void operator()(const Arguments&... arguments) const
  {
    if (const Signal* signal = mSignal.load(std::memory_order_acquire))
      (*signal)(arguments...);
  }

private:
  Signal& getSignal()
  {
    Signal* present = mSignal.load(std::memory_order_acquire);
    if (present)
      return *present;
    auto created = std::make_unique<Signal>();
    // Another thread may have been faster; both must then use the same signal.
    return mSignal.compare_exchange_strong(present, created.get(), std::memory_order_acq_rel) ? *created.release()
                                                                                              : *present;
  }

  std::atomic<Signal*> mSignal{nullptr};
};
}
