// Linked into the tests and programs of the tsan preset. Qt's library is not instrumented, so the thread sanitizer
// would take every value that a QReadWriteLock or QMutex guards for a race, every value that a finished QThread leaves
// behind, and everything that a queued call brings to another thread. The functions here stand in for Qt's and tell the
// sanitizer of them. It then reports locks taken in crossing orders as well.
#include <QDeadlineTimer>
#include <QMutex>
#include <QReadWriteLock>
#include <QThread>
#include <QThreadPool>
#include <QWaitCondition>
#include <algorithm>
#include <dlfcn.h>
#include <functional>
#include <memory>
#include <sanitizer/tsan_interface.h>
#include <utility>
#include <vector>

/// Only what happens inside other libraries.
/// - A thread wakes those who wait for its end, and they may delete it at once; how Qt orders the two remains unseen.
/// - So does the lock under which Qt hands events from thread to thread: what its library itself allocates, copies and
///   frees is not looked at. What our functions do is, whoever calls them.
/// - So do the threads in which Qt scales pictures, and the one that waits for news from the display.
/// - So does OpenCV's counter of those who hold a matrix: the last one frees what others have read.
/// - OpenCV hands the parts of a matrix to threads that another library keeps.
/// - It reads series of pictures by a library with threads of its own.
/// - It looks for cameras by a library that tidies up at the end of the process, also while a thread still looks.
/// - OpenCV's picture files bring a library that takes two locks of its own in both orders.
/// - So does the lock under which Qt parts a parameter that a computation frees last from its kernel, which goes as
/// well.
/// - So does Qt with what OpenGL windows share, all in one thread. The driver draws in threads of its own.
///
/// One order of ours stays as well: a computation adapts also a kernel that its step has just lost, and takes that lock
/// beside the step's. Whoever still locked both would have had to begin before the loss.
extern "C" const char* __tsan_default_suppressions()
{
  return "race:QWaitCondition::~QWaitCondition\n"
         "called_from_lib:libQt5Core.so.5\n"
         "race:libQt5Gui.so\n"
         "race:libQt5XcbQpa.so\n"
         "race:libxcb.so\n"
         "race:lirka::aux::ParameterLockSet::~ParameterLockSet\n"
         "race:cv::Mat::deallocate\n"
         "race:cv::Mat::release\n"
         "race:cv::Mat::forEach_impl\n"
         "called_from_lib:libtbb.so.12\n"
         "deadlock:libgdal.so\n"
         "race:libavutil.so\n"
         "race:libdc1394.so\n"
         "deadlock:QOpenGLSharedResource\n"
         "race:swrast_dri.so\n"
         "deadlock:lirka::aux::conv::KernelList::setDimensionality\n";
}

namespace
{
constexpr unsigned int WRITE = 0;
constexpr unsigned int READ = __tsan_mutex_read_lock;

template<class Function> Function inQt(const char* mangledName)
{
  return reinterpret_cast<Function>(dlsym(RTLD_NEXT, mangledName));
}

template<class Lock> void take(void (*lockInQt)(Lock*), Lock* lock, unsigned int kind)
{
  __tsan_mutex_pre_lock(lock, kind);
  lockInQt(lock);
  __tsan_mutex_post_lock(lock, kind, 0);
}

template<class Lock, class... Timeout>
bool tryToTake(bool (*tryLockInQt)(Lock*, Timeout...), Lock* lock, unsigned int kind, Timeout... timeout)
{
  __tsan_mutex_pre_lock(lock, kind | __tsan_mutex_try_lock);
  const bool isTaken = tryLockInQt(lock, timeout...);
  __tsan_mutex_post_lock(lock, kind | __tsan_mutex_try_lock | (isTaken ? 0 : __tsan_mutex_try_lock_failed), 0);
  return isTaken;
}

template<class Lock> void release(void (*unlockInQt)(Lock*), Lock* lock, unsigned int kind)
{
  __tsan_mutex_pre_unlock(lock, kind);
  unlockInQt(lock);
  __tsan_mutex_post_unlock(lock, kind);
}

/// How the calling thread holds its read-write locks: their unlock() does not tell.
/// Never freed, since singletons still take locks when the main thread's own objects have gone.
thread_local std::vector<std::pair<const QReadWriteLock*, unsigned int>>& held =
  *new std::vector<std::pair<const QReadWriteLock*, unsigned int>>;

bool remember(bool isTaken, const QReadWriteLock* lock, unsigned int kind)
{
  if (isTaken)
    held.emplace_back(lock, kind);
  return isTaken;
}

unsigned int forget(const QReadWriteLock* lock)
{
  const auto last = std::find_if(held.rbegin(), held.rend(), [&](const auto& entry) { return entry.first == lock; });
  if (last == held.rend())
    return WRITE;
  const unsigned int kind = last->second;
  held.erase(std::next(last).base());
  return kind;
}
}

