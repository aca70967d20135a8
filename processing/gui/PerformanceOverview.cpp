/*
 * Lists the steps of the whole group tree in a table with their average times. A timer or the
 * button calls refresh(), which gathers the steps by recursion and lets showStep() fill one row
 * for each. Nothing is kept between refreshes but the table itself, whose items are replaced each
 * time. Sorting has to be off while rows are filled.
 */
#include "processing/gui/PerformanceOverview.h"

#include "processing/Group.h"
#include "processing/Step.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"
#include "processing/gui/milliseconds.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QPushButton>
#include <QTabWidget>
#include <QTableWidget>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
namespace
{
/// Cells without a current measurement are grey, and sort before the others.
class TimeCellItem : public QTableWidgetItem
{
public:
  // The rank compares the flag first, then the value. A stopped step with a time of 3 sorts before
  // a running one with 1, and "n/a" with its -1 before both.
  TimeCellItem(const std::optional<unit::Time>& time, bool isStarted)
    : mRank(time && isStarted, time ? time->value() : -1)
  {
    setText(time ? milliseconds(*time) : "n/a");
    setTextAlignment(Qt::AlignVCenter | (time ? Qt::AlignRight : Qt::AlignLeft));
    if (!mRank.first)
      setBackground(Qt::lightGray);
  }
  bool operator<(const QTableWidgetItem& other) const override
  {
    // The cast relies on columns 2 to 4 holding no other kind of item; the table compares items
    // within one column.
    return mRank < static_cast<const TimeCellItem&>(other).mRank;
  }

private:
  const std::pair<bool, double> mRank;
};

// Descends into inner groups, so steps at any depth end up in one flat list. The sources and sinks
// of groups are left out, as they only connect.
void collectSteps(const proc::Group& group, std::vector<ConstStepPtr>& steps)
{
  for (const auto& [name, element] : group.getElements())
  {
    if (const auto* const inner = dynamic_cast<const proc::Group*>(element.get()))
      collectSteps(*inner, steps);
    const auto step = boost::dynamic_pointer_cast<const Step>(element);
    const bool isConnector = boost::dynamic_pointer_cast<const sources::GroupSource>(element)
                             || boost::dynamic_pointer_cast<const sinks::GroupSink>(element);
    if (step && !isConnector)
      steps.push_back(step);
  }
}

/// For the arrow as well that shows by which column the table is sorted
void makeRoomForTitles(QHeaderView& header)
{
  // The arrow must be shown before the loop, since size hints count its room only then. Column 0
  // is skipped because it stretches.
  header.setSortIndicatorShown(true);
  for (int column = 1; column < header.count(); ++column)
    header.resizeSection(column, std::max(header.sectionSize(column), header.sectionSizeHint(column)));
}
}

PerformanceOverview::PerformanceOverview(QWidget* parent, const View* view)
  : QDialog(parent),
    mView(view),
    mpStepTimeOverview(new QTableWidget(0, 5)),
    mpAutoRefresh(new QCheckBox("auto refresh"))
{
  setWindowTitle("Performance Overview");
  resize(QSize(52, 36) * fontInfo().pixelSize()); // Large fonts need more room, or the names would be cut off.
  mpStepTimeOverview->setHorizontalHeaderLabels({"Step", "steps missed", "compute call", "round time", "locking"});
  mpStepTimeOverview->setEditTriggers(QAbstractItemView::NoEditTriggers);
  mpStepTimeOverview->verticalHeader()->hide();
  mpStepTimeOverview->setWordWrap(false);
  mpStepTimeOverview->setTextElideMode(Qt::ElideLeft); // Paths end with the name of the step.
  mpStepTimeOverview->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
  makeRoomForTitles(*mpStepTimeOverview->horizontalHeader());
  // This is only the first order. Users may click another column, and refresh() keeps their
  // choice.
  mpStepTimeOverview->sortByColumn(1, Qt::DescendingOrder);
  mpAutoRefresh->setChecked(true);
  mpAutoRefresh->setToolTip("Automatically refreshes the overview.");
  auto* const refreshButton = new QPushButton("refresh");
  connect(refreshButton, &QPushButton::clicked, this, &PerformanceOverview::refresh);
  auto* const layout = new QVBoxLayout(this);
  auto* const tabs = new QTabWidget;
  tabs->addTab(mpStepTimeOverview, "Average Times");
  layout->addWidget(tabs);
  auto* const controls = new QHBoxLayout;
  controls->addStretch();
  controls->addWidget(mpAutoRefresh);
  controls->addWidget(refreshButton);
  layout->addLayout(controls);
  startTimer(500);
}

void PerformanceOverview::timerEvent(QTimerEvent*)
{
  // A hidden window costs no collecting of steps. The button works regardless of the check box.
  if (isVisible() && mpAutoRefresh->isChecked())
    refresh();
}

/// Rows are filled anew but stay, so that the table does not jump to its top.
void PerformanceOverview::refresh()
{
  const GroupPtr root = mView->getScene()->getRootGroup()->getGroup();
  std::vector<ConstStepPtr> steps;
  collectSteps(*root, steps);
  // With sorting on, a row would move as soon as its cell in the sorted column is set, and its
  // remaining cells would land in another row. Turning it on again sorts by the column and
  // direction chosen last.
  mpStepTimeOverview->setSortingEnabled(false);
  mpStepTimeOverview->setRowCount(static_cast<int>(steps.size()));
  for (size_t row = 0; row < steps.size(); ++row)
    showStep(static_cast<int>(row), *root, steps[row]);
  mpStepTimeOverview->setSortingEnabled(true);
}

void PerformanceOverview::showStep(int row, const proc::Group& root, const ConstStepPtr& step)
{
  const bool isStarted = step->isStarted();
  auto* const name = new QTableWidgetItem(QString::fromStdString(root.findPath(step)));
  auto* const missed = new QTableWidgetItem;
  const double number = std::max(0., step->getNumberOfStepsMissed()); // Threads that never ran by themselves tell -2.
  missed->setData(Qt::DisplayRole, static_cast<qlonglong>(number));   // sorts as a number
  if (!isStarted)
    for (QTableWidgetItem* cell : {name, missed})
      cell->setBackground(Qt::lightGray);
  // Takes the average as a member function, so that it is only asked for once a measurement
  // exists.
  const auto time = [&](bool isMeasured, unit::Time (Step::*average)() const) {
    return new TimeCellItem(isMeasured ? std::optional((step.get()->*average)()) : std::nullopt, isStarted);
  };
  mpStepTimeOverview->setItem(row, 0, name);
  mpStepTimeOverview->setItem(row, 1, missed);
  mpStepTimeOverview->setItem(row, 2, time(step->hasRunTimeMeasurement(), &Step::getRunTimeAverage));
  // A stopped step has no current rounds, so this shows "n/a", while the two other times keep
  // their last average on grey.
  mpStepTimeOverview->setItem(row, 3, time(isStarted && step->hasRoundTimeMeasurement(), &Step::getRoundTimeAverage));
  mpStepTimeOverview->setItem(row, 4, time(step->hasLockTimeMeasurement(), &Step::getLockTimeAverage));
}
}
