/*
 * Tests elements that take and release whole sets of read-write locks, and values that carry a
 * lock of their own. Element opens the methods for defining and changing sets to the tests, and
 * heldFor() reports how a lock is held. The first tests check in one thread which locks a set
 * takes, what it releases and how it keeps its entries. The later ones let several threads use
 * crossing sets, use locks while the process ends, and read twice while a writer waits.
 */
#include "auxiliaries/Lockable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LockableMember.h"
#include "auxiliaries/ReentrantReadWriteLock.h"

#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
class Element : public Lockable
{
public:
  using Lockable::addLock;
  using Lockable::defineLockSet;
  using Lockable::getLockSetHandle;
  using Lockable::removeLock;
};

/// How a lock is held, seen from another thread: "free", "read" or "write".
std::string heldFor(QReadWriteLock& lock)
{
  std::string result = "write";
  // The caller may hold the lock itself, so only another thread can tell how it looks from
  // outside. The join makes sure that the result is written before it is returned.
  std::thread([&] {
    if (lock.tryLockForWrite())
      result = "free";
    else if (lock.tryLockForRead())
      result = "read";
    // The probe gives back what it took, or the lock would seem held to the next look. If both
    // attempts failed there is nothing to release.
    if (result != "write")
      lock.unlock();
  }).join();
  return result;
}

template<class Exception, class Function> std::string messageOf(const Function& function)
{
  // Only the named exception is caught. Another type passes through and fails the test.
  try
  {
    function();
  }
  catch (const Exception& exception)
  {
    return exception.getMessage();
  }
  return "nothing thrown";
}
}

TEST(Lockable, takesEachLockOnceInItsStrongestWay)
{
  // Write beats read in one set, and an entry that does not lock adds nothing. A WriteLocker
  // raises read to write but leaves a lock free if no entry wants it.
  const struct
  {
    std::vector<LOCK_TYPE> entries;
    std::string expected, expectedWhenWriting;
  } cases[] = {{{LOCK_TYPE_READ}, "read", "write"},
               {{LOCK_TYPE_READ, LOCK_TYPE_READ}, "read", "write"},
               {{LOCK_TYPE_WRITE, LOCK_TYPE_READ}, "write", "write"},
               {{LOCK_TYPE_READ, LOCK_TYPE_DONT_LOCK}, "read", "write"},
               {{LOCK_TYPE_DONT_LOCK, LOCK_TYPE_DONT_LOCK}, "free", "free"}};
  for (const auto& row : cases)
  {
    SCOPED_TRACE(testing::PrintToString(row.entries));
    QReadWriteLock locks[2];
    Element element;
    const unsigned int set = element.defineLockSet("inputs");
    std::set<LockEntry> entries;
    for (const LOCK_TYPE type : row.entries)
    {
      element.addLock(&locks[0], type, set);
      element.addLock(&locks[1], type, set);
      entries.insert({{&locks[0], type}, {&locks[1], type}});
    }
    // Handle 0 is the set "all", which also holds what was added to any other set, so both handles
    // must take the same locks.
    for (const unsigned int handle : {0u, set})
    {
      Lockable::Locker locker(element, handle);
      EXPECT_EQ(heldFor(locks[0]), row.expected);
      EXPECT_EQ(heldFor(locks[1]), row.expected);
      // Must come before the WriteLocker, which would otherwise wait for the lock that this very
      // thread holds.
      locker.unlock();
      EXPECT_EQ(heldFor(locks[0]), "free");
      Lockable::WriteLocker writeLocker(element, handle);
      EXPECT_EQ(heldFor(locks[0]), row.expectedWhenWriting);
    }
    {
      LockSetLocker locker(entries);
      EXPECT_EQ(heldFor(locks[0]), row.expected);
      locker.unlock();
      EXPECT_EQ(heldFor(locks[0]), "free");
      locker.relock();
      EXPECT_EQ(heldFor(locks[1]), row.expected);
    }
    // The destructors have run by now: a relocked locker has to release its locks again.
    EXPECT_EQ(heldFor(locks[0]), "free");
    EXPECT_EQ(heldFor(locks[1]), "free");
  }
}

