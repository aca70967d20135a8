#pragma once

#include "auxiliaries/gui/NumberBox.h"

#include <QDoubleSpinBox>

namespace lirka::aux::gui
{
/// Takes both the comma and the point for the decimal separator, whatever the user's language. The toolkit's own box
/// drops the foreign one while users type: in German, 0.5 becomes 5.
class DecimalSpinBox : public NumberBox<QDoubleSpinBox>
{
public:
  using NumberBox::NumberBox;

protected:
  QValidator::State validate(QString& text, int& position) const override;
  QString withOwnSeparator(QString text) const;
};
}
