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
  return label;
}
}
