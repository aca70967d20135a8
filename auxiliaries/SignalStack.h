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
  explicit SignalStack(size_t size = 1 << 16) : mMemory(new char[size])
  {
    const stack_t own = {mMemory.get(), 0, size};
    sigaltstack(&own, &mFormer);
  }
  ~SignalStack() { sigaltstack(&mFormer, nullptr); }
  SignalStack(const SignalStack&) = delete;

private:
  const std::unique_ptr<char[]> mMemory;
  stack_t mFormer = {};
};
}
