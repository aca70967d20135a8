#include "processing/auxiliaries/gui/IgnoreLocaleDoubleSpinBox.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <limits>

namespace lirka::proc::aux::gui
{
namespace
{
double rounded(double value, int decimals) { return QString::number(value, 'f', decimals).toDouble(); }

/// A learning rate of 1e-7 is no 0, but what is left of 0.3 - 0.1 - 0.2 is.
bool isLostBy(double shown, double value)
{
  constexpr double ROUNDING_ERROR = 1e-15;
  return std::abs(value) > ROUNDING_ERROR && std::abs(shown - value) > 0.01 * std::abs(value);
}
}

IgnoreLocaleDoubleSpinBox::IgnoreLocaleDoubleSpinBox(QWidget* parent) : NumberBox(parent)
{
  setDecimals(std::numeric_limits<double>::max_exponent10 + std::numeric_limits<double>::digits10); // all
}

void IgnoreLocaleDoubleSpinBox::showDecimals(int count)
{
  mShownDecimals = count;
  setValue(value());
}

/// What is shown for the limits is allowed, too, as 3.141593 is where pi is the most.
void IgnoreLocaleDoubleSpinBox::setRange(double least, double most)
{
  const auto shown = [this](double limit) { return locale().toDouble(textFromValue(limit)); };
  NumberBox::setRange(std::min(least, shown(least)), std::max(most, shown(most)));
}

void IgnoreLocaleDoubleSpinBox::stepBy(int steps)
{
  interpretText();
  const double next = std::clamp(rounded(value() + steps * singleStep(), mShownDecimals), minimum(), maximum());
  if (textFromValue(next) != textFromValue(value()))
    setValue(next);
  selectAll();
}

QString IgnoreLocaleDoubleSpinBox::textFromValue(double value) const
{
  constexpr double TOO_LONG = 1e18; // for any box, as most limits are, whose hundreds of digits also take long to find
  if (std::abs(value) >= TOO_LONG)
    return locale().toString(value, 'e', QLocale::FloatingPointShortest);
  const char format = isLostBy(rounded(value, mShownDecimals), value) ? 'g' : 'f';
  return locale().toString(value, format, mShownDecimals).remove(locale().groupSeparator());
}

/// A number that is shown in part is still itself when users leave it.
double IgnoreLocaleDoubleSpinBox::valueFromText(const QString& text) const
{
  return text == prefix() + textFromValue(value()) + suffix() ? value() : NumberBox::valueFromText(text);
}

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
  NumberBox::keyPressEvent(event);
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
    setSingleStep(precisionOf(typed));
}
}
