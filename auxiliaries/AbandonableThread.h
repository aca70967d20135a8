#pragma once

#include <functional>
#include <future>
#include <memory>
#include <thread>

namespace lirka::aux
{
/// Does work that may stall, such as reading from a device, piece by piece in a thread of its own.
///
/// Whoever begins a piece waits for its result only as long as he likes. The destructor waits for a moment as well; a
/// thread that is still at work then goes on alone and ends by itself. So each piece must own all that it uses.
class AbandonableThread
{
public:
  AbandonableThread();
  ~AbandonableThread();
  AbandonableThread(const AbandonableThread&) = delete;

  template<class Work> auto begin(Work work)
  {
    using Result = std::invoke_result_t<Work>;
    const auto promise = std::make_shared<std::promise<Result>>();
    append([promise, work = std::move(work)]() mutable {
      try
      {
        if constexpr (std::is_void_v<Result>)
          work(), promise->set_value();
        else
          promise->set_value(work());
      }
      catch (...)
      {
        promise->set_exception(std::current_exception());
      }
    });
    return promise->get_future();
  }

  /// Does the work again and again until it returns false; other pieces are done in between. It must not throw.
  void repeat(std::function<bool()> work);

private:
  struct Queue;

  void append(std::function<void()> work);

  const std::shared_ptr<Queue> mQueue;
  std::thread mThread;
};
}
