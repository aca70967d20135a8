#pragma once

class QLayout;
class QWidget;

namespace lirka::proc::experiment::gui
{
/// Takes a widget away at once. It is deleted later, since the change may come from inside it.
void removeLater(QWidget* widget);
/// Does so with all widgets of a layout and of those inside it.
void clear(QLayout& layout);
}
