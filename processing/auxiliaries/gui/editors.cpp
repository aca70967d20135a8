#include "processing/auxiliaries/gui/editors.h"

#include <QEvent>

namespace lirka::proc::aux::gui
{
namespace
{
class WheelFilter : public QObject
{
public:
  using QObject::QObject;

private:
  bool eventFilter(QObject* object, QEvent* event) override
  {
    if (event->type() != QEvent::Wheel || static_cast<const QWidget*>(object)->hasFocus())
      return false;
    event->ignore();
    return true;
  }
};
}

void ignoreWheelWithoutFocus(QWidget* control)
{
  control->setFocusPolicy(Qt::StrongFocus);
  control->installEventFilter(new WheelFilter(control));
}
}
