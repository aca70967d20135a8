#pragma once

#include <QDoubleSpinBox>

namespace lirka::proc::aux::gui
{
/// Takes both the comma and the point for the decimal separator, whatever the user's language. After Return its arrows
/// step by the last digit that was typed.
class IgnoreLocaleDoubleSpinBox : public QDoubleSpinBox
{
public:
  using QDoubleSpinBox::QDoubleSpinBox;

protected:
  QValidator::State validate(QString& text, int& position) const override;
  void keyPressEvent(QKeyEvent* event) override;

private:
  QString withOwnSeparator(QString text) const;
  double precisionOf(const QString& text) const;
};
}
