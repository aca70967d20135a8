#pragma once

#include "auxiliaries/Parameter.h"

namespace lirka::proc::experiment
{
/// Gives the receiver the entries of the chosen list and, behind them, those that the present one has besides: a list
/// may have become longer with the dimensions of its step since users chose the value for it. Returns false for
/// parameters of other kinds.
bool combineLists(const aux::ParameterPtr& chosen, const aux::ParameterPtr& present, const aux::ParameterPtr& receiver);
}
