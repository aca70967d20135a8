#include "auxiliaries/ParameterLocks.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterTemplate.h"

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
  owner->lockParameters(LOCK_TYPE_READ);
  owner->unlockParameters(LOCK_TYPE_READ);
  owner->addConfigurableChild("first way", child); // after the objects were given their parents
  owner->addConfigurableChild("second way", child);
  const StringPtr late(new StringParameter(child.get(), "late", ""));
  owner->lockParameters(LOCK_TYPE_WRITE);
  EXPECT_FALSE(isFree(own) || isFree(inner) || isFree(late));
  owner->unlockParameters(LOCK_TYPE_WRITE);
  EXPECT_TRUE(isFree(own) && isFree(inner) && isFree(late));
  owner->lockParameters(LOCK_TYPE_DONT_LOCK);
  EXPECT_TRUE(isFree(own));
  owner->unlockParameters(LOCK_TYPE_DONT_LOCK);
}

TEST_F(ParameterLocks, areReleasedAsTheyWereTaken)
{
  owner->addConfigurableChild("child", child);
  owner->lockParameters(LOCK_TYPE_READ);
  owner->removeConfigurableChild("child");
  const StringPtr late(new StringParameter(owner.get(), "late", ""));
  auto* gone = new StringParameter(owner.get(), "gone", "");
  owner->lockParameters(LOCK_TYPE_READ);
  gone->unsetOwner(); // The locked set keeps it alive.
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
      EXPECT_NE("", inner->getValue() + own->getValue() + "x");
      owner->unlockParameters(LOCK_TYPE_READ);
    }
  };
  std::thread firstReader(readAll), secondReader(readAll);
  for (int i = 0; i < 300; ++i)
  {
    inner->setValue(std::string(i % 40, 'a'), true);
    own->setValue(std::to_string(i), true);
    const StringPtr extra(new StringParameter(nullptr, "extra", ""));
    extra->setOwner(child.get());
    extra->unsetOwner();
  }
  isDone = true;
  firstReader.join();
  secondReader.join();
}