TEST(Lockable, releasesWhatItTookThoughTheSetChanged)
{
  QReadWriteLock kept, removed, added;
  Element element;
  const unsigned int set = element.defineLockSet("inputs");
  element.addLock(&kept, LOCK_TYPE_READ, set);
  element.addLock(&removed, LOCK_TYPE_WRITE, set);
  element.lockAll(0);
  // The set changes while its locks are held. The release must go by what was taken, so this lock
  // is freed although it has left the set.
  element.removeLock(&removed, LOCK_TYPE_WRITE, set);
  element.addLock(&added, LOCK_TYPE_WRITE, set);
  // The test takes this lock itself, and lockAll() never did. A release that walked through the
  // present set would free it wrongly.
  added.lockForWrite();
  element.unlockAll(0);
  EXPECT_EQ(heldFor(kept), "free");
  EXPECT_EQ(heldFor(removed), "free");
  EXPECT_EQ(heldFor(added), "write");
  added.unlock();
}

TEST(Lockable, releasesSetsInAnyOrder)
{
  QReadWriteLock locks[2];
  Element element;
  element.addLock(&locks[0], LOCK_TYPE_WRITE, element.defineLockSet("inputs"));
  element.addLock(&locks[1], LOCK_TYPE_WRITE, element.defineLockSet("outputs"));
  element.lockAll(1);
  element.lockAll(2);
  // The set that was taken first is also released first, so the sets need not be nested.
  element.unlockAll(1);
  EXPECT_EQ(heldFor(locks[0]), "free");
  EXPECT_EQ(heldFor(locks[1]), "write");
  element.unlockAll(2);
  EXPECT_EQ(heldFor(locks[1]), "free");
}

TEST(Lockable, keepsItsSetsInStepWithAll)
{
  QReadWriteLock lock;
  Element element;
  EXPECT_EQ(element.getLockSetHandle("all"), 0u);
  EXPECT_EQ(element.defineLockSet("inputs"), 1u);
  // A name that is used twice makes a second set, and from then on the name leads to the newer
  // one.
  EXPECT_EQ(element.defineLockSet("inputs"), 2u);
  EXPECT_EQ(element.getLockSetHandle("inputs"), 2u);

  element.addLock(&lock, LOCK_TYPE_READ, 1);
  element.addLock(&lock, LOCK_TYPE_READ, 1);
  element.addLock(&lock, LOCK_TYPE_WRITE, 0);
  // Equal entries are counted one by one: two for reading and one for writing.
  EXPECT_EQ(element.getLockCount(), 3u);
  element.removeLock(&lock, LOCK_TYPE_READ, 1);
  element.removeLock(&lock, LOCK_TYPE_READ, 1);
  EXPECT_EQ(element.getLockCount(), 1u);
  // The entry for writing is still there, but an entry is only found if the lock and the type both
  // match.
  EXPECT_EQ(messageOf<NotFoundException>([&] { element.removeLock(&lock, LOCK_TYPE_READ, 1); }),
            "The given data object was not found in this lockable.");
  EXPECT_EQ(messageOf<UnknownNameException>([&] { element.getLockSetHandle("outputs"); }),
            "Cannot find a lock set by the name \"outputs\".");
}

TEST(Lockable, refusesUnknownHandles)
{
  QReadWriteLock lock;
  Element element;
  const std::function<void()> calls[] = {
    [&] { element.lockAll(5); }, [&] { element.lockAll(LOCK_TYPE_READ, 5); }, [&] { element.unlockAll(5); },
    [&] { element.addLock(&lock, LOCK_TYPE_READ, 5); }, [&] { element.removeLock(&lock, LOCK_TYPE_READ, 5); }};
  for (const auto& call : calls)
    EXPECT_EQ(messageOf<FailedAssertionException>(call), "Assertion failed: lockSet < this->mLockSets.size()");
  // Would hang here if one of the refused calls had left the element locked.
  element.defineLockSet("free again");
}

