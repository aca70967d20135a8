#pragma once

#include "auxiliaries/math/Limits.h"

#include <functional>
#include <limits>

class QWidget;

namespace lirka::aux::gui
{
/// What users may choose.
inline const math::Limits<double> ALL_NUMBERS(std::numeric_limits<double>::lowest(),
                                              std::numeric_limits<double>::max());

/// Lets users change the range that a plot shows. Returns at once and calls back when they confirm: plots may be
/// replaced while the dialog is open, which then goes with them.
void askForLimits(QWidget* plot, const math::Limits<double>& present,
                  const std::function<void(const math::Limits<double>&)>& accept);
}
