/*
 * Lists the boosts of a group in a tree with editors in the rows, and centres the view on a boost
 * when its first column is activated. The filter and the handler for new entries are set up in the
 * constructor, before setGroup() gives the tree its elements, so that these get their editors.
 */
#include "processing/gui/BoostControl.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/gui/ElementTreeWidget.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"
#include "processing/sources/Boost.h"

#include <QHeaderView>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
BoostControl::BoostControl(View* view) : mView(view), mpBoostTree(new ElementTreeWidget)
{
  setWindowTitle("Boost Control");
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(2, 2, 2, 2);
  layout->addWidget(mpBoostTree);
  mpBoostTree->setHeaderLabels({"Boost", "Active", "Strength"});
  mpBoostTree->header()->setSectionResizeMode(0, QHeaderView::Stretch);
  mpBoostTree->setFilter(
    [](const ConstElementPtr& element) { return dynamic_cast<const sources::Boost*>(element.get()) != nullptr; });
  mpBoostTree->connectToElementAddedSignal(
    [this](QTreeWidgetItem* item, const ElementPtr& element) { boostAdded(item, element); });
  connect(mpBoostTree, &QTreeWidget::itemActivated, this, &BoostControl::itemActivated);
}

void BoostControl::setGroup(const boost::shared_ptr<Group>& group) { mpBoostTree->setGroup(group->getGroup()); }

void BoostControl::boostAdded(QTreeWidgetItem* item, const ElementPtr& element)
{
  item->setToolTip(0, "Double-click to show the boost in the architecture.");
  // Column 0 holds the boost itself. The names must keep the order of the header labels: "active"
  // goes to column 1, "strength" to column 2.
  int column = 1;
  for (const char* name : {"active", "strength"})
    mpBoostTree->setItemWidget(item, column++,
                               lirka::proc::aux::gui::makeEditorFor(element->getParameter(name), false, mpBoostTree));
}

void BoostControl::itemActivated(const QTreeWidgetItem* item, int column)
{
  const auto boost = boost::dynamic_pointer_cast<sources::Boost>(mpBoostTree->getElementOf(item));
  // Null for entries that are not boosts, for the columns with editors and for boosts without an
  // item in the scene. The view then stays where it is.
  Element* const graphics = boost && column == 0 ? mView->getScene()->getGraphicsItemFor(boost) : nullptr;
  if (graphics)
    mView->centerOn(graphics->findVisible());
}
}
