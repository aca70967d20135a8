#pragma once

#include "auxiliaries/ThreadWrapper.h"

#include <functional>

namespace lirka::aux
{
/// Calls a function once in a thread of its own each time it is started.
class CallFunctionInThread : public ThreadWrapper
{
public:
  explicit CallFunctionInThread(std::function<void()> function);
  ~CallFunctionInThread() override;

private:
  boost::shared_ptr<detail::ThreadWorker> resetWorker() override;

  const boost::shared_ptr<const std::function<void()>> mFunction;
};
}
