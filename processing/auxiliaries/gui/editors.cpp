#include "processing/auxiliaries/gui/editors.h"

#include "auxiliaries/ObjectListParameter.h"
#include "processing/undoRedo/commands/ChangeObjectListParameterValue.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

namespace lirka::proc::aux::gui
{
namespace
{
bool isReturn(const QEvent& event)
{
  if (event.type() != QEvent::KeyPress)
    return false;
  const int key = static_cast<const QKeyEvent&>(event).key();
  return key == Qt::Key_Return || key == Qt::Key_Enter;
}

const QLineEdit* findNumber(const QObject& control)
{
  return qobject_cast<const QAbstractSpinBox*>(&control) ? control.findChild<QLineEdit*>() : nullptr;
}

/// Spin boxes report what they show at each Return: a number that they can only show in part would be lost.
bool isUnchangedNumber(const QObject& control)
{
  const QLineEdit* const text = findNumber(control);
  return text && !text->isModified();
}

/// Who has just changed a number must be able to pause, with a robot above all. Only units stand behind a blank.
bool isBlankInNumber(const QEvent& event, const QObject& control)
{
  if (event.type() != QEvent::ShortcutOverride || static_cast<const QKeyEvent&>(event).key() != Qt::Key_Space)
    return false;
  const QLineEdit* const text = findNumber(control);
  return text && !text->text().contains(' ');
}

/// Every key that users press in an editor is an edit of the parameter already, which the editor's window takes back.
bool isUndoOrRedo(const QEvent& event)
{
  if (event.type() != QEvent::ShortcutOverride)
    return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  return key.matches(QKeySequence::Undo) || key.matches(QKeySequence::Redo);
}

/// Boxes for counts keep a number to themselves while it is written, but whoever saves or starts wants to have it.
void finishNumber(const QEvent& event, QObject& control)
{
  auto* const box = qobject_cast<QAbstractSpinBox*>(&control);
  if (!box || box->keyboardTracking() || event.type() != QEvent::ShortcutOverride)
    return;
  const auto& key = static_cast<const QKeyEvent&>(event);
  if (key.modifiers() & Qt::ControlModifier || key.key() == Qt::Key_Space)
    box->interpretText();
}

class Filter : public QObject
{
public:
  using QObject::QObject;

private:
  bool eventFilter(QObject* object, QEvent* event) override
  {
    finishNumber(*event, *object);
    // Lists of choices keep the focus after a choice, when users scroll on.
    const bool isScrolling = event->type() == QEvent::Wheel
                             && (!static_cast<const QWidget*>(object)->hasFocus() || qobject_cast<QComboBox*>(object));
    if (!isScrolling && !isUndoOrRedo(*event) && !isBlankInNumber(*event, *object)
        && !(isReturn(*event) && isUnchangedNumber(*object)))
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

QPushButton* makeRemoveButton(const boost::intrusive_ptr<lirka::aux::ObjectListParameter>& list, size_t index)
{
  auto* const button = new QPushButton(QIcon(":/lirka/auxiliaries/gui/clear_white.svg"), "");
  button->setToolTip("Remove this object");
  button->setFlat(true);
  QObject::connect(button, &QPushButton::clicked, button,
                   [=] { undoRedo::commands::removeObject(*list, index, button); });
  return button;
}

void ignoreAccidentalInput(QWidget* control)
{
  control->setFocusPolicy(Qt::StrongFocus);
  control->installEventFilter(new Filter(control));
}
}
