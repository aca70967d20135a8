#pragma once

class QLabel;

namespace lirka::proc::gui
{
/// For the name of the element that a pane shows.
QLabel* makeHeadline();
}
