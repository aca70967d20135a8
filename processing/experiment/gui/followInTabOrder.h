#pragma once

class QWidget;

namespace lirka::proc::experiment::gui
{
/// Lets the Tab key lead from one widget to the controls of another, which came later and so would be the last ones.
void followInTabOrder(const QWidget& former, const QWidget& added);
}
