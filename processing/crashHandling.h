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
/// Called when any thread but the main one fails, which goes on meanwhile: a step may crash before users have saved.
void rescueWorkBy(void (*function)());
}
