/*
 * Lists the buffer and output slots of an element, each with a check box and an interval, and
 * passes what users change there straight to the recorder. The page is built anew from the
 * recorder when another element is set, or when slots of the present one come, go or change names.
 * For undo, each handler reads the former state from the recorder, makes the change, and lets
 * keepForUndo() read the new state back. exchange() brings the recorder to such a state and
 * selects the element again.
 */
#include "processing/gui/RecorderWidget.h"

#include "auxiliaries/Recorder.h"
#include "auxiliaries/gui/NumberBox.h"
#include "processing/Connectable.h"
#include "processing/DataPath.h"
#include "processing/DataSlot.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/expectSlot.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Scene.h"
#include "processing/gui/headline.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>
#include <QTimer>
#include <optional>

namespace lirka::proc::gui
{
namespace
{
constexpr int STANDARD_INTERVAL = 200;

boost::shared_ptr<lirka::aux::Recorder> recorder()
{
  return lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
}

// 200 ms become a time of value 0.2; makeIntervalBox() converts back.
unit::Time toTime(int milliseconds) { return unit::Time::from_value(milliseconds * 0.001); }

struct Recording
{
  // Two states without an interval are equal if their paths are, so exchange() can also tell that
  // nothing is left to end.
  bool operator==(const Recording& other) const { return path == other.path && interval == other.interval; }

