/*
 * Switches the triggers of an architecture in a thread of their own and the global clock in the
 * calling one, so the caller does not wait for the steps.
 */
#include "processing/gui/toggleSimulation.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "processing/Group.h"

namespace lirka::proc::gui
{
boost::shared_ptr<lirka::aux::CallFunctionInThread> toggleSimulation(const GroupPtr& architecture, bool isRunning)
{
  if (!isRunning
      && architecture->listLoopedTriggers(true).empty()) // The clock would run alone, and nothing would stop it.
  {
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
      "No thread runs this architecture. Use \"Thread control...\" to add one.", __PRETTY_FUNCTION__);
    return nullptr;
  }
  // The function copies the pointer to the architecture, which thus lives at least as long as the
  // call needs it.
  const auto caller = boost::make_shared<lirka::aux::CallFunctionInThread>(
    [=] { isRunning ? architecture->stopTriggers(true) : architecture->startTriggers(true); });
  caller->start();
  const auto clock = lirka::aux::globalClock();
  isRunning ? clock->stop() : clock->start();
  return caller;
}
}
