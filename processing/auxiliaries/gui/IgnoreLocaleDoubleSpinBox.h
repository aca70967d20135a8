#pragma once

#include "auxiliaries/gui/DecimalSpinBox.h"

namespace lirka::proc::aux::gui
{
/// Keeps all digits of a number, also of those that it does not show. After Return its arrows step by the last digit
/// that was typed.
class IgnoreLocaleDoubleSpinBox : public lirka::aux::gui::DecimalSpinBox
{
public:
  explicit IgnoreLocaleDoubleSpinBox(QWidget* parent = nullptr);

  /// How many decimals are shown, and no less digits of a small number.
  void showDecimals(int count);
  void setRange(double least, double most);
  void stepBy(int steps) override;
  QString textFromValue(double value) const override;
  double valueFromText(const QString& text) const override;

protected:
  void keyPressEvent(QKeyEvent* event) override;

private:
  double precisionOf(const QString& text) const;

  int mShownDecimals = 2;
};
}
