/*
 * A panel that lists the looped triggers of an architecture, one per row, and starts, pauses,
 * creates and deletes them. The constructor builds the controls and an empty tree, and setGroup()
 * then attaches an architecture and can later replace it. State flows back through signals: those
 * of the group and the clock end in setRunning() and updateControls(), while a timer refreshes the
 * quality column. Input in the time boxes is written to the group, and the scene is told of the
 * change. Until setGroup() has been called there is no group to act on.
 */
#include "processing/gui/SimulationControl.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/gui/DecimalSpinBox.h"
#include "processing/LoopedTrigger.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/elementNames.h"
#include "processing/gui/ElementTreeWidget.h"
#include "processing/gui/Group.h"
#include "processing/gui/TriggerControlWidget.h"
#include "processing/gui/sharedIcon.h"
#include "processing/gui/toggleSimulation.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/AddElement.h"

#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
using lirka::aux::globalClock;

namespace
{
// The order must match the header labels in buildTree(). From PARAMETERS_START on, there is one
// column for each entry of PARAMETERS: 5 for "start with all", 6 for "step size" and 7 for "use
// default CPU step".
enum Column
{
  COLOR,
  NAME,
  CONTROL,
  CONNECTION_COUNT,
  QUALITY,
  PARAMETERS_START
};
constexpr const char* PARAMETERS[] = {"start with all", "step size", "use default CPU step"};

// Four decimals allow values down to 0.1 ms, while the arrows move by 10 ms.
QDoubleSpinBox* makeTimeBox(double minimum, double maximum, const QString& toolTip)
{
  auto* const box = new lirka::aux::gui::DecimalSpinBox;
  box->setSuffix(" s");
  box->setDecimals(4);
  box->setRange(minimum, maximum);
  box->setSingleStep(0.01);
  lirka::proc::aux::gui::ignoreAccidentalInput(box);
  box->setToolTip(toolTip);
  return box;
}

/// Puts a small label into the middle of a cell.
QWidget* centered(QLabel* label)
{
  // A widget set directly into a cell would be stretched to its size. forEachTrigger() finds the
  // label again as a child of this wrapper, so the wrapper should hold no other label.
  auto* const cell = new QWidget;
  auto* const layout = new QVBoxLayout(cell);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(label, 0, Qt::AlignCenter);
  return cell;
}

/// How many elements a trigger drives.
class CountLabel : public QLabel
{
public:
  // Shows the present count first and then follows the signal, so this column needs no timer.
  explicit CountLabel(const LoopedTriggerPtr& trigger) : QLabel(QString::number(trigger->getTriggerCount()))
  {
    mRelay.keep(trigger->connectToTriggerCountChangedSignal(
      mRelay.each([this](size_t count) { setText(QString::number(count)); })));
  }

private:
  Relay mRelay;
};

/// Green for a trigger that takes all its steps, yellow when it skips five each time, red from ten on.
void showQuality(QLabel& label, const LoopedTriggerPtr& trigger)
{
  const double steps = trigger->getAverageStepsTaken();
  QColor color = Qt::gray;
  QString text, toolTip;
  // An average that is not a number must not reach the arithmetic below. Such a trigger, or one at
  // rest, gets a grey field without text or tool tip, which also clears what was shown while it
  // ran.
  if (!std::isnan(steps) && trigger->isRunning())
  {
    // An average of 1 means that nothing is skipped. Red rises over the first half of the scale
    // and green falls over the second: 1 gives loss 0 and green, 6 gives 0.5 and yellow, 11 gives
    // 1 and red. At 3.5 the loss is 0.25, so red is 0.5 and green 1. The text then reads "4x" and
    // the tool tip says 2.5.
    const double loss = std::clamp((steps - 1) / 10, 0., 1.);
    color = QColor::fromRgbF(2 * std::min(loss, 0.5), 1 - 2 * std::max(loss - 0.5, 0.), 0);
    text = QString("%1x").arg(std::lround(steps));
    toolTip = QString("This trigger skips, on average, %1 of its computation steps.").arg(steps - 1);
  }
  label.setText(text);
  label.setToolTip(toolTip);
  label.setStyleSheet("QLabel { color: black; background-color: " + color.name() + "; }");
}
}

