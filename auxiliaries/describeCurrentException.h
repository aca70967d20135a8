#pragma once

#include <string>

namespace lirka::aux
{
/// For catch blocks that let nothing through: the text of whatever they have caught.
std::string describeCurrentException();
}
