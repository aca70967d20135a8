#pragma once

#include "processing/gui/classes.h"

#include <vector>

namespace lirka::proc::gui::layout
{
/// For items of one group that were placed as if all were as small as steps: no group hides another item afterwards.
void moveGroupsApart(const std::vector<Element*>& items);
}
