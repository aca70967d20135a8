/*
 * Runs a stored function as the step of a looped thread.
 */
#include "auxiliaries/LoopFunctionInThread.h"

#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::aux
{
LoopFunctionInThread::LoopFunctionInThread(std::function<void(unit::Time)> function)
  : mFunction(boost::make_shared<const std::function<void(unit::Time)>>(std::move(function)))
{}

// Stops the thread while mFunction, which its steps use, still exists.
LoopFunctionInThread::~LoopFunctionInThread() { stop(); }

void LoopFunctionInThread::step(unit::Time time)
{
  const auto function = mFunction; // The function may destroy this object.
  (*function)(time);
}
}
