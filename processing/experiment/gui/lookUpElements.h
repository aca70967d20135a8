#pragma once

class QWidget;

namespace lirka::proc::experiment::gui
{
/// Lets all editors below the widget find the elements that they name, and offer those that are there by now.
void lookUpElements(const QWidget& parent);
}
