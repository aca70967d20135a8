#pragma once

#include "units/Units.h"

#include <QString>

namespace lirka::proc::gui
{
/// A measured time, as tool tips show it.
inline QString milliseconds(const unit::Time& time)
{
  return QString("%1 ms").arg(QString::number(time.value() * 1000, 'f', 1));
}
}
