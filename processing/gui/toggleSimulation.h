#pragma once

#include "processing/gui/classes.h"

namespace lirka::aux
{
class CallFunctionInThread;
}

namespace lirka::proc::gui
{
/// Starts all threads of an architecture with the clock, or stops them when they are running. Both wait for steps and
/// so happen in the thread that is returned. Null, with a warning, for an architecture without threads.
boost::shared_ptr<lirka::aux::CallFunctionInThread> toggleSimulation(const GroupPtr& architecture, bool isRunning);
}