SimulationControl::SimulationControl() : mpTree(new ElementTreeWidget)
{
  setWindowTitle("Thread Control");
  // buildControls() adds its row to this layout, so the layout must exist before the call. The
  // tree is added afterwards and thus lies below the buttons.
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  buildControls();
  buildTree();
  layout->addWidget(mpTree);
  const auto clock = globalClock();
  // The same update serves all three signals of the clock, as it reads every displayed value
  // afresh.
  const auto update = mRelay.latest([this] { updateControls(); });
  mRelay.keep(clock->connectToLoopModeChangedSignal(update));
  mRelay.keep(clock->connectToDefaultCPUStepSizeChangedSignal(update));
  mRelay.keep(clock->connectToMinimumComputationTimeChangedSignal(update));
  // Once a second, for timerEvent().
  startTimer(1000);
}

SimulationControl::~SimulationControl() = default;

void SimulationControl::buildControls()
{
  auto* const row = new QHBoxLayout;
  // The cast relies on the constructor having set a QVBoxLayout.
  static_cast<QVBoxLayout*>(layout())->addLayout(row);
  const auto addButton = [&](const char* name, const QString& toolTip, void (SimulationControl::*slot)()) {
    auto* const button = new QPushButton(sharedIcon(name), "");
    button->setToolTip(toolTip);
    connect(button, &QPushButton::clicked, this, slot);
    return button;
  };
  mpPlayPauseButton = addButton("start", "Start or pause all threads", &SimulationControl::startPauseSimulationClicked);
  mpAddButton = addButton("create", "Create a thread", &SimulationControl::createClicked);
  mpDeleteButton =
    addButton("trashcan", "Deletes a selected thread. Note that the default thread can never be deleted.",
              &SimulationControl::removeClicked);
  const QString sleepToolTip =
    "Enforces the simulation to take at least this time for one euler step. Increase this value, if your simulation "
    "runs too fast to be properly observed. Reduce it to zero to simulate as fast as possible.";
  mpCPUStepSpinBox = makeTimeBox(0.001, 10, "The default CPU step size used for all threads in real time simulation");
  mpMinimumSleepSpinBox = makeTimeBox(0, 5, sleepToolTip);
  row->addWidget(mpPlayPauseButton);
  row->addWidget(mpAddButton);
  row->addSpacing(5);
  row->addWidget(new QLabel("Default CPU Step Size: "));
  row->addWidget(mpCPUStepSpinBox);
  auto* const sleepLabel = new QLabel("Minimum CPU Sleep Time: ");
  sleepLabel->setToolTip(sleepToolTip);
  row->addWidget(sleepLabel);
  row->addWidget(mpMinimumSleepSpinBox);
  row->addStretch();
  row->addWidget(mpDeleteButton);
  // The group is looked up when the value changes and not when the box is connected, so the boxes
  // follow setGroup() without being connected again. Only user input arrives here, because
  // updateControls() blocks the boxes' signals.
  const auto onChange = [this](QDoubleSpinBox* box, void (proc::Group::*change)(unit::Time)) {
    connect(box, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, [this, change](double seconds) {
      (mGroup->getGroup().get()->*change)(unit::Time::from_value(seconds));
      mGroup->getScene()->emitSceneChanged();
    });
  };
  onChange(mpCPUStepSpinBox, &proc::Group::setDefaultCPUStep);
  onChange(mpMinimumSleepSpinBox, &proc::Group::setMinimumComputationTime);
}

void SimulationControl::buildTree()
{
  mpTree->setHeaderLabels(
    {"Color", "Name", "Control", "#", "Quality", "Start with All", "CPU Step Size", "Use Default CPU Step"});
  mpTree->headerItem()->setToolTip(CONNECTION_COUNT, "The number of elements connected to this thread.");
  mpTree->headerItem()->setToolTip(
    PARAMETERS_START, "In simulated time, all threads start together, except those in groups, which rest.");
  mpTree->setAlternatingRowColors(true);
  mpTree->setSelectionMode(QAbstractItemView::ExtendedSelection);
  mpTree->header()->setSectionResizeMode(NAME, QHeaderView::Stretch);
  mpTree->setNameColumn(NAME);
  mpTree->setNameEditingEnabled(true);
  // elementAdded() relies on this filter: it casts to LoopedTrigger and uses the result without a
  // check.
  mpTree->setFilter(
    [](const ConstElementPtr& element) { return dynamic_cast<const LoopedTrigger*>(element.get()) != nullptr; });
  connect(mpTree, &ElementTreeWidget::elementNameChanged, this, [this] { mGroup->getScene()->emitSceneChanged(); });
  // Connected here so that the handler is in place before setGroup() gives the tree its elements.
  mpTree->connectToElementAddedSignal(
    [this](QTreeWidgetItem* item, const ElementPtr& element) { elementAdded(item, element); });
}

