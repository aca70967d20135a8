/*
 * Runs the group's consistency check and shows each issue as a table row, whose double-click
 * centers the view on the element concerned. The issue list and the table are refilled together in
 * recheck, so a row number is also an index into the list. Showing the widget and setting a group
 * both recheck, and since recheck goes through the group, setGroup has to come before the first
 * show.
 */
#include "processing/gui/ArchitectureConsistencyCheck.h"

#include "processing/ConsistencyIssue.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"

#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
namespace
{
/// Null for an issue that concerns no single element.
ElementPtr elementOf(const ConsistencyIssue& issue)
{
  // The two issue classes are probed one after the other; an issue of another class ends as null,
  // and its row then leads nowhere.
  if (const auto* const notConnected = dynamic_cast<const LoopedElementNotConnected*>(&issue))
    return notConnected->getUnconnectedElement();
  const auto* const inNonLooped = dynamic_cast<const LoopedElementInNonLoopedGroup*>(&issue);
  return inNonLooped ? inNonLooped->getUnconnectedElement() : nullptr;
}
}

ArchitectureConsistencyCheck::ArchitectureConsistencyCheck(View* view)
  : mView(view),
    mpIssueTable(new QTableWidget(0, 2))
{
  setWindowTitle("Architecture Consistency Check");
  mpIssueTable->setHorizontalHeaderLabels({"#", "Issue"});
  mpIssueTable->horizontalHeader()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
  mpIssueTable->horizontalHeader()->setStretchLastSection(true);
  mpIssueTable->verticalHeader()->hide();
  mpIssueTable->setEditTriggers(QAbstractItemView::NoEditTriggers);
  mpIssueTable->setAlternatingRowColors(true);
  mpIssueTable->setSelectionMode(QAbstractItemView::SingleSelection);
  mpIssueTable->setSelectionBehavior(QAbstractItemView::SelectRows);
  auto* const recheckButton = new QPushButton("recheck");
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(2, 2, 2, 2);
  layout->addWidget(new QLabel("Double-Click on an item to jump to the location in the scene."));
  layout->addWidget(mpIssueTable);
  layout->addWidget(recheckButton, 0, Qt::AlignHCenter);
  connect(recheckButton, &QPushButton::clicked, this, &ArchitectureConsistencyCheck::recheck);
  connect(mpIssueTable, &QTableWidget::cellDoubleClicked, this, &ArchitectureConsistencyCheck::itemAction);
}

void ArchitectureConsistencyCheck::setGroup(const boost::shared_ptr<Group>& group)
{
  mGroup = group;
  recheck();
}

void ArchitectureConsistencyCheck::recheck()
{
  mIssues = mGroup->getGroup()->checkConsistency();
  // Dropping all rows first makes numbering restart at 0, in step with the new issues.
  mpIssueTable->setRowCount(0);
  for (size_t i = 0; i < mIssues.size(); ++i)
    addRow(QString::number(i), QString::fromStdString(mIssues[i]->getDescription()));
  // This row stands for no issue, so itemAction has to test for an empty list before it uses the
  // row as an index.
  if (mIssues.empty())
    addRow("", "No issues found");
}

void ArchitectureConsistencyCheck::addRow(const QString& number, const QString& text)
{
  const int row = mpIssueTable->rowCount();
  mpIssueTable->insertRow(row);
  mpIssueTable->setItem(row, 0, new QTableWidgetItem(number));
  mpIssueTable->setItem(row, 1, new QTableWidgetItem(text));
}

void ArchitectureConsistencyCheck::itemAction(int row)
{
  // With no issues, row 0 is the "No issues found" line, and at(0) on the empty list would throw.
  const ElementPtr element = mIssues.empty() ? nullptr : elementOf(*mIssues.at(static_cast<size_t>(row)));
  // The item is null when the issue names no element or the scene has no item for it; the view
  // then stays where it is.
  if (Element* const item = element ? mView->getScene()->getGraphicsItemFor(element) : nullptr)
    mView->centerOn(item->findVisible());
}
}
