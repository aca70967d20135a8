#pragma once

#include <csignal>
#include <memory>

namespace lirka::aux
{
/// While it lives, handlers of signals run in the calling thread even when its own stack has overflowed: a robot has to
/// be braked after endless recursion, too.
class SignalStack
{
public:
  SignalStack()
  {
    const stack_t own = {mMemory.get(), 0, SIZE};
    sigaltstack(&own, &mFormer);
  }
  ~SignalStack() { sigaltstack(&mFormer, nullptr); }
  SignalStack(const SignalStack&) = delete;

private:
  static constexpr size_t SIZE = 1 << 16;

  const std::unique_ptr<char[]> mMemory{new char[SIZE]};
  stack_t mFormer = {};
};
}
