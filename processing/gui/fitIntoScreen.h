#pragma once

class QWidget;

namespace lirka::proc::gui
{
/// Laptops are lower than some windows, and what lies below their screens is out of reach.
void fitIntoScreen(QWidget& window);
}
