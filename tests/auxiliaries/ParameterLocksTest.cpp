/*
 * Probes which parameter locks lockParameters takes, whom they keep waiting and when
 * unlockParameters gives them back. The fixture builds two separate objects with one string
 * parameter apiece, and a test links child below owner where it needs a tree. Single-threaded
 * tests ask isFree after a step of locking or unlocking. The others run a second thread that
 * changes or reads values while the main thread does the opposite, with an atomic flag to end the
 * loops. Such a thread has to be joined before the locals it captured by reference go out of
 * scope.
 */
#include "auxiliaries/ParameterLocks.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/VectorParameter.h"

#include <QObject>
#include <boost/function.hpp>
#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
using StringPtr = boost::intrusive_ptr<StringParameter>;

/// Whether nobody holds the parameter's lock. Asked on another thread, as somebody else would.
bool isFree(const ParameterPtr& parameter)
{
  bool isFree = false;
  std::thread([&] {
    // A write lock is refused beside a reader as well as beside a writer, so one attempt detects
    // both kinds of holder, where a read attempt would succeed beside other readers. The lock has
    // to be given back by this same thread, or the probe itself would leave the parameter locked.
    isFree = parameter->getLock()->tryLockForWrite();
    if (isFree)
      parameter->getLock()->unlock();
  }).join();
  return isFree;
}

class ParameterLocks : public testing::Test
{
protected:
  const boost::shared_ptr<Configurable> owner{new Configurable};
  const boost::shared_ptr<Configurable> child{new Configurable};
  const StringPtr own{new StringParameter(owner.get(), "own", "")};
  const StringPtr inner{new StringParameter(child.get(), "inner", "")};
};
}

TEST_F(ParameterLocks, coverEverythingBelowAnObject)
{
  owner->postConstructor();
  // This round comes before child is linked. If the set of parameters were remembered from here,
  // the write round below would miss inner and late.
  owner->lockParameters(LOCK_TYPE_READ);
  owner->unlockParameters(LOCK_TYPE_READ);
  owner->addConfigurableChild("first way", child); // after the objects were given their parents
  // Child can now be reached by two names, so a walk down the tree meets inner twice. One unlock
  // must still leave it free.
  owner->addConfigurableChild("second way", child);
  const StringPtr late(new StringParameter(child.get(), "late", ""));
  owner->lockParameters(LOCK_TYPE_WRITE);
  // The negated "or" demands that all three are held, as a single free one makes the expectation
  // fail.
  EXPECT_FALSE(isFree(own) || isFree(inner) || isFree(late));
  owner->unlockParameters(LOCK_TYPE_WRITE);
  EXPECT_TRUE(isFree(own) && isFree(inner) && isFree(late));
  owner->lockParameters(LOCK_TYPE_DONT_LOCK);
  EXPECT_TRUE(isFree(own));
  owner->unlockParameters(LOCK_TYPE_DONT_LOCK);
}

TEST_F(ParameterLocks, leaveOutChildrenThatRunByThemselves)
{
  owner->addConfigurableChild("child", child);
  // Locks once with child still included, so that lockApart has to take effect on a set that was
  // already in use.
  owner->lockParameters(LOCK_TYPE_READ);
  owner->unlockParameters(LOCK_TYPE_READ);
  child->lockApart();
  owner->lockParameters(LOCK_TYPE_READ);
  EXPECT_FALSE(isFree(own));
  EXPECT_TRUE(isFree(inner));
  child->lockParameters(LOCK_TYPE_READ);
  EXPECT_FALSE(isFree(inner));
  child->unlockParameters(LOCK_TYPE_READ);
  owner->unlockParameters(LOCK_TYPE_READ);
}

TEST_F(ParameterLocks, keepValuesFromChangingWhileTheyAreRead)
{
  using List = std::vector<unsigned int>;
  const auto step = boost::make_shared<Configurable>();
  const auto other = boost::make_shared<Configurable>();
  // The default, the source and the stored value are all 7, so each change below ends with 7 in
  // front, whichever way it takes.
  const boost::intrusive_ptr<UIntVectorParameter> list(new UIntVectorParameter(step.get(), "list", List{7}));
  const ParameterPtr source(new UIntVectorParameter(other.get(), "list", List{7}));
  ConfigurationNode stored;
  other->writeConfiguration(stored);
  const std::pair<const char*, boost::function<void()>> changes[] = {
    {"make default", [&] { list->makeDefault(); }}, // first: a list that grows and shrinks remembers its entries
    {"set", [&] { list->setValue(List{7}); }},
    {"set an entry", [&] { list->setValue(0, 7); }},
    {"read", [&] { step->readConfiguration(stored); }},
    {"copy all", [&] { step->copyFrom(other); }},
    {"copy while another lock is held",
     [&] {
       // The writer thread holds the lock of an unrelated parameter here, and copying must wait
       // for the lock of list nonetheless.
       const Parameter::ReadLocker locker(own.get());
       list->copyValueFrom(source);
     }},
  };
  for (const auto& [name, change] : changes)
  {
    list->setValue(List{1, 2, 3});
    std::atomic<bool> isDone{false};
    step->lockParameters(LOCK_TYPE_READ);
    // A lambda in C++17 cannot capture a structured binding by its name, hence the capture with an
    // initializer.
    std::thread writer([&, &change = change] {
      change();
      isDone = true;
    });
    // Spins until the writer either waits for the lock or is through. A writer that ignored the
    // lock would set isDone, and the next check would find 7 in place of 1, 2, 3.
    while (!isDone && list->getLock()->tryLockForRead()) // fails once the writer waits
      list->getLock()->unlock();
    EXPECT_EQ(List({1, 2, 3}), list->getValue()) << name;
    step->unlockParameters(LOCK_TYPE_READ);
    // The writer can finish only after the unlock above, and the value is settled only after the
    // join.
    writer.join();
    EXPECT_EQ(7u, list->getValue().front()) << name;
  }
}

