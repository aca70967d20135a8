// A set of ten data locks, taken and released as each cycle of a step does it, beside the ten bare locks.
#include "auxiliaries/Lockable.h"

#include <array>
#include <benchmark/benchmark.h>

using namespace lirka::aux;

namespace
{
// Shared by the benchmarks with and without a set, so that they differ just in the way the locks
// are taken.
std::array<QReadWriteLock, 10> locks;

class Element : public Lockable
{
public:
  Element()
  {
    // Puts the ten locks into one set, taken below as number 0. Even ones are for reading and odd
    // ones for writing, as in bareLocks.
    for (size_t i = 0; i < locks.size(); ++i)
      addLock(&locks[i], i % 2 ? LOCK_TYPE_WRITE : LOCK_TYPE_READ, defineLockSet("role"));
  }
};

void bareLocks(benchmark::State& state)
{
  for (auto _ : state)
  {
    for (size_t i = 0; i < locks.size(); ++i)
      if (i % 2)
        locks[i].lockForWrite();
      else
        locks[i].lockForRead();
    for (QReadWriteLock& lock : locks)
      lock.unlock();
  }
}

void lockSet(benchmark::State& state)
{
  const Element element;
  for (auto _ : state)
  {
    element.lockAll(0);
    element.unlockAll(0);
  }
}

void lockSetInScope(benchmark::State& state)
{
  const Element element;
  // The locker is destroyed at the end of each pass, which releases the locks before the next one
  // takes them.
  for (auto _ : state)
    const Lockable::Locker locker(element, 0);
}

void recursiveLock(benchmark::State& state)
{
  // Recursive mode has to keep track of the threads that hold the lock, even where one takes it
  // just once.
  QReadWriteLock lock(QReadWriteLock::Recursive);
  for (auto _ : state)
  {
    lock.lockForRead();
    lock.unlock();
  }
}
}

BENCHMARK(bareLocks);
BENCHMARK(lockSet);
BENCHMARK(lockSetInScope);
BENCHMARK(recursiveLock);
BENCHMARK_MAIN();
