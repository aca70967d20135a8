/*
 * Empties a layout from the front, going into nested layouts first. The layout items are deleted
 * at once, the widgets only when control returns to the event loop.
 */
#include "processing/experiment/gui/clear.h"

#include <QLayout>
#include <QWidget>
#include <memory>

namespace lirka::proc::experiment::gui
{
void removeLater(QWidget* widget)
{
  widget->hide();
  widget->deleteLater();
}

void clear(QLayout& layout)
{
  while (const std::unique_ptr<QLayoutItem> item{layout.takeAt(0)})
  {
    if (item->layout())
      clear(*item->layout());
    if (item->widget())
      removeLater(item->widget());
  }
}
}
