#pragma once

#include <QAbstractSpinBox>
#include <algorithm>
#include <cmath>
#include <optional>

namespace lirka::aux::gui
{
/// Lets users write any number to its end, and then takes the nearest one that the box can hold. The toolkit's own
/// boxes drop each key that does not fit, and keep another number: 13 for 1e-3, or 27 for 270 where 180 is the most.
///
/// Both the comma and the point separate decimals, whatever the user's language. The toolkit's own boxes drop the
/// foreign one: in German, 0.5 becomes 5.
template<class Box> class NumberBox : public Box
{
public:
  using Box::Box;

protected:
  QValidator::State validate(QString& text, int& position) const override
  {
    text = withOwnSeparator(text);
    const QValidator::State state = Box::validate(text, position);
    const bool isBegun = read(text) || read(numberIn(text) + "0"); // such as the sign, or 1e
    return state == QValidator::Invalid && isBegun ? QValidator::Intermediate : state;
  }
  void fixup(QString& text) const override
  {
    if (const std::optional<double> number = read(text))
      text = this->prefix() + this->textFromValue(nearest(*number)) + this->suffix();
    else
      Box::fixup(text);
  }
  QString withOwnSeparator(QString text) const
  {
    const QChar separator = this->locale().decimalPoint();
    return text.replace(',', separator).replace('.', separator);
  }

private:
  using Value = decltype(std::declval<Box>().value());

  QString numberIn(QString text) const
  {
    if (text.startsWith(this->prefix()))
      text.remove(0, this->prefix().size());
    if (text.endsWith(this->suffix()))
      text.chop(this->suffix().size());
    return text.trimmed();
  }
  std::optional<double> read(const QString& text) const
  {
    bool isNumber = false;
    const double number = this->locale().toDouble(numberIn(text), &isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
  }
  Value nearest(double number) const
  {
    const double allowed = std::clamp<double>(number, this->minimum(), this->maximum());
    return static_cast<Value>(std::is_integral_v<Value> ? std::round(allowed) : allowed);
  }
};
}
