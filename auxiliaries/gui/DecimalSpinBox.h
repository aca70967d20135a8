#pragma once

#include "auxiliaries/gui/NumberBox.h"

#include <QDoubleSpinBox>

namespace lirka::aux::gui
{
using DecimalSpinBox = NumberBox<QDoubleSpinBox>;
}
