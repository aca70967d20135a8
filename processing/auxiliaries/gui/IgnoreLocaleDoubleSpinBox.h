#pragma once

#include "auxiliaries/gui/DecimalSpinBox.h"

namespace lirka::proc::aux::gui
{
/// After Return its arrows step by the last digit that was typed.
class IgnoreLocaleDoubleSpinBox : public lirka::aux::gui::DecimalSpinBox
{
public:
  using DecimalSpinBox::DecimalSpinBox;

protected:
  void keyPressEvent(QKeyEvent* event) override;

private:
  double precisionOf(const QString& text) const;
};
}
