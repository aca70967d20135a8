#pragma once

#include <functional>

class QString;
class QWidget;

namespace lirka::proc::gui
{
/// Asks what becomes of unsaved changes before they are lost. Returns whether to go on: users gave them up, or they are
/// saved now.
bool askToSave(QWidget* window, const QString& question, const std::function<bool()>& save);
}
