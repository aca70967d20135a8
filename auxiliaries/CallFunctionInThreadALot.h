#pragma once

#include "auxiliaries/ThreadWrapper.h"

#include <functional>

namespace lirka::aux
{
/// Keeps a thread alive that calls one function each time it is asked to.
class CallFunctionInThreadALot : public ThreadWrapper
{
public:
  explicit CallFunctionInThreadALot(std::function<void()> function);
  ~CallFunctionInThreadALot() override;

  /// Asks for one more call, which follows those already asked for. Stopping the thread drops what has not begun.
  void execute();
  /// Whether a call is pending or under way.
  bool isExecuting() const;

private:
  struct Work;

  boost::shared_ptr<detail::ThreadWorker> resetWorker() override;

  const boost::shared_ptr<Work> mWork;
};
}