void QReadWriteLock::lockForRead()
{
  static const auto original = inQt<void (*)(QReadWriteLock*)>("_ZN14QReadWriteLock11lockForReadEv");
  take(original, this, READ);
  remember(true, this, READ);
}

void QReadWriteLock::lockForWrite()
{
  static const auto original = inQt<void (*)(QReadWriteLock*)>("_ZN14QReadWriteLock12lockForWriteEv");
  take(original, this, WRITE);
  remember(true, this, WRITE);
}

bool QReadWriteLock::tryLockForRead()
{
  static const auto original = inQt<bool (*)(QReadWriteLock*)>("_ZN14QReadWriteLock14tryLockForReadEv");
  return remember(tryToTake(original, this, READ), this, READ);
}

bool QReadWriteLock::tryLockForWrite()
{
  static const auto original = inQt<bool (*)(QReadWriteLock*)>("_ZN14QReadWriteLock15tryLockForWriteEv");
  return remember(tryToTake(original, this, WRITE), this, WRITE);
}

bool QReadWriteLock::tryLockForRead(int timeout)
{
  static const auto original = inQt<bool (*)(QReadWriteLock*, int)>("_ZN14QReadWriteLock14tryLockForReadEi");
  return remember(tryToTake(original, this, READ, timeout), this, READ);
}

bool QReadWriteLock::tryLockForWrite(int timeout)
{
  static const auto original = inQt<bool (*)(QReadWriteLock*, int)>("_ZN14QReadWriteLock15tryLockForWriteEi");
  return remember(tryToTake(original, this, WRITE, timeout), this, WRITE);
}

void QReadWriteLock::unlock()
{
  static const auto original = inQt<void (*)(QReadWriteLock*)>("_ZN14QReadWriteLock6unlockEv");
  release(original, this, forget(this));
}

void QMutex::lock() noexcept
{
  static const auto original = inQt<void (*)(QMutex*)>("_ZN6QMutex4lockEv");
  take(original, this, WRITE);
}

bool QMutex::tryLock(int timeout) noexcept
{
  static const auto original = inQt<bool (*)(QMutex*, int)>("_ZN6QMutex7tryLockEi");
  return tryToTake(original, this, WRITE, timeout);
}

void QMutex::unlock() noexcept
{
  static const auto original = inQt<void (*)(QMutex*)>("_ZN6QMutex6unlockEv");
  release(original, this, WRITE);
}

namespace
{
/// Qt releases and takes the mutex itself, unseen by the sanitizer.
template<class WaitInQt> bool waitReleasing(QMutex* mutex, const WaitInQt& waitInQt)
{
  __tsan_mutex_pre_unlock(mutex, WRITE);
  __tsan_mutex_post_unlock(mutex, WRITE);
  const bool isWoken = waitInQt();
  __tsan_mutex_pre_lock(mutex, WRITE);
  __tsan_mutex_post_lock(mutex, WRITE, 0);
  return isWoken;
}

bool acquireWhatItLeft(QThread* thread, bool hasFinished)
{
  if (hasFinished)
    __tsan_acquire(thread);
  return hasFinished;
}
}

bool QWaitCondition::wait(QMutex* mutex, QDeadlineTimer deadline)
{
  static const auto original =
    inQt<bool (*)(QWaitCondition*, QMutex*, QDeadlineTimer)>("_ZN14QWaitCondition4waitEP6QMutex14QDeadlineTimer");
  return waitReleasing(mutex, [&] { return original(this, mutex, deadline); });
}

