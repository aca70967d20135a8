#include "processing/auxiliaries/gui/editors.h"

#include "auxiliaries/ObjectHoldingParameter.h"

#include <QComboBox>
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

void offerTypes(QComboBox& box, const lirka::aux::ObjectHoldingParameter& parameter)
{
  std::vector<std::string> types;
  parameter.listTypes(types);
  box.clear();
  for (const std::string& type : types)
  {
    box.addItem(QString::fromStdString(type.substr(type.rfind('.') + 1)), QString::fromStdString(type));
    box.setItemData(box.count() - 1, QString::fromStdString(type), Qt::ToolTipRole);
  }
}

void ignoreWheelWithoutFocus(QWidget* control)
{
  control->setFocusPolicy(Qt::StrongFocus);
  control->installEventFilter(new WheelFilter(control));
}
}