  std::string path;                   // of the data
  std::optional<unit::Time> interval; // none when it is not recorded
};

Recording presentOf(const std::string& path)
{
  return {path, recorder()->isRegistered(path) ? std::optional(recorder()->getRecordIntervalTime(path)) : std::nullopt};
}

// The state to be replaced is not used, since the recorder itself is asked for what it holds.
// Without the element in the scene nothing happens.
void exchange(Scene& scene, const Recording&, const Recording& present)
{
  const DataPath path(present.path);
  auto* const item = dynamic_cast<Connectable*>(scene.getElementByFullPath(path.getPathToElement().toString()));
  if (!item)
    return;
  const ConnectablePtr connectable = item->getConnectable();
  if (!present.interval) // Users may have chosen another component of the robot since.
    forgetFormerRecording(connectable, path.getDataName());
  // This must follow the step above, which would otherwise be skipped whenever the path is already
  // unregistered.
  if (presentOf(present.path) == present)
    return;
  // This also happens when only the interval differs; the slot's present data is then registered
  // afresh.
  recorder()->endRecording(present.path, nullptr);
  if (present.interval && !keepForLater(connectable, path.getDataRole(), path.getDataName(), *present.interval)
      && connectable->hasSlot(path.getDataRole(), path.getDataName()))
    recorder()->registerData(connectable->getData(path.getDataRole(), path.getDataName()), *present.interval,
                             present.path);
  // Selecting an item that is already selected would change nothing, so the selection is emptied
  // first.
  scene.selectNone();
  item->setSelected(true); // shows it anew
}

/// What users have just changed
void keepForUndo(const Recording& former, undoRedo::commands::ExchangeState<Recording>::Steps steps)
{
  // The new state is read from the recorder here, so callers take the former one before their
  // change and call this after it.
  undoRedo::commands::changeState(QString::fromStdString("Recording changed: " + former.path), former,
                                  presentOf(former.path), nullptr, steps);
}

QSpinBox* makeIntervalBox(const std::string& path)
{
  auto* const box = new lirka::aux::gui::NumberBox<QSpinBox>;
  lirka::proc::aux::gui::ignoreAccidentalInput(box);
  // The range has to precede the value: a spin box ends at 99 by default and would cut the
  // standard interval of 200 to that.
  box->setRange(0, 100000);
  box->setSuffix(" ms");
  const bool isRecorded = recorder()->isRegistered(path);
  // Rounded, because a product slightly below a whole number would lose a millisecond if it were
  // truncated.
  box->setValue(isRecorded ? qRound(recorder()->getRecordIntervalTime(path).value() * 1000) : STANDARD_INTERVAL);
  box->setEnabled(isRecorded);
  return box;
}
}

RecorderWidget::RecorderWidget(QWidget* parent) : QWidget(parent)
{
  (new QVBoxLayout(this))->setContentsMargins(0, 0, 0, 0); // The page in it has margins of its own.
}

void RecorderWidget::setConnectable(const ConnectablePtr& connectable)
{
  mRelay.dropConnections();
  // This needs both the former and the new element, so it comes before the member is overwritten.
  followName(mConnectable, connectable, this, &RecorderWidget::showData);
  mConnectable = connectable;
  showData();
  if (!connectable)
    return;
  // Such as when users choose another robot, whose recordings come back after its slots
  const auto showSoon = mRelay.latest([this] { QTimer::singleShot(0, this, &RecorderWidget::showData); });
  // The three signals share one callback and its pending flag, so calls that are still queued
  // count as one, whichever signal they come from.
  mRelay.keep(connectable->connectToSlotAddedSignal(showSoon));
  mRelay.keep(connectable->connectToSlotRemovedSignal(showSoon));
  mRelay.keep(connectable->connectToSlotRenamedSignal(showSoon));
}

// The page owns the grid and all controls in it, so deleting it removes them together, and mRows
// is valid only as long as the page is.
void RecorderWidget::showData()
{
  delete mPage;
  mPage = nullptr;
  if (!mConnectable)
    return;
  mPage = new QWidget;
  mRows = new QGridLayout(mPage);
  mRows->setColumnStretch(0, 1);
  mRows->setAlignment(Qt::AlignTop);
  QLabel* const name = makeHeadline();
  name->setText(QString::fromStdString(mConnectable->getName()));
  mRows->addWidget(name, 0, 0, 1, 3);
  mRows->addWidget(new QLabel("Record interval (Real Time)"), 1, 0, 1, 3, Qt::AlignRight);
  addSlots(DataRole::BUFFER);
  addSlots(DataRole::OUTPUT);
  layout()->addWidget(mPage);
}

void RecorderWidget::addSlots(unsigned int role)
{
  if (!mConnectable->hasSlotForRole(role))
    return;
  const auto slots = mConnectable->getOrderedDataSlots(role);
  if (slots.empty())
    return;
  auto* const title = new QLabel("<b>" + QString::fromStdString(DataRole::type().get(role).prettyString()) + "</b>");
  // rowCount() is one past the last row, so each addition goes below the others. The headline and
  // the caption take rows 0 and 1, and the first title gets row 2.
  mRows->addWidget(title, mRows->rowCount(), 0, 1, 3);
  for (const DataSlotPtr& slot : slots)
    addSlot(slot);
}

void RecorderWidget::addSlot(const DataSlotPtr& slot)
{
  const std::string path = slot->getDataPath().toString();
  auto* const check = new QCheckBox;
  QSpinBox* const interval = makeIntervalBox(path);
  // Set before the handlers are connected, so that showing the state does not register anything.
  check->setChecked(recorder()->isRegistered(path));
  // Kept in a variable, since the count grows as soon as the label is added.
  const int row = mRows->rowCount();
  mRows->addWidget(new QLabel(QString::fromStdString(slot->getName())), row, 0);
  mRows->addWidget(check, row, 1);
  mRows->addWidget(interval, row, 2);
  using Edit = undoRedo::commands::ExchangeState<Recording>;
  // The handlers hold the slot and ask for its path each time, because a slot may be renamed while
  // its row is shown.
  connect(check, &QCheckBox::toggled, this, [=](bool isRecorded) {
    const Recording former = presentOf(slot->getDataPath().toString());
    registerRecordData(slot, isRecorded, interval->value());
    keepForUndo(former, Edit::SINGLE);
    interval->setEnabled(isRecorded);
    Q_EMIT stepRegisteredinRecorder();
    Q_EMIT settingsChanged();
  });
  // The box is enabled only while the data is recorded, so users change intervals of registered
  // paths only.
  connect(interval, QOverload<int>::of(&QSpinBox::valueChanged), this, [=](int milliseconds) {
    const Recording former = presentOf(slot->getDataPath().toString());
    recorder()->setRecordIntervalTime(former.path, toTime(milliseconds));
    keepForUndo(former, Edit::JOINED);
    Q_EMIT settingsChanged();
  });
}

// Throws before it touches the recorder if that is already in the wanted state. The interval
// matters only when recording starts.
void RecorderWidget::registerRecordData(const DataSlotPtr& slot, bool isRecorded, int milliseconds)
{
  const std::string path = slot->getDataPath().toString();
  if (isRecorded && recorder()->isRegistered(path))
    LIRKA_THROW(lirka::aux::DuplicateNameException, "Tried to add data \"" + path + "\", which is already registered.");
  if (!isRecorded && !recorder()->isRegistered(path))
    LIRKA_THROW(lirka::aux::NotFoundException, "Tried to remove data \"" + path + "\", which is not registered.");
  if (isRecorded)
    recorder()->registerData(slot->getData(), toTime(milliseconds), path);
  else
    recorder()->unregisterData(path);
}
}

#include "processing/gui/moc_RecorderWidget.cpp"
