#pragma once

#include "processing/experiment/pointers.h"
#include "processing/gui/classes.h"

#include <QFrame>

class QVBoxLayout;

namespace lirka::proc::gui
{
class ExperimentDialog;
}

namespace lirka::proc::experiment::gui
{
class ExperimentItemWidget;

/// The panel of one sequence in the experiment dialog: its name, its condition and its actions.
class ActionSequence : public QFrame
{
  Q_OBJECT

public:
  ActionSequence(const ActionSequencePtr& sequence, proc::gui::ExperimentDialog* dialog);

private:
  void addHead(QVBoxLayout* layout);
  QWidget* makeConditionFrame();
  QWidget* makeActionsFrame();
  void updateCondition();
  void remove();

  const ActionSequencePtr mSequence;
  proc::gui::ExperimentDialog* const mDialog;
  QVBoxLayout* mConditionLayout = nullptr;
  ExperimentItemWidget* mCondition = nullptr;
};
}
