#pragma once

#include <atomic>
#include <boost/signals2/signal.hpp>
#include <memory>
#include <string>

namespace lirka::aux
{
/// What the operations that connect to signals take and return.
template<class... Arguments> using Callback = boost::function<void(Arguments...)>;
using Connection = boost::signals2::connection;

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
  ~LazySignal();

  boost::signals2::connection connect(const boost::function<void(Arguments...)>& slot);
  void operator()(const Arguments&... arguments) const;

private:
  Signal& getSignal();

  std::atomic<Signal*> mSignal{nullptr};
};

// Not inline, so that the signals named below cost other sources no compile time: they took a fifth of it.
template<class... Arguments> LazySignal<void(Arguments...)>::~LazySignal()
{
  delete mSignal.load(std::memory_order_acquire);
}

template<class... Arguments>
boost::signals2::connection LazySignal<void(Arguments...)>::connect(const boost::function<void(Arguments...)>& slot)
{
  return getSignal().connect(slot);
}

template<class... Arguments> void LazySignal<void(Arguments...)>::operator()(const Arguments&... arguments) const
{
  if (const Signal* signal = mSignal.load(std::memory_order_acquire))
    (*signal)(arguments...);
}

template<class... Arguments> auto LazySignal<void(Arguments...)>::getSignal() -> Signal&
{
  Signal* present = mSignal.load(std::memory_order_acquire);
  if (present)
    return *present;
  auto created = std::make_unique<Signal>();
  // Another thread may have been faster; both must then use the same signal.
  return mSignal.compare_exchange_strong(present, created.get(), std::memory_order_acq_rel) ? *created.release()
                                                                                            : *present;
}

extern template class LazySignal<void()>;
extern template class LazySignal<void(bool)>;
extern template class LazySignal<void(int)>;
extern template class LazySignal<void(size_t)>;
extern template class LazySignal<void(double)>;
extern template class LazySignal<void(unsigned int)>;
extern template class LazySignal<void(unsigned int, unsigned int)>;
extern template class LazySignal<void(const std::string&)>;
extern template class LazySignal<void(const std::string&, const std::string&)>;
extern template class LazySignal<void(int, const std::string&)>;
extern template class LazySignal<void(unsigned int, const std::string&)>;
extern template class LazySignal<void(unsigned int, const std::string&, const std::string&)>;
}
