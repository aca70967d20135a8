/*
 * Builds a panel from the parameters of one sequence: a head with the name and a remove button,
 * then a frame for the condition and one for the actions. The editors work on the sequence's own
 * parameters, so nothing has to be copied back. Only the condition's details are rebuilt, each
 * time its parameter reports a new value.
 */
#include "processing/experiment/gui/ActionSequence.h"

#include "processing/experiment/ActionSequence.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/condition/Condition.h"
#include "processing/experiment/gui/ActionListParameter.h"
#include "processing/experiment/gui/ExperimentItemWidget.h"
#include "processing/experiment/gui/clear.h"
#include "processing/experiment/gui/followInTabOrder.h"
#include "processing/gui/ExperimentDialog.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

namespace lirka::proc::experiment::gui
{
namespace
{
void fill(QWidget& widget, const QColor& color)
{
  QPalette palette = widget.palette();
  palette.setBrush(widget.backgroundRole(), color);
  widget.setPalette(palette);
  // Child widgets leave their background to the parent by default, so the new colour would not
  // show without this.
  widget.setAutoFillBackground(true);
}
}

ActionSequence::ActionSequence(const ActionSequencePtr& sequence, proc::gui::ExperimentDialog* dialog)
  : QFrame(dialog),
    mSequence(sequence),
    mDialog(dialog)
{
  setFrameStyle(StyledPanel | Sunken);
  fill(*this, {212, 208, 200});
  auto* const layout = new QVBoxLayout(this);
  addHead(layout);
  layout->addWidget(makeConditionFrame());
  layout->addWidget(makeActionsFrame());
}

void ActionSequence::addHead(QVBoxLayout* layout)
{
  auto* const head = new QHBoxLayout;
  layout->addLayout(head);
  head->addWidget(aux::gui::makeEditorFor(mSequence->getParameter("name"), false, this));
  auto* const removeButton = new QPushButton(QIcon(":/lirka/auxiliaries/gui/trashcan.svg"), "");
  removeButton->setToolTip("Remove this sequence");
  connect(removeButton, &QPushButton::clicked, this, &ActionSequence::remove);
  head->addWidget(removeButton);
}

QWidget* ActionSequence::makeConditionFrame()
{
  auto* const frame = new QFrame(this);
  fill(*frame, {200, 210, 210});
  mConditionLayout = new QVBoxLayout(frame);
  mConditionLayout->setAlignment(Qt::AlignTop);
  mConditionLayout->addWidget(new QLabel("Condition:"));
  const aux::ParameterPtr condition = mSequence->getParameter("Condition");
  mConditionLayout->addWidget(aux::gui::makeEditorFor(condition, false, frame));
  connect(condition.get(), &aux::Parameter::valueChanged, this, &ActionSequence::updateCondition);
  // The signal tells of later changes only, so the first condition is shown by hand.
  updateCondition();
  return frame;
}

QWidget* ActionSequence::makeActionsFrame()
{
  auto* const frame = new QFrame(this);
  fill(*frame, {230, 230, 210});
  auto* const layout = new QVBoxLayout(frame);
  layout->addWidget(new QLabel("Actions:"));
  auto* const actions = new ActionListParameter(frame);
  actions->setParameter(mSequence->getParameter("ActionSet"));
  layout->addWidget(actions);
  return frame;
}

// Replaces the widget with the condition's parameters. The former one is hidden at once and so
// takes no room in the layout, although it stays there until it is deleted.
void ActionSequence::updateCondition()
{
  if (mCondition)
    removeLater(mCondition);
  mCondition = new ExperimentItemWidget(mConditionLayout->parentWidget());
  mCondition->display(mSequence->getCondition());
  mConditionLayout->addWidget(mCondition);
  // The layout holds the label at 0, the editor that chooses the condition at 1, and the details
  // after them.
  constexpr int CHOICE = 1; // behind the label
  followInTabOrder(*mConditionLayout->itemAt(CHOICE)->widget(), *mCondition);
}

// The panel shares ownership of the sequence, which therefore outlives its removal from the
// experiment until the panel is deleted. The deletion has to wait because the clicked button
// belongs to the panel.
void ActionSequence::remove()
{
  mDialog->getExperiment()->removeActionSequence(mSequence);
  removeLater(this);
}
}

#include "processing/experiment/gui/moc_ActionSequence.cpp"
