/*
 * Offers buttons for a looped trigger, with the start on a thread of its own held by mStarter, and
 * follows the signals of the trigger to show which of them can be used.
 */
#pragma once

#include "processing/gui/classes.h"

#include <QWidget>

class QPushButton;

namespace lirka::aux
{
class CallFunctionInThread;
}

namespace lirka::proc::gui
{
/// Starts, stops and steps one looped trigger.
class TriggerControlWidget : public QWidget
{
public:
  explicit TriggerControlWidget(const LoopedTriggerPtr& trigger);

private:
  void startStopTriggerClicked();
  void singleStep() const;
  void triggerChangingState();
  void showState();

  const LoopedTriggerPtr mTrigger;
  const boost::shared_ptr<lirka::aux::CallFunctionInThread> mStarter;
  QPushButton* const mpStartStopButton;
  QPushButton* const mpSingleStepButton;
};
}
