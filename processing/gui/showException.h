#pragma once

#include <string>

namespace lirka::proc::gui
{
/// Tells the user of the exception that is being handled, and what to make of it.
void showCurrentException(const std::string& remark = "");
}
