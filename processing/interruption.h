#pragma once

#include <initializer_list>

namespace lirka::proc
{
/// Lets the event loop end the program when it is asked to by one of these signals. Gives a file that can be read as
/// soon as one has come. The process ends at once when it is interrupted or terminated a second time, and after five
/// seconds unless the event loop calls alarm(). Robots are braked all the same. What the process was told to ignore, as
/// by nohup, stays ignored.
int announceInterruptions(std::initializer_list<int> signals);
/// The signal that came first, or 0.
int getInterruption();
}
