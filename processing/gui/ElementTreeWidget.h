#pragma once

#include "auxiliaries/LazySignal.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QTreeWidget>
#include <map>

namespace lirka::proc::gui
{
/// Shows elements of an architecture by name, each below the groups that hold it, and follows what happens to them.
/// Whoever has more columns fills these when an element joins.
class ElementTreeWidget : public QTreeWidget
{
  Q_OBJECT

public:
  using Filter = std::function<bool(const ConstElementPtr&)>;

  explicit ElementTreeWidget(QWidget* parent = nullptr);

  void setGroup(const GroupPtr& group);
  // These count for elements that join afterwards.
  /// Groups have rows where one of the chosen elements lies inside.
  void setFilter(const Filter& filter) { mFilter = filter; }
  void setNameColumn(int column);
  void setNameEditingEnabled(bool isEnabled) { mIsNameEditingEnabled = isEnabled; }

  int getNameColumn() const { return mNameColumn; }
  lirka::aux::Connection
  connectToElementAddedSignal(const lirka::aux::Callback<QTreeWidgetItem*, ElementPtr>& slot) const
  {
    return mElementAddedSignal.connect(slot);
  }
  /// Null when there is none.
  QTreeWidgetItem* findItemForElement(const ConstElementPtr& element) const;
  /// Null for an element that is no longer in the architecture.
  ElementPtr getElementOf(const QTreeWidgetItem* item) const;
  /// From below the shown group on.
  std::string getPathFromItem(const QTreeWidgetItem* item) const;

Q_SIGNALS:
  /// A user has renamed the element here.
  void elementNameChanged(QTreeWidgetItem* item);

protected:
  bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

private:
  void follow(const GroupPtr& group);
  void unfollow(const ConstElementPtr& element);
  void addElement(const ElementPtr& element);
  void removeElement(const ConstElementPtr& element);
  QTreeWidgetItem* addRow(const ElementPtr& element);
  void showNames();
  void renameElement(QTreeWidgetItem* item, int column);

  GroupPtr mGroup;
  Filter mFilter;
  int mNameColumn = 0;
  bool mIsNameEditingEnabled = false;
  mutable lirka::aux::LazySignal<void(QTreeWidgetItem*, ElementPtr)> mElementAddedSignal;
  std::map<const proc::Group*, Relay> mFollowed;
};
}
