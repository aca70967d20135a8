#pragma once

#include <QPointer>

namespace lirka::aux
{
class ThreadWrapper;

namespace detail
{
/// What the thread of a thread wrapper does.
class ThreadWorker
{
public:
  explicit ThreadWorker(ThreadWrapper* wrapper);
  ThreadWorker(const ThreadWorker&) = delete;
  ThreadWorker& operator=(const ThreadWorker&) = delete;
  virtual ~ThreadWorker();

  /// Returns once the wrapper's stop was requested. A worker that is done by itself requests the stop first: one that
  /// returns without a request is called again, since somebody started the thread anew in the last moment.
  virtual void work() = 0;

protected:
  /// Null once work() itself has led to the wrapper's destruction.
  const QPointer<ThreadWrapper> mpWrapper;
};
}
}
