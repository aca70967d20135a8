/*
 * Checks starting, stopping, failing and removal of a script whose run goes on beside the test's
 * thread. The script loops until a stop is requested, while the tests poll its state and process
 * Qt events as they wait.
 */
#include "processing/CppScript.h"

#include "processing/Group.h"

#include <QCoreApplication>
#include <QThread>
#include <gtest/gtest.h>

using namespace lirka::proc;

namespace
{
/// Runs until it is asked to stop, and then perhaps fails.
class Patient : public CppScript
{
public:
  // run() uses members of this class, which are gone once the base destructor begins, so the run
  // is finished here.
  ~Patient() override { finish(); }

  std::atomic<int> runs{0};
  std::atomic<bool> fails{false};

private:
  void run() override
  {
    ++runs;
    while (!stopRequested())
      QThread::msleep(1);
    if (fails)
      throw 7;
  }
};

template<class Condition> bool waitFor(Condition condition)
{
  for (int i = 0; i < 10000 && !condition(); ++i)
  {
    QThread::msleep(1);
    QCoreApplication::processEvents();
  }
  return condition();
}

// Processes no events while it waits, so the end is still unannounced when the caller starts the
// next run.
void endRun(Patient& script)
{
  script.requestStop();
  while (script.isRunning())
    QThread::msleep(1);
}
}

TEST(CppScript, runsAgainBeforeItsEndIsAnnounced)
{
  const auto script = boost::make_shared<Patient>();
  int starts = 0;
  QObject::connect(script.get(), &CppScript::scriptStarted, [&] { ++starts; });
  script->callRun();
  script->callRun();
  EXPECT_EQ(1, starts);
  EXPECT_EQ("Script started.", script->getStatus());
  endRun(*script);
  script->callRun();
  EXPECT_TRUE(waitFor([&] { return script->runs == 2; }));
  EXPECT_TRUE(script->isRunning());
  EXPECT_FALSE(script->stopRequested());
  script->fails = true;
  endRun(*script);
  EXPECT_TRUE(waitFor([&] { return script->getStatus() == "Script stopped."; }));
}

TEST(CppScript, isStoppedByItsRemovalAndKeptUntilThen)
{
  const auto group = boost::make_shared<Group>();
  auto script = boost::make_shared<Patient>();
  script->setName("patient");
  group->addScript(script);
  script->callRun();
  group->removeScript("patient");
  const boost::weak_ptr<Patient> observer = script;
  // After this the test owns nothing, so whatever keeps the script alive must let go once the run
  // has ended.
  script.reset();
  ASSERT_FALSE(observer.expired());
  EXPECT_TRUE(waitFor([&] { return observer.expired(); }));
}
