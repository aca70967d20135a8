#pragma once

#include <QFont>
#include <QString>

namespace lirka::proc::gui
{
/// Makes the font so small that the name takes two lines and no word is broken, as long as users can read it. What is
/// still longer lacks its middle, since names often differ at their end. The size of the font must be in pixels.
QString fitIntoTwoLines(const QString& name, QFont& font, int space);
}
