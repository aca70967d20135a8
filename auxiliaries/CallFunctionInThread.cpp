#include "auxiliaries/CallFunctionInThread.h"

#include "auxiliaries/detail/ThreadWorker.h"

#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::aux
{
namespace
{
class Worker : public detail::ThreadWorker
{
public:
  Worker(ThreadWrapper* wrapper, const boost::shared_ptr<const std::function<void()>>& function)
    : ThreadWorker(wrapper),
      mFunction(function)
  {}

  void work() override
  {
    (*mFunction)();
    if (mpWrapper)
      mpWrapper->requestStop();
  }

private:
  // Shared, since the function may destroy the wrapper that it is called for.
  const boost::shared_ptr<const std::function<void()>> mFunction;
};
}

CallFunctionInThread::CallFunctionInThread(std::function<void()> function)
  : mFunction(boost::make_shared<const std::function<void()>>(std::move(function)))
{
  setReallocateOnStart(false);
}

CallFunctionInThread::~CallFunctionInThread() { stop(); }

boost::shared_ptr<detail::ThreadWorker> CallFunctionInThread::resetWorker()
{
  return boost::make_shared<Worker>(this, mFunction);
}
}
