#pragma once

#include "processing/pointers.h"

#include <string>
#include <vector>

namespace lirka::processingCL
{
/// What keeps steps of an architecture from computing, in inner groups as well; a line for each reason. Inputs that may
/// still get what they need, since it comes from another program or the like, are passed over.
std::vector<std::string> findIdleSteps(const proc::Group& group);
}
