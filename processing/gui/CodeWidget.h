#pragma once

#include <QWidget>

namespace lirka::proc::gui
{
/// The page for the code of a selected element. It is empty: whoever brings elements with code fills it and shows it by
/// View::showCodeWidget().
class CodeWidget : public QWidget
{};
}
