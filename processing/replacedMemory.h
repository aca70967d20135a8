#pragma once

#include "processing/pointers.h"

#include <functional>
#include <map>
#include <opencv2/core/mat.hpp>

namespace lirka::proc
{
/// The matrices that files store with steps, such as learned weights.
using Memory = std::map<DataSlotPtr, cv::Mat>;

/// Runs an edit, and returns what steps had remembered until they replaced it because of that. What they go on
/// learning meanwhile, on their triggers' threads, is none of it.
Memory memoryReplacedBy(const std::function<void()>& edit);

/// For steps: runs a change of their data that is no computation. They have locked themselves.
void changeMemory(const Connectable& step, const std::function<void()>& change);
/// For a file that is about to be read into the slot, which nobody has locked.
void noteReplaced(const DataSlotPtr& slot);
}
