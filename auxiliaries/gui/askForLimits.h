#pragma once

#include "auxiliaries/math/Limits.h"

#include <functional>

class QWidget;

namespace lirka::aux::gui
{
/// Lets users change the range that a plot shows. Returns at once and calls back when they confirm: plots may be
/// replaced while the dialog is open, which then goes with them.
void askForLimits(QWidget* plot, const math::Limits<double>& present,
                  const std::function<void(const math::Limits<double>&)>& accept);
}
