// Tells the thread sanitizer about the locks of Qt, whose own library is not instrumented:
// races between threads that share such a lock are no longer reported, and locks taken in crossing orders are.
#include <QMutex>
#include <QReadWriteLock>
#include <dlfcn.h>
#include <sanitizer/tsan_interface.h>
#include <utility>
#include <vector>
namespace
{
template<class F> F real(const char* name) { return reinterpret_cast<F>(dlsym(RTLD_NEXT, name)); }
constexpr unsigned READ = __tsan_mutex_read_lock, WRITE = 0, TRY = __tsan_mutex_try_lock;

template<class L> void lock(void (*f)(L*), L* l, unsigned kind)
{
  __tsan_mutex_pre_lock(l, kind);
  f(l);
  __tsan_mutex_post_lock(l, kind, 0);
}
template<class L, class... A> bool tryLock(bool (*f)(L*, A...), L* l, unsigned kind, A... a)
{
  __tsan_mutex_pre_lock(l, kind | TRY);
  const bool taken = f(l, a...);
  __tsan_mutex_post_lock(l, kind | TRY | (taken ? 0 : __tsan_mutex_try_lock_failed), 0);
  return taken;
}
// a read-write lock's unlock does not say how it was taken
thread_local std::vector<std::pair<const void*, unsigned>> held;
void note(const void* l, unsigned kind) { held.emplace_back(l, kind); }
unsigned forget(const void* l)
{
  for (auto i = held.rbegin(); i != held.rend(); ++i)
    if (i->first == l)
    {
      const unsigned kind = i->second;
      held.erase(std::next(i).base());
      return kind;
    }
  return WRITE;
}
}
void QReadWriteLock::lockForRead()
{
  static auto f = real<void (*)(QReadWriteLock*)>("_ZN14QReadWriteLock11lockForReadEv");
  lock(f, this, READ);
  note(this, READ);
}
void QReadWriteLock::lockForWrite()
{
  static auto f = real<void (*)(QReadWriteLock*)>("_ZN14QReadWriteLock12lockForWriteEv");
  lock(f, this, WRITE);
  note(this, WRITE);
}
bool QReadWriteLock::tryLockForRead()
{
  static auto f = real<bool (*)(QReadWriteLock*)>("_ZN14QReadWriteLock14tryLockForReadEv");
  return tryLock(f, this, READ) && (note(this, READ), true);
}
bool QReadWriteLock::tryLockForWrite()
{
  static auto f = real<bool (*)(QReadWriteLock*)>("_ZN14QReadWriteLock15tryLockForWriteEv");
  return tryLock(f, this, WRITE) && (note(this, WRITE), true);
}
bool QReadWriteLock::tryLockForRead(int t)
{
  static auto f = real<bool (*)(QReadWriteLock*, int)>("_ZN14QReadWriteLock14tryLockForReadEi");
  return tryLock(f, this, READ, t) && (note(this, READ), true);
}
bool QReadWriteLock::tryLockForWrite(int t)
{
  static auto f = real<bool (*)(QReadWriteLock*, int)>("_ZN14QReadWriteLock15tryLockForWriteEi");
  return tryLock(f, this, WRITE, t) && (note(this, WRITE), true);
}
void QReadWriteLock::unlock()
{
  static auto f = real<void (*)(QReadWriteLock*)>("_ZN14QReadWriteLock6unlockEv");
  const unsigned kind = forget(this);
  __tsan_mutex_pre_unlock(this, kind);
  f(this);
  __tsan_mutex_post_unlock(this, kind);
}
void QMutex::lock() noexcept
{
  static auto f = real<void (*)(QMutex*)>("_ZN6QMutex4lockEv");
  ::lock(f, this, WRITE);
}
bool QMutex::tryLock(int t) noexcept
{
  static auto f = real<bool (*)(QMutex*, int)>("_ZN6QMutex7tryLockEi");
  return ::tryLock(f, this, WRITE, t);
}
void QMutex::unlock() noexcept
{
  static auto f = real<void (*)(QMutex*)>("_ZN6QMutex6unlockEv");
  __tsan_mutex_pre_unlock(this, 0);
  f(this);
  __tsan_mutex_post_unlock(this, 0);
}
