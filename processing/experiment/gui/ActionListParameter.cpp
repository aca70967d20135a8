/*
 * Shows a list of actions whose entries users can add, remove, drag to another place or turn into
 * another type. Each change goes into the object behind edit() first, and the rows are then built
 * anew from it, so that a row's position and its index there agree. The rebuilding waits for the
 * event loop, because changes start from controls inside the rows. The height of the list follows
 * that of its rows.
 */
#include "processing/experiment/gui/ActionListParameter.h"

#include "processing/auxiliaries/gui/editors.h"
#include "processing/experiment/gui/ExperimentItemWidget.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QDropEvent>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QScrollBar>

namespace lirka::proc::experiment::gui
{
/// Lets its rows be dragged, and tells the editor from where to where.
class ActionListParameter::ActionListWidget : public QListWidget
{
public:
  explicit ActionListWidget(ActionListParameter* editor) : QListWidget(editor), mEditor(editor)
  {
    setDragDropMode(InternalMove);
    setDefaultDropAction(Qt::MoveAction);
    setAlternatingRowColors(true);
  }

private:
  // Colours by a style sheet would reach every control in the rows, which takes seconds where there are many trials.
  QStyleOptionViewItem viewOptions() const override
  {
    QStyleOptionViewItem options = QListWidget::viewOptions();
    options.palette.setColor(QPalette::AlternateBase, {200, 200, 180});
    options.palette.setColor(QPalette::Highlight, {240, 210, 210});
    return options;
  }
  void paintEvent(QPaintEvent* event) override
  {
    // Filled before the list paints its rows, which would otherwise be covered. The painter is
    // gone at the end of the statement, as only one may be active on the viewport at a time.
    QPainter(viewport()).fillRect(event->rect(), {230, 230, 210});
    QListWidget::paintEvent(event);
  }
  void dragEnterEvent(QDragEnterEvent* event) override
  {
    QListWidget::dragEnterEvent(event);
    // Until the drop, the current row is the dragged one. Afterwards the same item is current at
    // its new place, which gives the two ends of the move.
    mDragStart = currentRow();
  }
  void dropEvent(QDropEvent* event) override
  {
    QListWidget::dropEvent(event);
    if (currentRow() != mDragStart)
      mEditor->move(mDragStart, currentRow());
  }

  ActionListParameter* const mEditor;
  int mDragStart = 0;
};

ActionListParameter::ActionListParameter(QWidget* parent) : Parameter(parent), mList(new ActionListWidget(this))
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mList);
  auto* const add = new QPushButton("Add Action");
  layout->addWidget(add, 0, Qt::AlignHCenter);
  connect(add, &QPushButton::clicked, this, &ActionListParameter::addAction);
  // The scroll bar takes room from the rows when it appears, so its changes alter the height
  // needed.
  connect(mList->horizontalScrollBar(), &QScrollBar::rangeChanged, this, &ActionListParameter::updateHeights);
}

void ActionListParameter::updateList()
{
  if (mList->isAncestorOf(QApplication::focusWidget()))
    mList->setFocus(); // Else whatever is typed next would go into another control, such as the experiment's name.
  mList->clear();
  for (size_t i = 0; i < edit().size(); ++i)
  {
    // An item made with the list as its parent is appended to it, so row i shows object i; move()
    // relies on this.
    auto* const item = new QListWidgetItem(mList);
    mList->setItemWidget(item, makeRow(i));
  }
  updateHeights();
}

/// What the user has used may lie in a row that is about to go.
void ActionListParameter::updateLater()
{
  // The call is bound to this editor, so Qt drops it if the editor is destroyed before its turn.
  QMetaObject::invokeMethod(
    this, [this] { updateList(); }, Qt::QueuedConnection);
}

namespace
{
/// A row that says when what it holds needs another height.
class Row : public QWidget
{
public:
  explicit Row(const std::function<void()>& layoutChanged) : mLayoutChanged(layoutChanged) {}

private:
  bool event(QEvent* event) override
  {
    const bool isHandled = QWidget::event(event);
    if (event->type() == QEvent::LayoutRequest)
      mLayoutChanged();
    return isHandled;
  }

  const std::function<void()> mLayoutChanged;
};
}

QWidget* ActionListParameter::makeRow(size_t index)
{
  auto* const row = new Row([this] { updateHeights(); });
  auto* const layout = new QVBoxLayout(row);
  layout->setContentsMargins(3, 3, 3, 3);
  auto* const head = new QHBoxLayout;
  layout->addLayout(head);

  auto* const removeButton = new QPushButton("-");
  removeButton->setFixedWidth(35);
  // The index is fixed when the row is made. Once row 0 is removed, the former row 1 would act on
  // the wrong object, which is why each change is followed by a rebuild.
  connect(removeButton, &QPushButton::clicked, this, [this, index] { remove(index); });
  head->addWidget(removeButton);

  auto* const types = new QComboBox;
  aux::gui::offerTypes(*types, edit());
  types->setCurrentIndex(types->findData(QString::fromStdString(edit().getTypeOfObject(edit().at(index)))));
  // This signal comes only from a choice by the user, so setting the index in the program does not
  // replace the action.
  connect(types, QOverload<int>::of(&QComboBox::activated), this,
          [this, types, index] { changeType(index, types->currentData().toString().toStdString()); });
  head->addWidget(types, 1);

  auto* const parameters = new ExperimentItemWidget;
  parameters->display(edit().at(index));
  layout->addWidget(parameters);
  return row;
}

void ActionListParameter::updateHeights()
{
  const QScrollBar* const scrollBar = mList->horizontalScrollBar();
  int height = 3 + (scrollBar->maximum() > 0 ? scrollBar->sizeHint().height() : 0); // which would hide the last values
  for (int i = 0; i < mList->count(); ++i)
    if (const QWidget* row = mList->itemWidget(mList->item(i)))
    {
      // The list places its rows by the size hints of the items and does not ask the widgets in
      // them.
      mList->item(i)->setSizeHint(row->sizeHint());
      height += row->sizeHint().height();
    }
  mList->setMinimumHeight(height);
}

void ActionListParameter::addAction()
{
  // A new entry needs some type to begin with; the box in its row changes it.
  edit().pushBack("lirka.proc.experiment.action.EndTrial");
  updateLater();
}

void ActionListParameter::remove(size_t index)
{
  edit().removeObject(index);
  updateLater();
}

void ActionListParameter::changeType(size_t index, const std::string& type)
{
  // The signal also comes when the same type is picked again. Replacing the action then would lose
  // its values.
  if (type == edit().getTypeOfObject(edit().at(index)))
    return;
  // The object is replaced by a new one at the same index, so the values of the former type are
  // not carried over.
  edit().removeObject(index);
  edit().insert(index, type);
  updateLater();
}

void ActionListParameter::move(size_t from, size_t to)
{
  // Holding the pointer keeps the action alive while it is in no list. The target index counts
  // without it: moving 0 to 2 in A, B, C leaves B, C and then gives B, C, A.
  const action::ActionPtr action = edit().at(from);
  edit().removeObject(from);
  edit().insert(to, action);
  updateLater();
}
}

#include "processing/experiment/gui/moc_ActionListParameter.cpp"
