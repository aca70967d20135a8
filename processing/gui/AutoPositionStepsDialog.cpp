/*
 * Arranges the elements of a group by simulated forces and leads back to earlier places step by
 * step. Both arrange() and reset() use the last layout of a stack and go through edit(), which
 * records the scene before and after as one change for undo. The stack grows only when elements
 * are no longer where the last layout put them. A group must be set before either is used.
 */
#include "processing/gui/AutoPositionStepsDialog.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/gui/Group.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>

namespace lirka::proc::gui
{
AutoPositionStepsDialog::AutoPositionStepsDialog(QWidget* parent)
  : QWidget(parent),
    mAttraction(new lirka::aux::DoubleParameter(nullptr, "attraction force",
                                                layout::ForceDirectedLayout().getAttractionForceFactor())),
    mpResetBtn(new QPushButton("Reset"))
{
  auto* const live = new QCheckBox("Live update");
  auto* const arrange = new QPushButton("Arrange");
  auto* const forces = new QGroupBox("Force Directed Layout");
  (new QFormLayout(forces))
    ->addRow("Attraction Force", lirka::proc::aux::gui::makeEditorFor(mAttraction, false, forces));
  auto* const buttons = new QHBoxLayout;
  buttons->addWidget(mpResetBtn);
  buttons->addWidget(arrange);
  auto* const layout = new QVBoxLayout(this);
  layout->addWidget(forces);
  layout->addWidget(live, 0, Qt::AlignRight);
  layout->addLayout(buttons);
  layout->addStretch();
  mpResetBtn->setEnabled(false);
  connect(arrange, &QPushButton::clicked, this, &AutoPositionStepsDialog::arrange);
  connect(mpResetBtn, &QPushButton::clicked, this, &AutoPositionStepsDialog::reset);
  // The check box also reports when it is cleared, so its state has to be checked here for that
  // signal as well.
  const auto arrangeIfLive = [this, live] {
    if (live->isChecked())
      this->arrange();
  };
  connect(live, &QCheckBox::toggled, this, arrangeIfLive);
  connect(mAttraction.get(), &lirka::aux::Parameter::valueChanged, this, arrangeIfLive);
}

void AutoPositionStepsDialog::setGroup(const boost::shared_ptr<Group>& group)
{
  mGroup = group;
  // The layouts were set up with a plain pointer to the former group, so they are of no use for
  // the new one.
  mLayouts.clear();
  mpResetBtn->setEnabled(false);
}

void AutoPositionStepsDialog::arrange()
{
  // Trying several forces in a row uses one layout, so a single reset undoes them all. If users
  // move an element in between, the next call adds a second layout, and it takes two resets to get
  // back to the start.
  if (mLayouts.empty() || !mLayouts.back().isAsArranged()) // The places of now are those to come back to.
    mLayouts.emplace_back().setGroup(mGroup.get());
  mpResetBtn->setEnabled(true);
  mLayouts.back().setAttractionForceFactor(mAttraction->getValue());
  edit("Arranged elements", &layout::ForceDirectedLayout::arrange);
}

void AutoPositionStepsDialog::reset()
{
  // Must come before the layout is popped, since edit() works on the last one.
  edit("Reset places of elements", &layout::ForceDirectedLayout::reset);
  mLayouts.pop_back();
  mpResetBtn->setEnabled(!mLayouts.empty());
}

void AutoPositionStepsDialog::edit(const QString& text, void (layout::ForceDirectedLayout::*place)())
{
  using Edit = undoRedo::commands::ExchangeState<layout::Arrangement>;
  Scene* const scene = mGroup->getScene();
  const layout::Arrangement former(*scene);
  (mLayouts.back().*place)();
  undoRedo::commands::changeState(text, former, layout::Arrangement(*scene), scene, Edit::JOINED);
}
}
