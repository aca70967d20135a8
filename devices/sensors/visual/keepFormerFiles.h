#pragma once

#include <string>

namespace lirka::dev::sensors::visual
{
/// Before a file is written anew: the last one of its name gets a number, "record_1.avi", even if it is still being
/// written. A name may stand for a series of pictures, "picture%03d.png". Returns whether the name is free now.
bool keepFormerFiles(const std::string& path);
}
