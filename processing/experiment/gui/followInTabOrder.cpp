/*
 * Chains the focusable descendants of both widgets, those of the former first, each behind the one
 * before. The first has no predecessor, and setTabOrder does nothing with null.
 */
#include "processing/experiment/gui/followInTabOrder.h"

#include <QWidget>

namespace lirka::proc::experiment::gui
{
void followInTabOrder(const QWidget& former, const QWidget& added)
{
  QWidget* last = nullptr;
  for (QWidget* control : former.findChildren<QWidget*>() + added.findChildren<QWidget*>())
    if (control->focusPolicy() != Qt::NoFocus && control->window() == former.window()) // not in the lists of boxes
    {
      QWidget::setTabOrder(last, control);
      last = control;
    }
}
}