// Attaches the panel to an architecture, releasing the former one first. Without the
// disconnecting, triggers of the old architecture would still switch the button and recolour the
// rows.
void SimulationControl::setGroup(const boost::shared_ptr<Group>& group)
{
  if (mGroup)
  {
    disconnect(mGroup.get(), nullptr, this, nullptr);
    disconnect(mGroup->getGroup().get(), nullptr, this, nullptr);
    mCaller.reset(); // It keeps the former architecture, and with it the cameras and ports that this one may need.
  }
  // Has to be set before the tree gets its group, because elementAdded() updates the colours and
  // asks mGroup for them.
  mGroup = group;
  const GroupPtr root = group->getGroup();
  mpTree->setGroup(root);
  // One started trigger is enough to show the simulation as running, but only when all have
  // stopped does it count as paused.
  connect(root.get(), &proc::Group::triggerStarted, this, [this] { setRunning(true); });
  connect(root.get(), &proc::Group::allTriggersStopped, this, [this] { setRunning(false); });
  connect(group.get(), &Group::triggerColorsChanged, this, &SimulationControl::updateAllTriggerColors);
  updateAllTriggerColors();
  // The signals report later changes only, so the present state has to be asked for.
  setRunning(root->isAnyTriggerRunning());
}

// Rows

void SimulationControl::elementAdded(QTreeWidgetItem* item, const ElementPtr& element)
{
  const auto trigger = boost::dynamic_pointer_cast<LoopedTrigger>(element);
  auto* const color = new QLabel;
  color->setFixedSize(16, 16);
  auto* const quality = new QLabel;
  quality->setMinimumSize(28, 18);
  quality->setFrameStyle(QFrame::Box | QFrame::Plain);
  quality->setAlignment(Qt::AlignCenter);
  // Fills the field at once instead of leaving it blank until the next tick of the timer.
  showQuality(*quality, trigger);
  mpTree->setItemWidget(item, COLOR, centered(color));
  mpTree->setItemWidget(item, CONTROL, new TriggerControlWidget(trigger));
  mpTree->setItemWidget(item, CONNECTION_COUNT, centered(new CountLabel(trigger)));
  mpTree->setItemWidget(item, QUALITY, centered(quality));
  // Editors go into consecutive columns, in the order of PARAMETERS. The qualified call picks the
  // lookup that LoopedThread provides.
  int column = PARAMETERS_START;
  for (const char* name : PARAMETERS)
    mpTree->setItemWidget(
      item, column++, lirka::proc::aux::gui::makeEditorFor(trigger->LoopedThread::getParameter(name), false, mpTree));
  // The new label has no colour yet. This repaints all rows, not just the new one.
  updateAllTriggerColors();
}

// Calls the function with the label and the trigger of each row that has both a widget in the
// column and a looped trigger. The column must be one filled through centered(), since the label
// found in the cell is used without a check.
void SimulationControl::forEachTrigger(int column,
                                       const std::function<void(QLabel&, const LoopedTriggerPtr&)>& update) const
{
  for (QTreeWidgetItemIterator row(mpTree); *row; ++row)
  {
    const QWidget* const cell = mpTree->itemWidget(*row, column);
    if (const auto trigger = boost::dynamic_pointer_cast<LoopedTrigger>(mpTree->getElementOf(*row)); cell && trigger)
      update(*cell->findChild<QLabel*>(), trigger);
  }
}

void SimulationControl::updateAllTriggerColors()
{
  forEachTrigger(COLOR, [this](QLabel& label, const LoopedTriggerPtr& trigger) {
    // The label's fixed size of 16 by 16 makes size() valid even before the row has been laid out.
    QPixmap sample(label.size());
    GraphicsBase::paintBackgroundColor(sample, mGroup->getColorFor(trigger));
    label.setPixmap(sample);
  });
}

