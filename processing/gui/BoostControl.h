#pragma once

#include "processing/gui/classes.h"

#include <QWidget>

class QTreeWidgetItem;

namespace lirka::proc::gui
{
class ElementTreeWidget;

/// Switches the boosts of the architecture on and off and sets their strengths.
class BoostControl : public QWidget
{
public:
  explicit BoostControl(View* view);
  void setGroup(const boost::shared_ptr<Group>& group);
  QSize sizeHint() const override { return {382, 326}; }

private:
  void boostAdded(QTreeWidgetItem* item, const ElementPtr& element);
  void itemActivated(const QTreeWidgetItem* item, int column);

  View* const mView;
  ElementTreeWidget* const mpBoostTree;
};
}
