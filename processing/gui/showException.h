#pragma once

class QWidget;

namespace lirka::proc::gui
{
/// Tells the user of the exception that is being handled.
void showCurrentException(QWidget* parent);
}
