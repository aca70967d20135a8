#pragma once

#include <string>

namespace lirka::proc::gui
{
/// Tells the user of the exception that is being handled, and what to make of it.
void showCurrentException(const std::string& remark = "");
/// The same for one that nobody has handled: a bug, unless a file or a choice of the user's is wrong.
void showUncaughtException();
}
