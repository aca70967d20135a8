#pragma once

#include "auxiliaries/MatData.h"

namespace lirka::aux::gui
{
/// What plots of matrices begin with. Throws InvalidPlotData with the refusal when the data is something else.
ConstMatDataPtr toMatData(const ConstDataPtr& data, const std::string& refusal);
}
