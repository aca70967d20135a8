#include "processing/auxiliaries/gui/IgnoreLocaleDoubleSpinBox.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <cmath>

namespace lirka::proc::aux::gui
{
double IgnoreLocaleDoubleSpinBox::precisionOf(const QString& text) const
{
  constexpr int MOST_DIGITS = 4;
  const int separator = text.indexOf(locale().decimalPoint());
  int digits = 0;
  while (separator >= 0 && separator + digits + 1 < text.size() && text[separator + digits + 1].isDigit())
    ++digits;
  if (digits == MOST_DIGITS) // as lists show all their numbers
    while (digits > 0 && text[separator + digits] == '0')
      --digits;
  const QRegularExpressionMatch exponent = QRegularExpression("[eE]([+-]?\\d+)").match(text);
  return std::pow(10, -std::clamp(digits - exponent.captured(1).toInt(), 0, MOST_DIGITS));
}

void IgnoreLocaleDoubleSpinBox::keyPressEvent(QKeyEvent* event)
{
  const QString typed = withOwnSeparator(lineEdit()->text());
  DecimalSpinBox::keyPressEvent(event);
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
    setSingleStep(precisionOf(typed));
}
}
