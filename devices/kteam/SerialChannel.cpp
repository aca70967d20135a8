/*
 * Tests a newly opened line by sending a harmless stop command until the robot answers with a "d".
 * Other answers are followed by a new attempt at once, failed writing by a short pause. Any other
 * exception, like the timeout, closes the line.
 */
#include "devices/kteam/SerialChannel.h"

#include <thread>

namespace lirka::dev::kteam
{
namespace
{
using namespace std::chrono_literals;

constexpr auto PATIENCE = 10s;
constexpr auto PAUSE_AFTER_FAILED_WRITING = 100ms;
constexpr auto STAND_STILL = "D,0,0"; // which every robot understands
}

void SerialChannel::postOpenHook()
try
{
  if (!isOpen()) // The log says why.
    return;
  // The limit is checked between attempts only, so the last one may end later.
  const auto end = std::chrono::steady_clock::now() + PATIENCE;
  while (std::chrono::steady_clock::now() < end)
    try
    {
      const std::string answer = writeAndReadLocked(STAND_STILL);
      if (!answer.empty() && answer[0] == 'd')
        return;
    }
    catch (const WriteException&)
    {
      std::this_thread::sleep_for(PAUSE_AFTER_FAILED_WRITING);
    }
  LIRKA_THROW(ConnectionTimeOutException, "Failed to connect within 10 seconds.");
}
catch (...)
{
  close(); // Nobody else would free the line.
  throw;
}

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ChannelFactory>::getInstance()->registerType<boost::shared_ptr<SerialChannel>>();
}
}
