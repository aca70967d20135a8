/*
 * Keeps a tree of rows in step with a group and the groups nested in it. setGroup() starts it:
 * follow() connects to the signals of a group and hands its present elements to addElement(),
 * which calls follow() again for inner groups and makes rows for other elements. Groups get rows
 * by way of addRow(), when an element inside needs a parent, and lose them in removeElement() with
 * their last child. Names pass both ways, from the elements through showNames() and from the user
 * through renameElement(), which ignores text that already equals the element's name.
 */
#include "processing/gui/ElementTreeWidget.h"

#include "processing/Group.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QMessageBox>

namespace lirka::proc::gui
{
namespace
{
// Each item of the tree has to be a Row, since the look-ups cast without a check. The weak pointer
// lets an element go while its row still stands.
struct Row : QTreeWidgetItem
{
  explicit Row(const ElementPtr& element) : element(element) {}
  const ElementWeakPtr element;
};
}

ElementTreeWidget::ElementTreeWidget(QWidget* parent) : QTreeWidget(parent)
{
  setSortingEnabled(true);
  header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  header()->setSectionsClickable(false);
  header()->setSortIndicatorShown(false);
  setNameColumn(0);
  // The signal also comes when the code sets a text, so renameElement() has to sort out changes
  // that are none.
  connect(this, &QTreeWidget::itemChanged, this, &ElementTreeWidget::renameElement);
}

void ElementTreeWidget::setNameColumn(int column)
{
  mNameColumn = column;
  setTreePosition(column);
  sortByColumn(column, Qt::AscendingOrder);
}

void ElementTreeWidget::setGroup(const GroupPtr& group)
{
  // The former groups are let go first, and mGroup is set before follow(), because addRow()
  // compares with it to find out what belongs at the top level. The group must not be null.
  mFollowed.clear();
  clear();
  mGroup = group;
  follow(group);
  viewport()->update(); // Former names would stay visible when an editor in a row of an inactive window had the focus.
}

// Following groups

void ElementTreeWidget::follow(const GroupPtr& group)
{
  Relay& relay = mFollowed[group.get()];
  relay.keep(
    group->connectToNewElementAddedSignal(relay.each([this](const ElementPtr& element) { addElement(element); })));
  relay.keep(group->connectToElementRemovedSignal(
    relay.each([this](const ConstElementPtr& element) { removeElement(element); })));
  connect(group.get(), &proc::Group::stepNameChanged, this, relay.latest([this] { showNames(); }),
          Qt::DirectConnection);
  for (const auto& [name, element] : group->getElements())
    addElement(element);
}

void ElementTreeWidget::unfollow(const ConstElementPtr& element)
{
  const auto group = boost::dynamic_pointer_cast<const proc::Group>(element);
  if (!group)
    return;
  // A removed group takes its inner groups along, so their entries have to go as well.
  mFollowed.erase(group.get());
  for (const auto& [name, inner] : group->getElements())
    unfollow(inner);
}

void ElementTreeWidget::addElement(const ElementPtr& element)
{
  if (const auto group = boost::dynamic_pointer_cast<proc::Group>(element))
    return follow(group);
  if (mFilter && !mFilter(element))
    return;
  QTreeWidgetItem* const row = addRow(element);
  if (mIsNameEditingEnabled)
    row->setFlags(row->flags() | Qt::ItemIsEditable);
  mElementAddedSignal(row, element);
}

// Makes missing parents first, by calling itself. For an element in group b inside group a, with
// neither shown yet, it adds a, then b below it, then the element. Such group rows skip what
// addElement() does: they are not made editable and are not announced by the signal.
QTreeWidgetItem* ElementTreeWidget::addRow(const ElementPtr& element)
{
  const GroupPtr group = element->getGroup();
  QTreeWidgetItem* parent = group == mGroup ? invisibleRootItem() : findItemForElement(group);
  if (!parent)
    parent = addRow(group);
  auto* const row = new Row(element);
  // Set before the row joins the tree, so that no itemChanged is sent. Expanding, in contrast, has
  // an effect only once the row is in the tree.
  row->setText(mNameColumn, QString::fromStdString(element->getName()));
  parent->addChild(row);
  row->setExpanded(true);
  return row;
}

void ElementTreeWidget::removeElement(const ConstElementPtr& element)
{
  unfollow(element);
  // Null for an element that the filter kept out, and for a group without such elements; nothing
  // is deleted then.
  QTreeWidgetItem* row = findItemForElement(element);
  while (row) // and the groups that hold nothing else
  {
    // Read before the row is deleted. It is null at the top level, which ends the climb.
    QTreeWidgetItem* const parent = row->parent();
    delete row;
    row = parent && parent->childCount() == 0 ? parent : nullptr;
  }
}

// Rows

QTreeWidgetItem* ElementTreeWidget::findItemForElement(const ConstElementPtr& element) const
{
  for (QTreeWidgetItemIterator row(const_cast<ElementTreeWidget*>(this)); *row; ++row)
    if (static_cast<const Row*>(*row)->element.lock() == element)
      return *row;
  return nullptr;
}

ElementPtr ElementTreeWidget::getElementOf(const QTreeWidgetItem* item) const
{
  const ElementPtr element = static_cast<const Row*>(item)->element.lock();
  // An element may still exist after it has left the architecture, so being alive is not enough.
  return element && mGroup->contains(element) ? element : nullptr;
}

std::string ElementTreeWidget::getPathFromItem(const QTreeWidgetItem* item) const
{
  const ElementPtr element = getElementOf(item);
  return element ? mGroup->findPath(element) : "";
}

// Names

void ElementTreeWidget::showNames()
{
  for (QTreeWidgetItemIterator row(this); *row; ++row)
    if (const ElementPtr element = getElementOf(*row))
      (*row)->setText(mNameColumn, QString::fromStdString(element->getName()));
}

bool ElementTreeWidget::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
  // Other columns never open an editor, even in rows whose flags allow editing.
  return index.column() == mNameColumn && QTreeWidget::edit(index, trigger, event);
}

/// What a number in a row leaves over, such as the Return behind it, would activate the row.
void ElementTreeWidget::keyPressEvent(QKeyEvent* event)
{
  // An editor or control inside a row passes on keys it has no use for. The tree has no focus
  // itself then and hands them further to its parent.
  if (hasFocus())
    QTreeWidget::keyPressEvent(event);
  else
    event->ignore();
}

void ElementTreeWidget::renameElement(QTreeWidgetItem* item, int column)
{
  const ElementPtr element = getElementOf(item);
  const std::string name = item->text(mNameColumn).toStdString();
  if (column != mNameColumn || !element || element->getName() == name)
    return;
  try
  {
    undoRedo::commands::changeValue<std::string, lirka::aux::ParameterTemplate<std::string>>(
      *element->getParameterAs<lirka::aux::StringParameter>("name"), element->getName(), name, this);
    Q_EMIT elementNameChanged(item);
  }
  catch (const lirka::aux::ValidationFailedException& error)
  {
    // Puts the former name back into the row before the message opens. The change this causes ends
    // at the comparison above, as the names are equal again.
    showNames();
    QMessageBox::critical(this, "Renaming failed",
                          QString::fromStdString("Could not rename element. " + error.getMessage()));
  }
}
}

#include "processing/gui/moc_ElementTreeWidget.cpp"
