/*
 * Accepts both comma and point as decimal separator by putting the locale's own in their place
 * before NumberBox validates the text.
 */
#include "auxiliaries/gui/DecimalSpinBox.h"

namespace lirka::aux::gui
{
QString DecimalSpinBox::withOwnSeparator(QString text) const
{
  const QChar separator = locale().decimalPoint();
  return text.replace(',', separator).replace('.', separator);
}

QValidator::State DecimalSpinBox::validate(QString& text, int& position) const
{
  text = withOwnSeparator(text);
  return NumberBox::validate(text, position);
}
}