TEST_F(ParameterLocks, keepWhatIsSavedWhole)
{
  using List = std::vector<unsigned int>;
  const boost::intrusive_ptr<UIntVectorParameter> list(new UIntVectorParameter(owner.get(), "list", List{}));
  for (const LOCK_TYPE heldByWriter : {LOCK_TYPE_DONT_LOCK, LOCK_TYPE_READ}) // the latter as a step that computes
  {
    std::atomic<bool> isDone{false};
    std::atomic<unsigned int> stores{0};
    std::thread writer([&] {
      for (; !isDone; ++stores)
      {
        owner->lockParameters(heldByWriter);
        // Fills the list with copies of one number, so a mixture shows: for stores = 3 it is 1001
        // entries of 3, for stores = 4 it is 1000 entries of 4. The varying length also makes the
        // list grow and shrink under the reader.
        list->setValue(List(1000 + stores % 2, stores), true);
        owner->unlockParameters(heldByWriter);
      }
    });
    size_t torn = 0;
    while (stores < 1000)
    {
      ConfigurationNode stored;
      owner->writeConfiguration(stored);
      for (const auto& entry : stored.get_child("list"))
        torn += entry.second != stored.get_child("list").front().second;
    }
    isDone = true;
    writer.join();
    EXPECT_EQ(0u, torn) << heldByWriter;
  }
}

TEST_F(ParameterLocks, areGoneBeforeAnybodyHearsOfAChange)
{
  int announced = 0;
  // The slot runs inside setValue and makeDefault, on the thread that emits, so a lock still held
  // by them would be seen by isFree.
  QObject::connect(own.get(), &Parameter::valueChanged, [&] {
    EXPECT_TRUE(isFree(own));
    ++announced;
  });
  own->setValue("a");
  own->makeDefault();
  EXPECT_EQ(2, announced);
}

TEST_F(ParameterLocks, areReleasedAsTheyWereTaken)
{
  owner->addConfigurableChild("child", child);
  owner->lockParameters(LOCK_TYPE_READ);
  // Takes child out of the tree while its parameter is locked. The first lock has to remember what
  // it took, because a fresh walk at unlocking would no longer find inner.
  owner->removeConfigurableChild("child");
  const StringPtr late(new StringParameter(owner.get(), "late", ""));
  auto* gone = new StringParameter(owner.get(), "gone", "");
  owner->lockParameters(LOCK_TYPE_READ);
  gone->unsetOwner(); // The locked set keeps it alive.
  // Gives back the second round only. Inner was taken in the first round and stays locked until
  // the next unlock.
  owner->unlockParameters(LOCK_TYPE_READ);
  EXPECT_TRUE(isFree(late));
  EXPECT_FALSE(isFree(inner));
  owner->unlockParameters(LOCK_TYPE_READ);
  EXPECT_TRUE(isFree(inner) && isFree(own));
  owner->unlockParameters(LOCK_TYPE_READ); // nothing is left to release
  own->unlock();
  EXPECT_TRUE(isFree(own));
}

TEST_F(ParameterLocks, guardValuesThatThreadsShare)
{
  owner->addConfigurableChild("child", child);
  std::atomic<bool> isDone{false};
  const auto readAll = [&] {
    while (!isDone)
    {
      owner->lockParameters(LOCK_TYPE_READ);
      // Both strings start out empty, so the added "x" keeps the sum from ever being empty. What
      // counts is that the strings are copied while the other thread replaces them.
      EXPECT_NE("", inner->getValue() + own->getValue() + "x");
      owner->unlockParameters(LOCK_TYPE_READ);
    }
  };
  std::thread firstReader(readAll), secondReader(readAll);
  for (int i = 0; i < 300; ++i)
  {
    // Lengths run from 0 to 39, so the text moves between the string's inner buffer and the heap.
    // A reader without a lock could then follow a pointer to freed memory.
    inner->setValue(std::string(i % 40, 'a'), true);
    own->setValue(std::to_string(i), true);
    const StringPtr extra(new StringParameter(nullptr, "extra", ""));
    // Changes the set of parameters below owner while the readers are locking and unlocking that
    // same set.
    extra->setOwner(child.get());
    extra->unsetOwner();
  }
  isDone = true;
  firstReader.join();
  secondReader.join();
}
