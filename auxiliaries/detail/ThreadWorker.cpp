/*
 * Stores the wrapper without owning it; QPointer needs its complete type here.
 */
#include "auxiliaries/detail/ThreadWorker.h"

#include "auxiliaries/ThreadWrapper.h"

namespace lirka::aux::detail
{
ThreadWorker::ThreadWorker(ThreadWrapper* wrapper) : mpWrapper(wrapper) {}

ThreadWorker::~ThreadWorker() = default;
}
