#include "processing/gui/headline.h"

#include <QLabel>

namespace lirka::proc::gui
{
QLabel* makeHeadline()
{
  auto* const label = new QLabel;
  QFont font = label->font();
  font.setPointSize(font.pointSize() + 2);
  font.setWeight(QFont::Light);
  label->setFont(font);
  label->setAlignment(Qt::AlignCenter);
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(true);
  // A long name would widen the pane for good, at the cost of the architecture.
  label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  return label;
}
}
