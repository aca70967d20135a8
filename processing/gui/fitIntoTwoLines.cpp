#include "processing/gui/fitIntoTwoLines.h"

#include <QFontMetrics>

namespace lirka::proc::gui
{
namespace
{
/// What fits into one line, without breaking a word if possible
QString firstLineOf(const QString& name, const QFontMetrics& metrics, int space)
{
  int length = 1;
  while (length < name.size() && metrics.horizontalAdvance(name, length + 1) <= space)
    ++length;
  const int end = length < name.size() ? name.lastIndexOf(' ', length) : length;
  return name.left(end > 0 ? end : length);
}
}

QString fitIntoTwoLines(const QString& name, QFont& font, int space)
{
  constexpr int SMALLEST = 9;
  for (;; font.setPixelSize(font.pixelSize() - 1))
  {
    const QFontMetrics metrics(font);
    const QString first = firstLineOf(name, metrics, space), rest = name.mid(first.size());
    const bool isWhole = (rest.isEmpty() || rest[0] == ' ') && metrics.horizontalAdvance(rest.trimmed()) <= space;
    if (isWhole || font.pixelSize() <= SMALLEST)
      return (first + '\n' + metrics.elidedText(rest.trimmed(), Qt::ElideLeft, space)).trimmed();
  }
}
}