// Four elements share locks in crossing ways and change their sets meanwhile: nobody hangs, no two write at once.
TEST(Lockable, overlappingSetsNeitherBlockNorMixWriters)
{
  LockableMember<int> values[6];
  const auto work = [&](int first) {
    Element element;
    for (int step = 0; step < 2000; ++step)
    {
      // The two are never the same value: their indices differ by 4 * step + 1, which is odd and
      // so no multiple of 6. They do cross, however: thread 0 writes 1 and reads 0 in step 1, and
      // thread 3 does the reverse in step 3.
      LockableMember<int>& own = values[(first + step) % 6];
      LockableMember<int>& other = values[(first + step * 5 + 1) % 6];
      element.addLock(other.getLock(), LOCK_TYPE_READ, 0);
      element.addLock(own.getLock(), LOCK_TYPE_WRITE, 0);
      {
        const Lockable::Locker locker(element, 0);
        // Reads the other value under its lock without changing the sum, so each step adds exactly
        // 1. A lost update would make the total too small.
        own.member() += 1 + 0 * other.member();
      }
      element.removeLock(own.getLock(), LOCK_TYPE_WRITE, 0);
      element.removeLock(other.getLock(), LOCK_TYPE_READ, 0);
    }
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back(work, i);
  for (std::thread& thread : threads)
    thread.join();
  // All writers have been joined, so the values can be read without their locks.
  int sum = 0;
  for (const auto& value : values)
    sum += value.member();
  EXPECT_EQ(sum, 4 * 2000);
}

// As the steps of an architecture do that a program keeps in a static variable.
TEST(LockableDeathTest, canBeUsedByWhatIsDestroyedAtTheEndOfTheProcess)
{
  struct Late
  {
    Late() { element.addLock(&data, LOCK_TYPE_WRITE, 0); }
    // Runs after the thread_local objects of the main thread are destroyed, so whatever is kept
    // per thread must still work here.
    ~Late()
    {
      // The strings have 16, 32 and 48 characters, so that freed blocks of different sizes are
      // used again.
      for (int i = 0; i < 3; ++i)
      {
        const ReadScope<ReentrantReadWriteLock> reading(&slots);
        const Lockable::Locker locker(element, 0);
        // Memory that was freed too early is given away again.
        const std::vector<std::string> others(20, std::string(16 + 16 * i, 'x'));
        std::cerr << (slots.isReadByThisThread() && Lockable::isHeldByThisThread(data) ? "held " : "lost ");
      }
    }
    QReadWriteLock data;
    ReentrantReadWriteLock slots;
    // Declared last, so it is destroyed before the locks it refers to.
    Element element;
  };
  // Starts the program anew for the child instead of only forking it, which matters after tests
  // that used threads.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  // The child uses both locks once before it ends, so their records exist by then. std::exit()
  // runs the destructors of static objects, and that of Late prints the three words.
  EXPECT_EXIT(
    {
      static Late late;
      {
        const ReadScope<ReentrantReadWriteLock> reading(&late.slots);
      }
      {
        const Lockable::Locker locker(late.element, 0);
      }
      std::exit(0);
    },
    testing::ExitedWithCode(0), "held held held $");
}

TEST(LockableMember, canBeReadTwiceByOneThreadWhileAWriterWaits)
{
  LockableMember<int> value(7, QReadWriteLock::Recursive);
  QReadLocker first(value.getLock());
  std::atomic<bool> isWriting{false};
  std::thread writer([&] {
    isWriting = true;
    const QWriteLocker locker(value.getLock());
    value.member() = 8;
  });
  // The flag is set just before the writer asks for the lock, so it may not be waiting yet. The
  // many rounds below give it time to.
  while (!isWriting)
    std::this_thread::yield();
  for (int i = 0; i < 1000; ++i)
  {
    // With a lock that is not recursive, a waiting writer goes before new readers, and this thread
    // would wait for itself.
    const QReadLocker second(value.getLock());
    EXPECT_EQ(value.member(), 7);
  }
  first.unlock();
  writer.join();
  EXPECT_EQ(value.member(), 8);
}
