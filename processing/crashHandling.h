#pragma once

namespace lirka::proc
{
/// From now on all robots are braked and recordings closed before a fault, a closed terminal or whoever asks for it
/// ends the process. A fault leaves a report. While Ctrl-Z lets the process stand still, robots do so as well.
void handleCrashes();
/// The same for faults and Ctrl-Z alone, and for single signals. The latter may be called by a handler of signals. What
/// the process was told to ignore stays ignored.
void handleFaults();
void brakeBefore(int signal);
/// Called last when a fault ends the process: by the main thread if it has failed itself, else by one beside it, which
/// goes on meanwhile.
void rescueWorkBy(void (*function)());
}
