#pragma once

#include "auxiliaries/LoopedThread.h"

#include <functional>

namespace lirka::aux
{
/// A looped thread whose steps call a function with the step's time.
class LoopFunctionInThread : public LoopedThread
{
public:
  explicit LoopFunctionInThread(std::function<void(unit::Time)> function);
  ~LoopFunctionInThread() override;

  void step(unit::Time time) override;

private:
  const boost::shared_ptr<const std::function<void(unit::Time)>> mFunction;
};
}
