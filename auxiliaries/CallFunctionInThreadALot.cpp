#include "auxiliaries/CallFunctionInThreadALot.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/detail/ThreadWorker.h"

#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::aux
{
/// Shared with the worker, since the function may destroy the wrapper that it is called for.
struct CallFunctionInThreadALot::Work
{
  explicit Work(std::function<void()> function) : function(std::move(function)) {}

  const std::function<void()> function;
  std::atomic<unsigned int> pendingCalls{0};
};

namespace
{
template<class Work> class Worker : public detail::ThreadWorker
{
public:
  Worker(ThreadWrapper* wrapper, const boost::shared_ptr<Work>& work) : ThreadWorker(wrapper), mWork(work) {}

  void work() override
  {
    while (mpWrapper && !mpWrapper->stopRequested())
      if (mWork->pendingCalls > 0)
      {
        mWork->function();
        --mWork->pendingCalls;
      }
      else
        mpWrapper->pauseUntil(std::chrono::steady_clock::time_point::max());
  }

private:
  const boost::shared_ptr<Work> mWork;
};

void warn(const std::string& message)
{
  Singleton<Log>::getInstance()->warning(message, "lirka::aux::CallFunctionInThreadALot::execute()");
}
}

CallFunctionInThreadALot::CallFunctionInThreadALot(std::function<void()> function)
  : mWork(boost::make_shared<Work>(std::move(function)))
{
  setReallocateOnStart(false);
}

CallFunctionInThreadALot::~CallFunctionInThreadALot() { stop(); }

void CallFunctionInThreadALot::execute()
{
  if (isExecuting())
    warn("Calling execute() on a still calculating execute(). check isExecuting() before calling execute()!");
  if (!isRunning())
    return warn("calling execute() on a not running thread! did you forget to start() it?");
  ++mWork->pendingCalls;
  wake();
}

bool CallFunctionInThreadALot::isExecuting() const { return isRunning() && mWork->pendingCalls > 0; }

boost::shared_ptr<detail::ThreadWorker> CallFunctionInThreadALot::resetWorker()
{
  mWork->pendingCalls = 0;
  return boost::make_shared<Worker<Work>>(this, mWork);
}
}
