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

bool isBlank(const QEvent& event)
{
  return event.type() == QEvent::ShortcutOverride && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Space;
}

/// Who has just changed a number must be able to pause, with a robot above all. Only units that users write stand
/// behind a blank.
bool isBlankInNumber(const QEvent& event, const QObject& control)
{
  const QLineEdit* const text = isBlank(event) ? findNumber(control) : nullptr;
  return text && (!text->isModified() || !text->text().contains(' '));
}

/// Every key that users press in an editor is an edit of the parameter already, which the editor's window takes back.
bool isUndoOrRedo(const QEvent& event)
{
  if (event.type() != QEvent::ShortcutOverride)
    return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  return key.matches(QKeySequence::Undo) || key.matches(QKeySequence::Redo);
}

bool isPressElsewhere(const QEvent& event, const QWidget& control)
{
  if (event.type() != QEvent::MouseButtonPress)
    return false;
  const QPoint place = static_cast<const QMouseEvent&>(event).globalPos();
  return !control.rect().contains(control.mapFromGlobal(place));
}

/// Tool tips close, too, while users are writing.
bool isEndOfWindow(const QEvent& event, const QObject& object)
{
  const auto* const widget = event.type() == QEvent::Close ? qobject_cast<const QWidget*>(&object) : nullptr;
  return widget && widget->windowType() != Qt::ToolTip;
}

/// Takes numbers that are written to their end. The 2 of a 25 would let a running field forget its peak, and half a
/// number of inputs would cut the lines to all others.
///
/// Whoever saves, starts or closes a window wants to have the number that stands in the box. Buttons of tool bars and
/// the window manager leave the focus there.
class NumberFinisher : public QObject
{
public:
  explicit NumberFinisher(QAbstractSpinBox& box) : QObject(&box), mBox(box)
  {
    box.setKeyboardTracking(false);
    box.installEventFilter(this);
  }

private:
  bool eventFilter(QObject* object, QEvent* event) override
  {
    if (object == &mBox && event->type() == QEvent::FocusIn)
      qApp->installEventFilter(this);
    else if (object == &mBox && event->type() == QEvent::FocusOut)
      qApp->removeEventFilter(this);
    else if (event->type() == QEvent::Shortcut || isEndOfWindow(*event, *object) || isPressElsewhere(*event, mBox))
      mBox.interpretText();
    return false;
  }

  QAbstractSpinBox& mBox;
};

class Filter : public QObject
{
public:
  using QObject::QObject;

private:
  bool eventFilter(QObject* object, QEvent* event) override
  {
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
      mIsFinished = isReturn(*event);
    if (!isUndoOrRedo(*event) && !isBlankInNumber(*event, *object) && !(mIsFinished && isBlank(*event))
        && !(isReturn(*event) && isUnchangedNumber(*object)))
      return false;
    event->ignore();
    return true;
  }

  bool mIsFinished = false; ///< Return was the last input: a blank starts or pauses instead of joining the text.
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

void removeControl(const QWidget* editor, QWidget* control)
{
  control->disconnect(editor);
  control->hide(); // which hands on the keyboard
  control->deleteLater();
}

void ignoreAccidentalInput(QWidget* control)
{
  control->installEventFilter(new Filter(control));
  if (auto* const box = qobject_cast<QAbstractSpinBox*>(control))
    new NumberFinisher(*box);
}
}
