#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QPointer>
#include <QScrollBar>
#include <QSlider>
#include <QWheelEvent>

namespace lirka::aux::gui
{
namespace
{
/// Keeps input from changing what users do not look at, in all windows.
class InputGuard : public QObject
{
public:
  using QObject::QObject;

private:
  bool eventFilter(QObject* object, QEvent* event) override
  {
    switch (event->type())
    {
    case QEvent::Polish: keepFocusFromWheel(object); return false;
    case QEvent::Show: keepFilesInPlace(object); return false;
    case QEvent::MouseButtonPress:
      mClicked = qobject_cast<QWidget*>(object);
      mReached = nullptr;
      return false;
    case QEvent::MouseButtonDblClick: selectNumber(object); return false;
    case QEvent::KeyPress:
      mClicked = nullptr;
      return redoText(object, static_cast<QKeyEvent&>(*event)) || pressReached(object, static_cast<QKeyEvent&>(*event));
    case QEvent::ShortcutOverride: return redoText(object, static_cast<QKeyEvent&>(*event));
    case QEvent::Wheel: return scrollPast(object, *event);
    case QEvent::FocusIn: reach(qobject_cast<QWidget*>(object), static_cast<QFocusEvent&>(*event)); return false;
    case QEvent::FocusOut: endFocusOfDisabled(object); return false;
    default: return false;
    }
  }

  static bool isControl(const QObject* object)
  {
    return qobject_cast<const QAbstractSpinBox*>(object) || qobject_cast<const QComboBox*>(object)
           || qobject_cast<const QSlider*>(object);
  }

  static void keepFocusFromWheel(QObject* object)
  {
    auto* const control = isControl(object) ? static_cast<QWidget*>(object) : nullptr;
    if (control && control->focusPolicy() == Qt::WheelFocus)
      control->setFocusPolicy(Qt::StrongFocus);
  }

  /// In file dialogs, a click with a shaking hand would move a whole folder into its neighbour, without a question.
  static void keepFilesInPlace(QObject* object)
  {
    auto* const view = qobject_cast<QAbstractItemView*>(object);
    if (view && qobject_cast<QFileSystemModel*>(view->model()))
      view->setDragDropMode(QAbstractItemView::DragOnly); // to the bookmarks
  }

  /// The wheel scrolls the window, and not the controls that pass under the mouse meanwhile.
  bool scrollPast(const QObject* object, QEvent& event) const
  {
    if (!isControl(object) || isMeant(*static_cast<const QWidget*>(object)))
      return false;
    event.ignore();
    return true;
  }

  /// Whoever has clicked a number turns it, but scrolls on after writing one or choosing from a list.
  bool isMeant(const QWidget& control) const
  {
    const bool isClicked = mClicked && (mClicked == &control || control.isAncestorOf(mClicked));
    const bool isPartOfAView = control.focusPolicy() == Qt::NoFocus;
    return isPartOfAView || (isClicked && !qobject_cast<const QComboBox*>(&control));
  }

  /// A double click beside the digits selects the unit, behind which typed digits would join the old number. Queued,
  /// since the text selects its word first.
  static void selectNumber(const QObject* object)
  {
    if (auto* const box = qobject_cast<QAbstractSpinBox*>(object->parent()))
      QMetaObject::invokeMethod(box, &QAbstractSpinBox::selectAll, Qt::QueuedConnection);
  }

  void reach(QWidget* control, const QFocusEvent& event)
  {
    if (!control || (event.reason() != Qt::TabFocusReason && event.reason() != Qt::BacktabFocusReason))
      return;
    mReached = control;
    scrollTo(*control);
  }

  /// Space runs and pauses wherever the keyboard is, since whoever writes a number, goes on with the Tab key and
  /// presses it does not mean the box behind the number.
  bool pressReached(QObject* object, const QKeyEvent& event) const
  {
    auto* const button = object == mReached ? qobject_cast<QAbstractButton*>(object) : nullptr;
    const bool isReturn = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    if (!button || !isReturn || qobject_cast<const QDialog*>(button->window())) // which Return closes
      return false;
    button->click();
    return true;
  }

  /// Users see what they reach with the Tab key in the rows of a list, where the toolkit scrolls only to the rows.
  static void scrollTo(const QWidget& control)
  {
    for (QWidget* parent = control.parentWidget(); parent; parent = parent->parentWidget())
      if (const auto* const view = qobject_cast<const QAbstractItemView*>(parent->parentWidget());
          view && view->viewport() == parent && view->verticalScrollMode() == QAbstractItemView::ScrollPerPixel)
      {
        const int top = control.mapTo(parent, QPoint()).y(), below = top + control.height() - parent->height();
        QScrollBar* const bar = view->verticalScrollBar();
        return bar->setValue(bar->value() + std::min(top, std::max(below, 0)));
      }
  }

  /// Where nothing has the keyboard, what users type next is lost at most: it would change the control behind the one
  /// that they have used last, such as a size that cannot change while the simulation runs.
  static void endFocusOfDisabled(const QObject* object)
  {
    const bool isEditor = isControl(object) || qobject_cast<const QLineEdit*>(object);
    QWidget* const next = QApplication::focusWidget();
    if (isEditor && next && !static_cast<const QWidget*>(object)->isEnabled())
      next->clearFocus();
  }

  /// Not every platform lets texts redo by Ctrl+Y, where the menu would bring back an edit of something else.
  static bool redoText(QObject* object, QKeyEvent& event)
  {
    if (event.key() != Qt::Key_Y || event.modifiers() != Qt::ControlModifier || event.matches(QKeySequence::Redo))
      return false;
    QKeyEvent redo(event.type(), Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
    redo.setAccepted(event.isAccepted());
    QApplication::sendEvent(object, &redo);
    event.setAccepted(redo.isAccepted());
    return redo.isAccepted();
  }

  QPointer<QWidget> mClicked, mReached; // the latter with the Tab key
};

void installInputGuard() { qApp->installEventFilter(new InputGuard(qApp)); }
Q_COREAPP_STARTUP_FUNCTION(installInputGuard)
}
}
