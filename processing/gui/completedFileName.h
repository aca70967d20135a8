#pragma once

class QString;
class QWidget;

namespace lirka::proc::gui
{
/// Adds the suffix that a file dialog left out. That dialog has asked only about the name as it was typed, so this asks
/// before another file is replaced; the result is empty when users keep it.
QString completedFileName(QWidget* window, const QString& chosen, const QString& suffix);
}
