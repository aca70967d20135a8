#include "processing/gui/fitIntoTwoLines.h"

#include <QFontMetrics>
#include <QTextLayout>

namespace lirka::proc::gui
{
namespace
{
/// With the space behind it, unless a word is too long for any line
QString firstLineOf(const QString& name, const QFont& font, int space)
{
  QTextOption wrapping;
  wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
  QTextLayout layout(name, font);
  layout.setTextOption(wrapping);
  layout.beginLayout();
  QTextLine line = layout.createLine();
  line.setLineWidth(space);
  layout.endLayout();
  return name.left(line.textLength());
}
}

QString fitIntoTwoLines(const QString& name, QFont& font, int space)
{
  constexpr int SMALLEST = 9;
  for (;; font.setPixelSize(font.pixelSize() - 1))
  {
    const QFontMetrics metrics(font);
    const QString first = firstLineOf(name, font, space), rest = name.mid(first.size());
    const bool isWhole = rest.isEmpty() || (first.endsWith(' ') && metrics.horizontalAdvance(rest) <= space);
    if (isWhole || font.pixelSize() <= SMALLEST)
      return (first + '\n' + metrics.elidedText(rest, Qt::ElideLeft, space)).trimmed();
  }
}
}