bool QWaitCondition::wait(QMutex* mutex, unsigned long time)
{
  static const auto original =
    inQt<bool (*)(QWaitCondition*, QMutex*, unsigned long)>("_ZN14QWaitCondition4waitEP6QMutexm");
  return waitReleasing(mutex, [&] { return original(this, mutex, time); });
}

void QThread::start(Priority priority)
{
  static const auto original = inQt<void (*)(QThread*, Priority)>("_ZN7QThread5startENS_8PriorityE");
  const auto release = [this] { __tsan_release(this); };
  connect(this, &QThread::finished, this, release, Qt::DirectConnection);
  original(this, priority);
}

bool QThread::wait(QDeadlineTimer deadline)
{
  static const auto original = inQt<bool (*)(QThread*, QDeadlineTimer)>("_ZN7QThread4waitE14QDeadlineTimer");
  return acquireWhatItLeft(this, original(this, deadline));
}

bool QThread::wait(unsigned long time)
{
  static const auto original = inQt<bool (*)(QThread*, unsigned long)>("_ZN7QThread4waitEm");
  return acquireWhatItLeft(this, original(this, time));
}

// Calls on other threads

namespace
{
/// Calls another slot after all that whoever asked for the call has done before.
class OrderedSlot : public QtPrivate::QSlotObjectBase
{
public:
  OrderedSlot(QtPrivate::QSlotObjectBase* slot, const void* origin)
    : QSlotObjectBase(&OrderedSlot::handle),
      mSlot(slot),
      mOrigin(origin)
  {
    __tsan_release(this);
  }

private:
  static void handle(int operation, QSlotObjectBase* base, QObject* receiver, void** arguments, bool* isSame)
  {
    auto* const self = static_cast<OrderedSlot*>(base);
    __tsan_acquire(self);
    if (operation == Compare)
    {
      *isSame = self->mSlot->compare(arguments);
      return;
    }
    __tsan_acquire(const_cast<void*>(self->mOrigin));
    if (operation == Call)
    {
      self->mSlot->call(receiver, arguments);
      __tsan_release(self); // Whoever holds the slot last ends it.
      return;
    }
    self->mSlot->destroyIfLastRef();
    delete self;
  }

  QSlotObjectBase* const mSlot;
  const void* const mOrigin;
};
}

bool QMetaObject::invokeMethodImpl(QObject* object, QtPrivate::QSlotObjectBase* slot, Qt::ConnectionType type,
                                   void* result)
{
  static const auto original = inQt<bool (*)(QObject*, QtPrivate::QSlotObjectBase*, Qt::ConnectionType, void*)>(
    "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv");
  return original(object, new OrderedSlot(slot, object), type, result);
}

QMetaObject::Connection QObject::connectImpl(const QObject* sender, void** signal, const QObject* receiver,
                                             void** slotAddress, QtPrivate::QSlotObjectBase* slot,
                                             Qt::ConnectionType type, const int* types, const QMetaObject* senderClass)
{
  static const auto original =
    inQt<QMetaObject::Connection (*)(const QObject*, void**, const QObject*, void**, QtPrivate::QSlotObjectBase*,
                                     Qt::ConnectionType, const int*, const QMetaObject*)>(
      "_ZN7QObject11connectImplEPKS_PPvS1_S3_PN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPKiPK11QMetaObject");
  return original(sender, signal, receiver, slotAddress, new OrderedSlot(slot, sender), type, types, senderClass);
}

void QMetaObject::activate(QObject* sender, const QMetaObject* senderClass, int signal, void** arguments)
{
  static const auto original =
    inQt<void (*)(QObject*, const QMetaObject*, int, void**)>("_ZN11QMetaObject8activateEP7QObjectPKS_iPPv");
  __tsan_release(sender);
  original(sender, senderClass, signal, arguments);
}

void QThreadPool::start(std::function<void()> function, int priority)
{
  static const auto original =
    inQt<void (*)(QThreadPool*, std::function<void()>, int)>("_ZN11QThreadPool5startESt8functionIFvvEEi");
  auto* const kept = new std::function<void()>(std::move(function));
  __tsan_release(kept);
  const auto call = [kept] {
    __tsan_acquire(kept);
    (*std::unique_ptr<std::function<void()>>(kept))();
  };
  original(this, call, priority);
}