void SimulationControl::timerEvent(QTimerEvent*)
{
  // A hidden panel skips the work. After it is shown, the next tick brings the column up to date.
  if (isVisible())
    forEachTrigger(QUALITY, &showQuality);
}

// Adding and deleting

namespace
{
/// Above whatever lies in the middle, which would hide it
QPointF findPlaceForThread(const Group& root)
{
  // Tries a square of 30 by 30 at the origin and moves it up by 40 while it touches the border of
  // an item, up being negative in a scene. If an item covers y from 0 to 50 at the origin, the
  // square at -40 ends at -10 and is free, so the result is (0, -40). Elements without a graphics
  // item do not count.
  constexpr double SIZE = 30, DISTANCE = 40;
  QRectF place(0, 0, SIZE, SIZE);
  const auto isTaken = [&](const auto& entry) {
    const Element* const item = root.getScene()->getGraphicsItemFor(entry.second);
    return item && item->getBorder().intersects(place);
  };
  const proc::Group::ElementMap& elements = root.getGroup()->getElements();
  while (std::any_of(elements.begin(), elements.end(), isTaken))
    place.translate(0, -DISTANCE);
  return place.topLeft();
}
}

// The new thread comes from a function handed to an undo command, not from a direct change of the
// group. The identifier is made unique, so several threads can be created without renaming the
// earlier ones.
void SimulationControl::createClicked()
{
  const auto add = [](const GroupPtr& root) {
    const auto thread = boost::make_shared<LoopedTrigger>();
    root->add(thread, root->getUniqueIdentifier("new thread"));
    return thread;
  };
  undoRedo::push(std::make_unique<undoRedo::commands::AddElement>("Created thread", add, mGroup->getGroup(),
                                                                  mGroup->getScene(), findPlaceForThread(*mGroup)));
  mGroup->getScene()->emitSceneChanged();
}

void SimulationControl::removeClicked()
{
  Scene* const scene = mGroup->getScene();
  // The items are collected first and deleted in one call, so that the selection is not walked
  // while rows disappear. Default threads, under either name, are left out, and a selection of
  // nothing else has no effect.
  QList<QGraphicsItem*> items;
  for (const QTreeWidgetItem* row : mpTree->selectedItems())
  {
    const auto trigger = boost::dynamic_pointer_cast<LoopedTrigger>(mpTree->getElementOf(row));
    if (trigger && trigger->getName() != DEFAULT_THREAD && trigger->getName() != FORMER_DEFAULT_THREAD)
      items.push_back(scene->getGraphicsItemFor(trigger));
  }
  if (!items.isEmpty())
    scene->deleteElements(items, true);
}

// Running

void SimulationControl::startPauseSimulationClicked()
{
  // A click is ignored while the previous toggle is still at work. The state is not changed here:
  // the icon switches when the group's signals report that triggers have started or stopped.
  if (!mCaller || !mCaller->isRunning())
    mCaller = toggleSimulation(mGroup->getGroup(), mSimulationRunning);
}

void SimulationControl::setRunning(bool isRunning)
{
  mSimulationRunning = isRunning;
  mpPlayPauseButton->setIcon(sharedIcon(isRunning ? "pause" : "start"));
  updateControls();
}

/// Shows the pace of the architecture, from wherever it has changed. Only what users enter here is written.
void SimulationControl::updateControls()
{
  // The clock's signals are connected in the constructor and may arrive before the first
  // setGroup().
  if (!mGroup)
    return;
  const GroupPtr root = mGroup->getGroup();
  const bool isRealTime = root->getLoopMode() == lirka::aux::LoopMode::RealDT;
  // Without these, setValue() would call the handlers from buildControls(), which would write the
  // value back and report a changed scene. The boxes also round to four decimals, so 0.00016 s
  // would come back as 0.0002 s.
  const QSignalBlocker step(mpCPUStepSpinBox), sleep(mpMinimumSleepSpinBox);
  mpCPUStepSpinBox->setValue(root->getDefaultCPUStep().value());
  mpMinimumSleepSpinBox->setValue(root->getMinimumComputationTime().value());
  // At most one box can be edited: the step size in real time, the minimum time in the other
  // modes, and neither while the simulation runs.
  mpCPUStepSpinBox->setEnabled(!mSimulationRunning && isRealTime);
  mpMinimumSleepSpinBox->setEnabled(!mSimulationRunning && !isRealTime);
}
}
