#pragma once

#include "processing/pointers.h"

#include <string>
#include <vector>

/// The classes of experiments with the pointers that hold their objects.
namespace lirka::proc::experiment
{
class ActionSequence;
class Experiment;
using ActionSequencePtr = boost::shared_ptr<ActionSequence>;
using ExperimentPtr = boost::shared_ptr<Experiment>;
using ExperimentWeakPtr = boost::weak_ptr<Experiment>;

/// What keeps an experiment from running, or may surprise its user.
using Messages = std::vector<std::string>;

namespace action
{
class Action;
using ActionPtr = boost::shared_ptr<Action>;
}
namespace condition
{
class Condition;
using ConditionPtr = boost::shared_ptr<Condition>;
}
}
