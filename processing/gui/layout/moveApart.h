#pragma once

#include "processing/gui/classes.h"

#include <vector>

namespace lirka::proc::gui::layout
{
/// For items of one group that were placed as if they had no size: none hides another afterwards.
void moveApart(const std::vector<Element*>& items);
/// Takes the items down together, until they and the others do not hide each other.
void moveBelow(const std::vector<Element*>& others, const std::vector<Element*>& items);
}
