/*
 * Two buttons control one looped trigger, and its signals decide what they show. A click on the
 * first disables both, then requests a stop or starts the trigger on another thread; showState()
 * enables them again when the trigger reports that it has started or stopped. Single steps run
 * directly in the calling thread.
 */
#include "processing/gui/TriggerControlWidget.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/gui/sharedIcon.h"

#include <QHBoxLayout>
#include <QPushButton>

namespace lirka::proc::gui
{
// Starting opens what the steps need, such as cameras, and may take a while.
TriggerControlWidget::TriggerControlWidget(const LoopedTriggerPtr& trigger)
  : mTrigger(trigger),
    mStarter(boost::make_shared<lirka::aux::CallFunctionInThread>([trigger] { trigger->start(); })),
    mpStartStopButton(new QPushButton),
    mpSingleStepButton(new QPushButton(sharedIcon("singleStep"), ""))
{
  auto* const layout = new QHBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(3);
  for (QPushButton* const button : {mpStartStopButton, mpSingleStepButton})
  {
    button->setFixedSize(28, 28);
    layout->addWidget(button);
  }
  layout->addStretch();
  mpSingleStepButton->setToolTip("Execute a single step");
  connect(mpStartStopButton, &QPushButton::clicked, this, &TriggerControlWidget::startStopTriggerClicked);
  connect(mpSingleStepButton, &QPushButton::clicked, this, [this] { singleStep(); });
  // Qt queues these calls if the trigger emits from another thread, so the buttons are touched
  // only in their own.
  connect(trigger.get(), &LoopedTrigger::triggerStarting, this, &TriggerControlWidget::triggerChangingState);
  connect(trigger.get(), &LoopedTrigger::triggerStarted, this, &TriggerControlWidget::showState);
  connect(trigger.get(), &LoopedTrigger::triggerStopped, this, &TriggerControlWidget::showState);
  // Signals tell of changes only, so the state at the beginning has to be read.
  showState();
}

void TriggerControlWidget::startStopTriggerClicked()
{
  // Disabled before anything else, so that a second click cannot come in between.
  triggerChangingState();
  if (mTrigger->isActive())
    return mTrigger->requestStop();
  mStarter->wait(); // When the last start has failed, it may still be telling the log.
  mStarter->start();
}

void TriggerControlWidget::singleStep() const
{
  const auto clock = lirka::aux::globalClock();
  const bool isSimulated = clock->getLoopMode() == lirka::aux::LoopMode::FakeDT;
  // Simulated time advances by the step of the clock, otherwise by that of the trigger.
  const unit::Time time = isSimulated ? clock->getSimulationStepSize() : mTrigger->getStepSize();
  // A running clock moves on by itself. One that stands must be moved before the step.
  if (!clock->isRunning())
    clock->addTime(time); // Steps do not compute twice for the same time.
  mTrigger->step(time);
}

void TriggerControlWidget::triggerChangingState()
{
  mpStartStopButton->setEnabled(false);
  mpSingleStepButton->setEnabled(false);
}

void TriggerControlWidget::showState()
{
  const bool isActive = mTrigger->isActive();
  const GroupPtr group = mTrigger->getGroup();
  // Active but not running, while the group steps its triggers: this one cannot be stopped alone
  // then, so its button is disabled. Without a group this is never so.
  const bool isSteppedWithAll = isActive && !mTrigger->isRunning() && group && group->isTriggerStepperRunning();
  mpStartStopButton->setIcon(sharedIcon(isActive ? "pause" : "start"));
  mpStartStopButton->setToolTip(isSteppedWithAll ? "Simulated time runs all threads together"
                                : isActive       ? "Stop this thread"
                                                 : "Start this thread");
  mpStartStopButton->setEnabled(!isSteppedWithAll);
  // Being stepped with the others implies being active, so single steps are off then as well.
  mpSingleStepButton->setEnabled(!isActive);
}
}
