#pragma once

#include "auxiliaries/LazySignal.h"

namespace lirka::aux
{
class Parameter;
}

namespace lirka::proc::aux::gui
{
/// What a parameter announces, for widgets that may end while another thread changes it. Qt's own connections do not
/// survive that when they call at once.
struct ParameterSignals
{
  lirka::aux::LazySignal<void()> valueChanged, propertyChanged, changedFlagChanged;
};

/// They last as long as the parameter. For the GUI thread.
ParameterSignals& signalsOf(const lirka::aux::Parameter& parameter);
}
